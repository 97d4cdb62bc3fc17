// Parameters whose value is an element need that element in the document they move to. Copy cores bring it along: they
// are collected first and run together, so that elements which several parameters name are copied once.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ElemXCopyCore;
class FamilyParams;

// The id map leads from ids of the source to ids of the destination; what it holds already is not copied again.
void xCopyParamValueElems(const ADocument* source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap);

void collectParamValueElemXCopyCores(const ADocument* source, const FamilyParams& params, kvo::Set<ElementId>* skip,
                                     OwnerArr<ElemXCopyCore>* cores);
void collectValueElemXCopyCores(const ADocument* source, ElementId paramId, ElementId valueElemId,
                                kvo::Set<ElementId>* skip, OwnerArr<ElemXCopyCore>* cores);
void applyXCopyCores(ADocument* destination, kvo::Map<ElementId, ElementId>* idMap,
                     const OwnerArr<ElemXCopyCore>& cores);
