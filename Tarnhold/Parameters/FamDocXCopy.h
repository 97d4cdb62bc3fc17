// Copies the elements that parameter values refer to when the parameters are copied to another document. The copy cores
// are collected first and run together, so that an element used by several parameters is copied only once.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ElemXCopyCore;
class FamilyParams;

// `idMap` maps source ids to destination ids. Elements that it already contains aren't copied again.
void xCopyParamValueElems(const ADocument* source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap);

void collectParamValueElemXCopyCores(const ADocument* source, const FamilyParams& params, kvo::Set<ElementId>* skip,
                                     OwnerArr<ElemXCopyCore>* cores);
void collectValueElemXCopyCores(const ADocument* source, ElementId paramId, ElementId valueElemId,
                                kvo::Set<ElementId>* skip, OwnerArr<ElemXCopyCore>* cores);
void applyXCopyCores(ADocument* destination, kvo::Map<ElementId, ElementId>* idMap,
                     const OwnerArr<ElemXCopyCore>& cores);
