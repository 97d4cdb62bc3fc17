// Finds, counts, renames, moves and copies the parameters of a family. Most functions start from
// the list in the family's default parameters and look up each definition in the document, where a
// negative id means a built-in parameter. When a family is loaded, xCopyExcessFamParams() creates
// the parameters that are missing in the destination and extends the id map;
// famParamsAddDeletionParentsForSync() then reads the extended map to find the new pairs and the
// core elements they depend on.
#define A_SOURCE "Elem\\FamilyParamUtil"
#include "Parameters/FamilyParamUtil.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ForeignElemRef.h"
#include "Ostrel/Journal.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

// False also for unknown parameters, for definitions other than ParamDefValue and for values that
// aren't stored as doubles; only the remaining ones are checked by the definition.
bool isLengthTooLong(const ADocument* doc, ElementId paramId, const ParamStorage& value) {
    const auto* definition = asKindOf<const ParamDefValue>(getParamDef(doc, paramId));
    return definition && value.getStorageType() == StorageTypeEnum::STU_DOUBLE && !definition->isValidValue(doc, value);
}

// An exact match is returned at once, while a match that differs in case is only remembered, and a
// later one replaces it. Searching for "Width" among "width" and "WIDTH" gives the second, but
// "Width" anywhere in the list wins over both. If `paramId` has no definition, the list is
// replaced by an empty one and nothing is found.
ElementId findParamOfSameName(const ADocument* doc, const Arr<ElementId>& among, ElementId paramId) {
    const ParamDef* definition = getParamDef(doc, paramId);
    ElementId found;
    for (const ElementId id : definition ? among : Arr<ElementId>()) {
        const ParamDef* other = getParamDef(doc, id);
        if (!other)
            A_WARN("No paramdef");
        if (!other || other->getName().compareNoCase(definition->getName()) != 0 ||
            !paramTypeSpecsAreStrictlyCompatible(definition, other))
            continue;
        if (other->getName() == definition->getName())
            return id;
        found = id;
    }
    return found;
}

// `paramId` is looked up in the family's document, so it must have a definition there.
ElementId findParamOfSameName(const FamilyBase& family, ElementId paramId) {
    return findParamOfSameName(family.getDocument(), family.getDefaultParams()->listFamParams(false, true), paramId);
}

int countAllFamParamUses(const FamilyBase* family, ElementId paramId, bool onlyLabels) {
    const DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    int count = onlyLabels ? 0 : PEP::countFamParamUses(family, paramId, ElementId(), nullptr);
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = family->getDocument()->getElement(id);
        if (const Dimension* dimension = asKindOf<Dimension>(element)) {
            ElementEvaluator evaluator(dimension);
            // Each segment has its own label, so a dimension with three segments, two of them
            // labelled with the parameter, adds 2.
            for (int i = 0; i < dimension->getNumSegs(evaluator); ++i)
                count += dimension->getSegParamId(evaluator, i) == paramId;
        } else if (element && arrays.isArray(element)) {
            count += arrays.getCountParam(element) == paramId;
        }
    }
    return count;
}

void computeTrivialParamIds(const FamilyBase* family, kvo::Set<ElementId>* ids) {
    const Arr<ElementId> params = family->getDefaultParams()->listFamParams(true, true);
    kvo::Set<ElementId> used;
    // First collects the parameters in direct use. Light parameters are kept even with a count of
    // zero.
    for (ElementId id : params)
        if (isLumarinLightParam(id, nullptr, nullptr) || countAllFamParamUses(family, id, false) != 0)
            used.insert(id);
    // Extends the same set by the parameters related to those in use. Without this step, a
    // parameter that only matters through another one would be taken for unused.
    FamilyParamsUtil::getRelatedParameters(family, used, &used);
    // `ids` is only added to, so whatever the caller had in it remains.
    for (ElementId id : params)
        if (!used.count(id))
            ids->insert(id);
}

// ---- Duplicate names --------------------------------------------------------------------------------------------

namespace {

// Returns the new name, or "---" without renaming anything if the parameter has no ParamElem.
AString renameParamToUniqueName(const FamilyBase* family, ElementId paramId) {
    const ADocument* doc = family->getDocument();
    auto* element = doc->getElementAs<ParamElem>(paramId);
    if (!element) {
        A_WARN("Missing ParamElem");
        return "---";
    }
    const AString base = element->getParamDef()->getName();
    AString name;
    // Numbering starts at 2 and goes on until the family has no such name: "Width" becomes
    // "Width_2", or "Width_3" if that is taken.
    int number = 2;
    do
        name = AString::format("%s_%d", base.c_str(), number++);
    while (family->getDefaultParams()->lookup(doc, name));
    element->getParamDefForWrite()->setName_(name);
    return name;
}

void reportDuplicate(const FamilyBase* family, const AString& name, ElementId id, ElementId other, bool warn) {
    const AString text =
        AString::format("Family %d [", family->getId().getInt()) + family->getName() +
        "] contains duplicate params named [" + name +
        AString::format("]; ids = %d and %d. Renaming the user-created one!", id.getInt(), other.getInt());
    if (warn)
        A_WARN(text);
    else
        FYI::fyiComment(text);
}

}  // namespace

// Goes through the parameters once, with `byName` holding the current owner of each name. On a
// clash one of the two is renamed, and the other is left as the owner.
void renameDuplicateFamParams(FamilyBase* family, bool warn) {
    kvo::Map<AString, ElementId> byName;
    const Arr<ElementId> params = family->getDefaultParams()->listFamParams(true, true);
    for (ElementId id : params) {
        const ParamDef* definition = getParamDef(family->getDocument(), id);
        if (!definition) {
            A_WARN("Missing ParamDef");
            continue;
        }
        // This has to be a copy, because the name is still needed as text after other definitions
        // have been renamed.
        const AString name = definition->getName();
        // An existing entry isn't overwritten, so `entry` then leads to the earlier parameter with
        // this name.
        const auto [entry, isNew] = byName.emplace(name, id);
        const ElementId other = entry->second;
        const bool areBothBuiltIn = id.getInt() < 0 && other.getInt() < 0;
        // In truss families, built-in parameters may share a name.
        if (isNew || (areBothBuiltIn && family->getFamilyCategoryId() == OST_Truss))
            continue;
        reportDuplicate(family, name, id, other, warn);
        // Built-in parameters aren't renamed, so this clash is only reported and the earlier one
        // stays in the map.
        if (areBothBuiltIn) {
            A_WARN(AString::format("Two built-in params %d and %d share the same name: ", id.getInt(), other.getInt()) +
                   name + "!");
            continue;
        }
        // A built-in parameter never gives way to a user one: with ids 50 and -100, it is 50 that
        // is renamed, in whichever order they come. Between two user parameters, the present one
        // is renamed if the family contains it, otherwise the earlier one.
        const bool isThisRenamed = id.getInt() >= 0 && (other.getInt() < 0 || family->containsElementId(id));
        const ElementId renamed = isThisRenamed ? id : other;
        if (!family->containsElementId(renamed))
            A_WARN("Forced to rename non-family owned params!");
        // The earlier parameter loses the name, so the present one becomes its owner for the
        // clashes that follow. `other` was copied before, and still means the earlier one.
        if (!isThisRenamed)
            entry->second = id;
        byName[renameParamToUniqueName(family, renamed)] = renamed;
    }
}

// Reads the element's own storage directly, because the normal getter would return the value from the parameter set.
bool moveParamToFamilyParams(Element* element, FamilyParams* target, ElementId paramId) {
    const ParamDef* definition = getParamDef(element->getDocument(), paramId);
    if (!definition || definition->getStorageType() == StorageTypeEnum::STU_NONE)
        return A_WARNED(false, "No ParamDef");
    ParamStorage value;
    // An empty UNIFORMAT_CODE counts as no value, so it isn't moved and can't replace one in the
    // target.
    if (!element->getParameterStorage(paramId, &value) || (paramId == UNIFORMAT_CODE && value.getStr().isEmpty()))
        return false;
    // A value of another storage type than the definition's is left where it is, and the target
    // isn't touched.
    if (value.getStorageType() != definition->getStorageType())
        return A_WARNED(false, "removeParamXxx() unexpectedly failed for <" + definition->getName() + ">");
    if (target->setParam(paramId, value) != Err_Success) {  // before removing the old value, so that it can't be lost
        A_WARN("Failed to set FamilyParams");
        return false;
    }
    // Storing an empty ParamStorage removes the element's own value, so that it is no longer held
    // in two places.
    element->setParameterStorage(paramId, ParamStorage());
    return true;
}

void constructEffectiveFamTypeTable(const ADocument* doc, const FamilyBase* family, FamilyTypeTable* table) {
    // Rows from before are dropped even if the family has no types, in which case the table stays
    // empty.
    table->clear();
    Arr<const FamilySymbol*> types;
    getAllMasterFamSyms(doc, family, nullptr, &types);
    for (const FamilySymbol* type : types) {
        AString name;
        table->appendOne(FamilyTypePair(type->getName(&name), type->getParams()));
    }
}

double getDefaultElevParamVal2WPBFams(const ControlledConstDocAccess& doc) {
    // Both lengths are in feet, as one metre is 1 / 0.3048 = 3.2808 feet.
    constexpr double metre = 3.280839895013123, fourFeet = 4.0;
    const AUnits* units = doc->getAUnits_();
    if (units && units->getUniversalUnitSystem_() == UnitSystem::Metric)
        return metre;
    // Missing units and systems other than these two are reported, but still get four feet.
    if (!units || units->getUniversalUnitSystem_() != UnitSystem::Imperial)
        A_WARN("Unknown metric system");
    return fourFeet;
}

void xCopyExcessFamParams(const ControlledConstDocAccess& source, const FamilyParams& params, ADocument* destination,
                          kvo::Map<ElementId, ElementId>* idMap, ElementId categoryId) {
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__xCopyExcessFamParams__");
    options.setSignatureId(FAILED_TO_REMAP_ID_XCOPY_EXCESS_PARAMS);
    // References to core elements are left as they are and don't count as failures to remap.
    options.setIgnoredIds([source](ElementId id) { return CoreHelper::isCoreId_(source, id); });
    for (int i = params.getNumNamedParams() - 1; i >= 0; --i) {
        const ElementId id = params.getNamedParam(i);
        // Skips built-in parameters, those already mapped and core ones. As the map grows in this
        // loop, an id that is listed twice is copied only once.
        if (id.getInt() < 0 || idMap->count(id) || CoreHelper::isCoreId_(source, id))
            continue;
        // Other categories are only reported here; their parameters are copied all the same.
        if (categoryId != OST_GenericAnnotation)
            A_WARN("Excess Fam Param in Loaded Fam of non-GenericAnnotation");
        const auto* original = source->getElementAs<ParamElemFamily>(id);
        if (!original) {
            A_WARN("This is not a ParamElemFamily - don't know what to do!");
            continue;
        }
        Owner<ParamDef> definition = copyObject(original->getParamDef_());
        if (!definition) {
            A_WARN("Could not copy the ParamDef");
            continue;
        }
        // The order matters from here on. The new element must be added to get its id, and the id
        // must be in the map before the definition is remapped. If 500 becomes 900, a reference to
        // 500 in the definition can only turn into 900 once that pair exists. Only then is the
        // definition handed over.
        auto* copy = new ParamElemFamily(destination, ElementId(), original->isInstanceParam());
        copy->setDescription(original->getDescription());
        (*idMap)[id] = destination->addElement(copy);  // the definition refers to its element
        remapElementIdsStrict(definition.get(), ParamDef::s_GetARunTimeClass(), *idMap, options);
        copy->acquireParamDef(std::move(definition));
    }
}

void famParamsAddDeletionParentsForSync(const kvo::Map<ElementId, ForeignElemRef>& known,
                                        const kvo::Map<ElementId, ElementId>& idMap, const FamilyParams& params,
                                        const ADocument* doc, kvo::Map<ElementId, ForeignElemRef>* newPairs,
                                        kvo::Set<ElementId>* coreParents) {
    kvo::Set<ElementId> parents;
    for (const auto& [sourceId, id] : idMap) {
        if (known.count(sourceId))
            continue;
        // The pair is recorded even if its element turns out to be gone, which only causes a
        // warning.
        newPairs->emplace(sourceId, id);
        // Both kinds of parents go into the same set, because they aren't told apart afterwards.
        if (const Element* element = doc->getElement(id))
            element->addDeletionParentsToSets(nullptr, &parents, nullptr, &parents);
        else
            A_WARN("Small Elem is gone");
    }
    // The parameters add their own parents, so core elements can be found even if there are no new
    // pairs.
    params.addDeletionParentsOrCheck(&parents);
    // Core ids are tested against `doc`, the document that holds the new elements. Other parents
    // are dropped.
    for (ElementId id : parents)
        if (CoreHelper::isCoreId_(doc, id))
            coreParents->insert(id);
}
