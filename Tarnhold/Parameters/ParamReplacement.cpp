// Swaps parameter ids in families and carries the swap over to the family types and instances that
// hold values under the old ids. changeFamilyParams runs a callback on each family with default
// parameters and notes per family which ids changed. The carryOver functions then apply these
// notes, first to types and then to instances. Parameter elements that became superfluous are
// deleted at the very end, because types and instances may refer to them until then. The material
// functions at the bottom are such a callback, which moves material parameters to
// STRUCTURAL_MATERIAL_PARAM.
#define A_SOURCE "Elem\\FamParamUpgrades"
#include "Parameters/ParamReplacement.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "Types/FamilySymbol.h"

namespace {

// The new ids of one family's parameters, and which of them are instance parameters.
struct Change {
    // Old id to new id. Empty if the family only gained or altered parameters; its types are still
    // visited then.
    kvo::Map<ElementId, ElementId> newIds;
    // Holds new ids, not old ones, as found in the family's defaults after the change.
    kvo::Set<ElementId> ofInstances;
};

// Types also get parameters that were added to their family.
void carryOver(FamilySymbol& type, const Change& change) {
    // A type that already has the new id keeps that value, and its old parameter is left alone.
    // The instance flag is aligned with the family in either case.
    for (const auto& [from, to] : change.newIds) {
        if (type.getParams().lookup(to))
            A_WARN("New param already in symbol");
        else
            type.replaceFamParam(from, to);
        const bool isOfInstances = change.ofInstances.contains(to);
        if (type.getParams().isInstanceParam(to) != isOfInstances)
            type.getParamsForWrite()->setInstanceParam(to, isOfInstances);
    }
    const ADocument* doc = type.getDocument();
    // Can be dereferenced because changeFamilyParams only records families that have default
    // parameters.
    const FamilyParams& defaults = *type.getSymbolFamilyBase()->getDefaultParams();
    for (int i = 0; i < defaults.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = defaults.getNamedParam(doc, i, &value);
        // Parameters the type already has keep their values. The flag is set only after addParam
        // succeeded, so that it never concerns a missing parameter.
        if (type.getParams().lookup(id) || type.getParamsForWrite()->addParam(doc, id, value) != Err_Success)
            continue;
        type.getParamsForWrite()->setInstanceParam(id, defaults.isInstanceParam(id));
    }
}

void carryOver(FamilyInstance& instance, const Change& change) {
    // An instance with neither the old nor the new id is skipped. If the new parameter belongs to
    // types, it is removed from the instance again after the replacement.
    for (const auto& [from, to] : change.newIds) {
        const FamilyParams& params = instance.getInstanceParams();
        const bool isThere = params.lookup(to);
        if (isThere)
            A_WARN("New param already in instance");
        else if (!params.lookup(from))
            continue;
        else
            instance.replaceInstanceFamParam(from, to);
        if (change.ofInstances.contains(to)) {
            instance.getInstanceParamsForWrite()->setInstanceParam(to, true);
        } else {
            A_WARN("Removing an instance param from instance.");
            instance.getInstanceParamsForWrite()->deleteParam(to);
        }
    }
}

// Element selects both the elements to visit and the carryOver overload; getFamily returns the id
// by which `changes` is keyed.
template <class Element, class GetFamily>
void carryOver(ADocument* doc, const kvo::Map<ElementId, Change>& changes, GetFamily getFamily) {
    if (changes.empty())
        return;
    for (const ElementId id : doc->getElementTable().getIds(Element::s_GetARunTimeClass())) {
        auto* element = doc->getElementAs<Element>(id);
        if (const Change* change = kvo::find(changes, getFamily(*element)))
            carryOver(*element, *change);
    }
}

}  // namespace

void changeFamilyParams(ADocument* doc, const std::function<void(FamilyBase&, ReplacedParams*)>& change) {
    kvo::Set<ElementId> superfluous;
    kvo::Map<ElementId, Change> changes;
    for (const ElementId id : doc->getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        auto* family = doc->getElementAs<FamilyBase>(id);
        if (!family->getDefaultParams())
            continue;
        // A copy, since the callback changes the family in place and the comparison below needs
        // the former state.
        const FamilyParams before = *family->getDefaultParams();
        ReplacedParams replaced;
        change(*family, &replaced);
        superfluous.insert(replaced.superfluous.begin(), replaced.superfluous.end());
        // Added parameters leave newIds empty, so only the comparison reveals them.
        if (replaced.newIds.empty() && family->getDefaultParams()->areParamsSimilar(before))
            continue;
        Change& ofFamily = changes[id];
        // Has to run before newIds is moved from below.
        for (const auto& [from, to] : replaced.newIds)
            if (family->getDefaultParams()->isInstanceParam(to))
                ofFamily.ofInstances.insert(to);
        ofFamily.newIds = std::move(replaced.newIds);
    }
    carryOver<FamilySymbol>(doc, changes, [](const FamilySymbol& type) { return type.getSymbolFamilyId(); });
    carryOver<FamilyInstance>(doc, changes,
                              [](const FamilyInstance& instance) { return instance.getFamInstFamilyId(); });
    if (!superfluous.empty())
        doc->deleteElementsAndChildren(superfluous);
}

void updateParamsOfCategory(FamilyBase& family, ReplacedParams* replaced,
                            const kvo::Multimap<AString, ElementId>* builtInByName) {
    // Collected separately and then appended, so that several calls for one family add up in
    // `replaced`.
    ReplacedParams found;
    family.preTouch();
    family.updateFamilyParams(true, false, builtInByName, &found.superfluous, &found.newIds);
    replaced->superfluous.append(found.superfluous);
    replaced->newIds.insert(found.newIds.begin(), found.newIds.end());
}

// ---- Materials -----------------------------------------------------------------------------------------------------

namespace {

// The name of the family's only material parameter, ignoring shared ones. Empty if there is none, or more than one.
AString findSingleMaterialParam(const FamilyBase& family) {
    const ADocument* doc = family.getDocument();
    const FamilyParams* params = family.getDefaultParams();
    AString name;
    int count = 0;
    // Without default parameters the loop is skipped and the result is empty.
    for (int i = 0; params && i < params->getNumNamedParams(); ++i) {
        const ElementId id = params->getNamedParam(i);
        const ParamDef* definition = getParamDef(doc, id);
        // Only non-negative ids are looked up in the document, to recognize shared parameters.
        if (id == STRUCTURAL_MATERIAL_PARAM || !asKindOf<ParamDefMaterialBrowse>(definition) ||
            (id.getInt() >= 0 && doc->getElementAs<ParamElemExternal>(id)))
            continue;
        // Each match overwrites the name; with two matches count is 2 and the name is dropped.
        name = definition->getName();
        ++count;
    }
    return count == 1 ? name : AString();
}

// Returns whether this call turned a parameter into the structural material. Replacements by other
// parameters of the category are recorded too, but don't count.
bool replaceNamed(FamilyBase& family, const kvo::Set<AString>& names, ReplacedParams* replaced) {
    kvo::Multimap<AString, ElementId> builtInByName;
    for (const AString& name : names)
        builtInByName.emplace(name, STRUCTURAL_MATERIAL_PARAM);
    ReplacedParams found;
    updateParamsOfCategory(family, &found, &builtInByName);
    replaced->superfluous.append(found.superfluous);
    bool hasMaterial = false;
    for (const auto& [from, to] : found.newIds) {
        hasMaterial |= to == STRUCTURAL_MATERIAL_PARAM;
        replaced->newIds.emplace(from, to);
    }
    return hasMaterial;
}

}  // namespace

void replaceByStructuralMaterial(FamilyBase& family, const kvo::Set<AString>& names, ReplacedParams* replaced) {
    // Needs a family with default parameters. The fallback is skipped as soon as the family has
    // the structural material, whether replaced just now or present anyway.
    if (replaceNamed(family, names, replaced) || family.getDefaultParams()->lookup(STRUCTURAL_MATERIAL_PARAM))
        return;
    if (const AString single = findSingleMaterialParam(family); !single.isEmpty())
        replaceNamed(family, {single}, replaced);
}

void runDeprecatedMaterialParamUpgrader(ADocument* doc, const kvo::Set<AString>& names) {
    changeFamilyParams(doc, [&](FamilyBase& family, ReplacedParams* replaced) {
        replaceByStructuralMaterial(family, names, replaced);
    });
}
