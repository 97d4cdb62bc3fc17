// Questions about the parameters of a whole family.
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

// Dimension segments and arrays that the parameter labels, and, unless only labels count, element properties bound to
// it.
int countAllFamParamUses(const FamilyBase* family, ElementId paramId, bool onlyLabels);

// Whether a value is a length that no family can be made with, as forms of that size are not drawn.
bool isLengthTooLong(const ADocument* doc, ElementId paramId, const ParamStorage& value);

// Adds the parameters of the family that nothing in it uses, neither by itself nor through a formula.
void computeTrivialParamIds(const FamilyBase* family, kvo::Set<ElementId>* ids);

// Gives parameters that share a name names of their own. The one that a user made gives way to a built-in one, and one
// that the family owns to a shared one.
void renameDuplicateFamParams(FamilyBase* family, bool warn);

// Which of them has the same name as the parameter of another family, and the same kind of value. Case counts only
// where several are left. -1 when there is none.
ElementId findParamOfSameName(const ADocument* doc, const Arr<ElementId>& among, ElementId paramId);
// Among those that each component of the family has for itself.
ElementId findParamOfSameName(const FamilyBase& family, ElementId paramId);

// Moves a value that a type keeps in its own storage into its parameter set. False: there was none, or it stays where
// it is.
bool moveParamToFamilyParams(Element* element, FamilyParams* target, ElementId paramId);

// Copies the family parameters of the set that the destination lacks, and enters them in the map.
void xCopyExcessFamParams(const ControlledConstDocAccess& source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap, ElementId categoryId);

// After the map was extended: what is new in it, beyond the known pairs, and which elements that are the same
// everywhere the new elements and the parameters need.
void famParamsAddDeletionParentsForSync(const kvo::Map<ElementId, ForeignElemRef>& known,
                                        const kvo::Map<ElementId, ElementId>& idMap, const FamilyParams& params,
                                        const ADocument* doc, kvo::Map<ElementId, ForeignElemRef>* newPairs,
                                        kvo::Set<ElementId>* coreParents);

// One metre or four feet, by the document's units.
double getDefaultElevParamVal2WPBFams(const ControlledConstDocAccess& doc);
// Makes the rows what the types of a loaded family are, the last one first.
void constructEffectiveFamTypeTable(const ADocument* doc, const FamilyBase* family, FamilyTypeTable* table);
