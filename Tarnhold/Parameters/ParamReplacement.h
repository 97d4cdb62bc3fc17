// Replaces parameters of families and keeps the values of their types and components. Mostly used to upgrade older
// documents, but works on any document at any time.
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

// Changes to one family that its document must still apply.
struct ReplacedParams {
    Arr<ElementId> superfluous;             // parameter elements to delete after everything has been replaced
    kvo::Map<ElementId, ElementId> newIds;  // old id to new id
    bool isEmpty() const { return superfluous.empty() && newIds.empty(); }
};

// Changes every family, then its types and components, and deletes parameters that are no longer needed. Types also get
// parameters that were added to their family.
void changeFamilyParams(ADocument* doc,
                        const std::function<void(FamilyBase& family, ReplacedParams* replaced)>& change);

// ---- Changes of one family
// Adds all parameters of the family's category. The family's own parameters with the same names are replaced by them.
// `builtInByName` can provide additional names.
void updateParamsOfCategory(FamilyBase& family, ReplacedParams* replaced,
                            const kvo::Multimap<AString, ElementId>* builtInByName = nullptr);
// Replaces the parameters with these names by the structural material. If there are none, replaces the family's only
// material parameter.
void replaceByStructuralMaterial(FamilyBase& family, const kvo::Set<AString>& names, ReplacedParams* replaced);

// Does the same for all families of the document.
void runDeprecatedMaterialParamUpgrader(ADocument* doc, const kvo::Set<AString>& names);
