// Utilities for the parameters of a whole family.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ControlledConstDocAccess;
class Element;
class FamilyBase;
class FamilyParams;
class FamilyTypeTable;
class ForeignElemRef;
class ParamStorage;

// Counts the dimension segments and arrays labelled with the parameter and, unless `onlyLabels` is set, the element
// properties bound to it.
int countAllFamParamUses(const FamilyBase* family, ElementId paramId, bool onlyLabels);

// Whether the value is a length that is too long for drawing forms.
bool isLengthTooLong(const ADocument* doc, ElementId paramId, const ParamStorage& value);

// Adds the family's parameters that nothing uses, either directly or through a formula.
void computeTrivialParamIds(const FamilyBase* family, kvo::Set<ElementId>* ids);

// Makes duplicate parameter names unique. User parameters are renamed rather than built-in ones, and family parameters
// rather than shared ones.
void renameDuplicateFamParams(FamilyBase* family, bool warn);

// Finds the parameter in `among` that has the same name and kind of value as one from another family. Case only matters
// if there are several. Returns -1 if there is none.
ElementId findParamOfSameName(const ADocument* doc, const Arr<ElementId>& among, ElementId paramId);
// The same, searching the family's instance parameters.
ElementId findParamOfSameName(const FamilyBase& family, ElementId paramId);

// Moves a value from the type's own storage to its parameter set. Returns false if there was no value or it couldn't be
// moved.
bool moveParamToFamilyParams(Element* element, FamilyParams* target, ElementId paramId);

// Copies family parameters missing in the destination and adds them to `idMap`.
void xCopyExcessFamParams(const ControlledConstDocAccess& source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap, ElementId categoryId);

// Call this after `idMap` was extended. Returns its pairs that aren't in `known`, and the core elements that the new
// elements and the parameters depend on.
void famParamsAddDeletionParentsForSync(const kvo::Map<ElementId, ForeignElemRef>& known,
                                        const kvo::Map<ElementId, ElementId>& idMap, const FamilyParams& params,
                                        const ADocument* doc, kvo::Map<ElementId, ForeignElemRef>* newPairs,
                                        kvo::Set<ElementId>* coreParents);

// One metre or four feet, depending on the document's units.
double getDefaultElevParamVal2WPBFams(const ControlledConstDocAccess& doc);
// Rebuilds the table rows from the types of a loaded family, in reverse order.
void constructEffectiveFamTypeTable(const ADocument* doc, const FamilyBase* family, FamilyTypeTable* table);
