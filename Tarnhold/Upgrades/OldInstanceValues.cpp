// Upgrades data that instances take from their types and families: types, values, visibility and references.
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

namespace {

// The type of an in-place component, which only exists together with the family. Null for other instances.
FamilySymbol* getOwnType(FamilyInstance& instance) {
    FamilySymbol* type = instance.getComputedSymbol();
    // The type stores the id of its owner, which must be this very instance. A type owned by
    // another instance gives null too.
    return type && type->getOwnerInstanceId() == instance.getId() ? type : nullptr;
}

template <class Test>
Arr<ElementId> collectParams(const FamilyParams& params, const Test& test) {
    // Only collects and changes nothing. Callers can then edit or delete parameters without
    // shifting the indexes of this loop.
    Arr<ElementId> ids;
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (test(params.getNamedParam(i)))
            ids.append(params.getNamedParam(i));
    return ids;
}

void deleteParams(FamilyParams* params, const Arr<ElementId>& ids) {
    // The predicate refers to the caller's list, so it must not be kept beyond this call.
    params->deleteParamsIfPredicated([&ids](ElementId id) { return ids.contains(id); });
}

}  // namespace

// ---- Values of in-place families -----------------------------------------------------------------------------------

static const Upgrade kTypeFlags("CorrectParamTypnessInFamSyms", 1215, [](FamilySymbol& type) {
    // Only types with an owning instance are handled. For the others the family is not even looked
    // up.
    const FamilyBase* family = type.getOwnerInstanceId().isValid() ? type.getSymbolFamilyBase() : nullptr;
    if (!family)
        return;
    const FamilyParams& ofFamily = *family->getDefaultParams();
    // Compares only ids that the family knows, because the others have no flag to copy and are
    // collected separately below. Example: if the family calls an id an instance parameter and the
    // type does not, the id is wrong and is set to true.
    const auto isWrong = [&](ElementId id) {
        return ofFamily.lookup(id) && ofFamily.isInstanceParam(id) != type.getParams().isInstanceParam(id);
    };
    for (ElementId id : collectParams(type.getParams(), isWrong))
        type.getParamsForWrite()->setInstanceParam(id, ofFamily.isInstanceParam(id));
    const Arr<ElementId> foreign = collectParams(type.getParams(), [&](ElementId id) { return !ofFamily.lookup(id); });
    // Write access to the parameters is requested only if there is something to delete.
    if (!foreign.empty())
        deleteParams(type.getParamsForWrite(), foreign);
});

static const Upgrade kInstanceFlags("RemoveTypeParamsFromInstances", 1216, [](FamilyInstance& instance) {
    const FamilySymbol* type = getOwnType(instance);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family)
        return;
    // The family is asked, not the type, so the result doesn't depend on whether kTypeFlags has
    // already corrected the flags of the type.
    const Arr<ElementId> ofType = collectParams(
        instance.getInstanceParams(), [&](ElementId id) { return !family->getDefaultParams()->isInstanceParam(id); });
    if (!ofType.empty())
        deleteParams(instance.getInstanceParamsForWrite(), ofType);
});

static const Upgrade kVainBindings("UpgradeRemoveIrrelevantParametrizedProps", 1214, [](FamilyInstance& instance) {
    FamilyHelper::onPossibleListParamChange(&instance, false);
});

// The draggable faces of a family are now common to all its components.
static const Upgrade kFaceHandles("UpgradeToFamGeomRefHandles", 1008, [](ADocument& doc) {
    kvo::Set<ElementId> changed;
    for (FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        FamilySymbol* type = instance->getComputedSymbol();
        Family* family = type ? type->getSymbolFamily() : nullptr;
        if (!family || !family->shouldHaveGeomRefHandles())
            continue;
        // The second member of the result is true only when the id is new, so each family is set
        // up once. Example: three instances of one family cause one call of setFamGeomRefHandles,
        // but three of assignGeomRefHandles.
        if (changed.insert(family->getId()).second)
            family->setFamGeomRefHandles();
        // Must come after the family has been set up, since the handles are taken from the
        // family's default parameters.
        instance->getInstanceParamsForWrite()->assignGeomRefHandles(*family->getDefaultParams());
        instance->markAtomTouched(AtomType::TypeChoice);
    }
});

// ---- References of in-place families -------------------------------------------------------------------------------

// Each reference now has two parts: the outside element, and its placeholder in the family.
static const Upgrade kInPlaceRefs("upgradeInplaceFamilyRefs", 392, [](ADocument& doc) {
    // Gathered over all instances and deleted after the loop, so that nothing is removed while
    // sketches and instances are still being read.
    Arr<ElementId> dimensions;
    for (FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        FamilySymbol* type = getOwnType(*instance);
        Family* family = type ? type->getSymbolFamily() : nullptr;
        const int numRefs = instance->getNumRefs();
        // References are paired by index alone, so the three counts must agree. Example: with 3
        // references in the instance, 3 in the type and 2 placeholders in the family, the instance
        // is skipped entirely.
        if (!family || !family->isInPlace() || numRefs != type->getNumRefs() || numRefs != family->getNumDummyRefs())
            continue;
        for (int i = 0; i < numRefs; ++i) {
            // Both ids are read before the setters below replace the references at this index.
            const ElementId outside = instance->getRefId(i), dummy = family->getDummyRefId(i);
            instance->setFamilyRef(i, new FamilyElemIPFRef(outside, dummy));
            type->setFamilyRef(i, new FamilyElemIPFRef(outside, dummy));
            // The instance and the type name the outside element first, the family its placeholder
            // first. Each of the three gets an object of its own.
            family->setDummyRef(i, new FamilyElemIPFRef(dummy, outside));
            if (const auto* sketch = doc.getElementAs<Sketch>(dummy))
                sketch->appendDimIds(&dimensions);
        }
    }
    doc.deleteElementsAndChildren(dimensions);
});

// ---- Types ---------------------------------------------------------------------------------------------------------

// Parts of nested parts used the default type of their family instead of a matching one.
static void reselectNestedType(FamilyInstance& instance) {
    const FamilyInstance* outer = instance.getSuperInstance();
    // Requires two levels above the part. Example: if A contains B and B contains C, then C is
    // touched because B has a super instance, while B is not because A has none.
    if (outer && outer->getSuperInstanceId().isValid())
        instance.markAtomTouched(AtomType::TypeChoice);
}
static const Upgrade kNestedTypes("RegenGoodSymbolInDeeplyNestedSubInstances", ReleaseVersion::Release10,
                                  "80255B2E-CFAA-470B-8BAC-7E968AF5AC69", reselectNestedType);

// ---- Graphics ------------------------------------------------------------------------------------------------------

static const Upgrade kFlatGraphics("UpgradeRemoveModelGRepsFromViewSpecFamInst", 607, [](FamilyInstance& instance) {
    if (instance.isElementViewSpecific())
        instance.markAtomTouched(AtomType::Finish);
});

static const Upgrade kVisibility("UpgradeFamInstVisibilityIfTypeIsWrong", 677, [](FamilyInstance& instance) {
    const FamElemVisibility& visibility = instance.getVisibility();
    const FamElemVisType::Enum type = getVisTypeOfFamInst(&instance);
    // Each kind has one default that fits it, and kinds other than Model and Planar must be
    // undefined. A visibility that fits is not written again.
    const bool fits = type == FamElemVisType::Model    ? visibility.isDefModel()
                      : type == FamElemVisType::Planar ? visibility.isDefSymbolic()
                                                       : visibility.isUndefined();
    // None is stored as -1. Otherwise the comparison supplies the argument: true for Model, false
    // for Planar.
    if (!fits)
        instance.setVisibility(type == FamElemVisType::None ? FamElemVisibility(-1)
                                                            : FamElemVisibility(type == FamElemVisType::Model));
});
