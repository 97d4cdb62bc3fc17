// Copies data other than types and values from a family document to a loaded family. The source is the document's owner
// family, or the loaded family itself if its contents are in the host document.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyBase;

void computeAndSetDBViewInfoForPreview(const FamilyBase* source, FamilyBase* destination);
// Replaces the lookup tables used in formulas.
void copySizeTables(const FamilyBase* source, FamilyBase* destination);
// Stores the point positions of an adaptive family for its instances. Does nothing for other families.
void generateAndAddAdaptiveLoadedFamBaseCellToNewFam(const FamilyBase* source, FamilyBase* newFamily,
                                                     const kvo::Map<ElementId, ElementId>* small2Big);
void remapTrivialParamIds(const FamilyBase* source, FamilyBase* destination);
// `small2Big` maps to the ids of the host document. An existing order is kept.
void copyFamilyParamsOrder(const FamilyBase* source, FamilyBase* destination,
                           const kvo::Map<ElementId, ElementId>& small2Big);
