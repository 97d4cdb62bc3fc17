// Parameters of families become others, and the values of their types and components go along. This works on any
// document at any time; most of it is done for older ones.
//
//     changeFamilyParams(doc, [](FamilyBase& family, ReplacedParams* replaced) { ... });
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <functional>

class ADocument;
class FamilyBase;

// What the change of one family leaves to be done in its document.
struct ReplacedParams {
    Arr<ElementId> superfluous;             // elements of parameters that nobody needs when all is replaced
    kvo::Map<ElementId, ElementId> newIds;  // by the old ones
    bool isEmpty() const { return superfluous.empty() && newIds.empty(); }
};

// Changes every family, then its types and components, and deletes what nobody needs any more. Types also get what has
// come to their family.
void changeFamilyParams(ADocument* doc,
                        const std::function<void(FamilyBase& family, ReplacedParams* replaced)>& change);

// ---- Changes of one family
// Gives it all parameters of its category. Its own parameters with the same name as one of these become that one; more
// such names can be given.
void updateParamsOfCategory(FamilyBase& family, ReplacedParams* replaced,
                            const kvo::Multimap<AString, ElementId>* builtInByName = nullptr);
// The parameters with these names, or the one material that a family has without them, become its structural material.
void replaceByStructuralMaterial(FamilyBase& family, const kvo::Set<AString>& names, ReplacedParams* replaced);

// In all families of the document.
void runDeprecatedMaterialParamUpgrader(ADocument* doc, const kvo::Set<AString>& names);
