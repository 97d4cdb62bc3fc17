// What a loaded family remembers of its family document besides types and values. The source is the owner family of
// that document, or the loaded family itself, if its contents are in the host document.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyBase;

void computeAndSetDBViewInfoForPreview(const FamilyBase* source, FamilyBase* destination);
// The tables in which formulas look sizes up. They take the place of those that are there.
void copySizeTables(const FamilyBase* source, FamilyBase* destination);
// Where the points of an adaptive family are, for its instances. Nothing for other families.
void generateAndAddAdaptiveLoadedFamBaseCellToNewFam(const FamilyBase* source, FamilyBase* newFamily,
                                                     const kvo::Map<ElementId, ElementId>* small2Big);
void remapTrivialParamIds(const FamilyBase* source, FamilyBase* destination);
// The map leads to the ids of the host document. An order that is there already stays.
void copyFamilyParamsOrder(const FamilyBase* source, FamilyBase* destination,
                           const kvo::Map<ElementId, ElementId>& small2Big);
