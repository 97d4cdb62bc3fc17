// Upgrades the relations of instances to levels and hosts. All instances stay in place.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Hosting/InplaceHosting.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/KeptPlace.h"

namespace {

Family* getFamily(const FamilyInstance& instance) {
    // The result is null if the instance has no type, so callers that find a family can also rely
    // on the type.
    auto* type = const_cast<FamilySymbol*>(instance.getComputedSymbol());
    return type ? type->getSymbolFamily() : nullptr;
}

}  // namespace

// ---- Levels --------------------------------------------------------------------------------------------------------

namespace {

ElementId getLevelId(const FamilyInstance& instance, ElementId paramId) {
    const Owner<ParameterValue> value = instance.getParameterValue(paramId);
    // A missing value and a value of another kind both give an invalid id, so callers need only
    // one test.
    return value && value->isElementId() ? value->asElementId() : ElementId();
}

// The offset of the instance's current top from the base level.
double computeTopOffset(const FamilyInstance& instance, const Family& family, ElementId baseId) {
    const Owner<ParameterValue> offset = instance.getParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM);
    // A missing offset counts as 0.
    const double baseOffset = offset && offset->isDouble() ? offset->asDouble() : 0.0;
    const Level* base = family.getDocument()->getElementAs<Level>(baseId);
    Outline box;
    // Without a base level or a bounding box the top can't be measured, so the default height is
    // used, counted from the base offset.
    if (!base || !instance.getGRep() || !instance.getGRep()->getBBox(&box))
        return defaultColumnHeight(&family) + baseOffset;
    // An instance that extends downwards from its level ends below it.
    const bool isAbove = box.getMax().z >= base->getElevation() + baseOffset + 1e-8;
    // With the base level at 10 and an offset of 2, the instance starts at 12. A box from 12 to 20
    // gives 20 - 10 = 10. A box from 4 to 12 doesn't rise above the start, so its lower end
    // counts: 4 - 10 = -6.
    return (isAbove ? box.getMax().z : box.getMin().z) - base->getElevation();
}

}  // namespace

// Instances that have a base level but no top level get the base level as their top level too,
// with an offset that leaves the top where it is. An existing top level is never replaced.
static const Upgrade kTopLevel("UpgradeDefaultLevelParam", 600, [](FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    const ElementId baseId = getLevelId(instance, FAMILY_BASE_LEVEL_PARAM);
    if (!family || !hasLevelRefs(&instance, true) || getLevelId(instance, FAMILY_TOP_LEVEL_PARAM).isValid() ||
        !baseId.isValid())
        return;
    // Measured before either parameter is set, so that it reflects the instance as it was.
    const DoubleParameterValue topOffset(computeTopOffset(instance, *family, baseId));
    const ElementIdParameterValue topId(baseId);
    instance.setParameterValue(FAMILY_TOP_LEVEL_PARAM, &topId);
    instance.setParameterValue(FAMILY_TOP_LEVEL_OFFSET_PARAM, &topOffset);
});

// Replaces plain element references at both ends with level references to the same element. Ends
// that are empty or already have a level reference are skipped, so a second run would change
// nothing.
static const Upgrade kLevelRefs("UpgradeLevelBasedToNewLevelRefs", 636, [](FamilyInstance& instance) {
    FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = getFamily(instance);
    if (!family || !hasLevelRefs(&instance, true))
        return;
    for (int end = 0; end < 2; ++end) {
        const auto* old = asKindOf<const FamilyElemRef>(instance.getFamilyRef(end));
        if (!old || asKindOf<const FamilyLevelRef>(old))
            continue;
        // Takes the id from `old` before setFamilyRef() replaces that reference; `old` must not be
        // used afterwards.
        auto* level = new FamilyLevelRef(old->getRefId(), 0.0, ElementId());
        instance.setFamilyRef(end, level);
        // The type gets its own reference, derived from the new one of the instance, so that both
        // describe the same level.
        type->setFamilyRef(end, level->getCookedRef(family, instance.getId()));
        instance.markAtomTouched(AtomType::TypeChoice);
    }
});

static const Upgrade kColumnLevels("UpgradeColumnAssocLevel", 1202, [](FamilyInstance& instance) {
    // Reference 0 is read only after hasLevelRefs() has confirmed that the instance has level
    // references. It takes precedence over the associated level.
    if (hasLevelRefs(&instance, true) && instance.getRefId(0) != instance.getAssocLevelId())
        instance.setAssocLevelId(instance.getRefId(0));
});

// ---- Positions -----------------------------------------------------------------------------------------------------

void keepPlace(FamilyInstance& instance, const Trf& before) {
    // Callers change the instance first and pass its earlier transform. The transform is computed
    // anew here, because the stored one may not show the change yet.
    Trf now;
    instance.computeTrf(&now, nullptr, false);
    // Compares where the two transforms put the zero point. If it was at (4, 0, 0) and would now
    // be at (1, 0, 0), the origin is moved by (3, 0, 0). Only the position is corrected; a
    // different rotation would remain.
    const XYZ shift = before.mapPoint({0, 0, 0}) - now.mapPoint({0, 0, 0});
    if (vecAlmostEqual(shift, {0, 0, 0}))
        return;
    XYZ origin;
    instance.getInstanceOrigin(&origin, true);
    instance.setInstanceOrigin(origin + shift, true);
    // All three coordinates are marked, even if the shift is along one axis.
    for (int axis = 0; axis < 3; ++axis)
        instance.markAtomTouched(AtomType::OriginCoordinate, axis);
}

// They are now placed by the origin of the family instead of that of the type.
static const Upgrade kFreeOrigins("UpgradeFreeInstanceWithOrigin", 880, [](FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = getFamily(instance);
    if (!family || !family->isStandAlone() || instance.getHost() || !family->shouldUseFamilyOrigin())
        return;
    XYZ typeOrigin;
    type->getOrigin(&typeOrigin);
    // Only x and y matter here: a type origin that differs from zero just in height needs no
    // correction.
    if (std::abs(typeOrigin.x) <= kVecTolerance && std::abs(typeOrigin.y) <= kVecTolerance)
        return;
    const Trf before = instance.getTrf();
    Trf now;
    instance.computeTrf(&now, nullptr, false);
    // keepPlace() can only move an instance, not turn it. If the x or y axis has changed
    // direction, a shift would not restore the old placement, so the instance is left alone with a
    // warning.
    for (int axis = 0; axis < 2; ++axis)
        if (!vecAlmostEqual(before.mapVector(vecGetBasis(axis)), now.mapVector(vecGetBasis(axis)))) {
            A_WARN("Bad UpgradeFreeInstanceWithOrigin");
            return;
        }
    keepPlace(instance, before);
});

static const Upgrade kBoundElevations("UpgradeInstElevationToOffsetParam", 977, [](FamilyInstance& instance) {
    ElementId paramId;
    // isBoundProp() comes last because it supplies paramId, which is used only if all the tests
    // pass.
    if (!mayHaveFreeHost(&instance) || !instance.getFamilyId().isValid() ||
        !PEP::isBoundProp(&instance, INSTANCE_ELEVATION_PARAM, &paramId))
        return;
    // Hands the family parameter over from the elevation to the offset from the host. Binding the
    // elevation to an invalid id then releases it, so that one parameter doesn't drive both.
    PEP::bindProp(&instance, INSTANCE_FREE_HOST_OFFSET_PARAM, paramId);
    PEP::bindProp(&instance, INSTANCE_ELEVATION_PARAM, ElementId());
});

static const Upgrade kUpright("UpgradeCheckVerticalInstances", 1323, [](FamilyInstance& instance) {
    // The direction of the instance's own z axis. For an upright instance x and y are about 0, so
    // (0, 0, 1) and (0, 0, -1) both pass, while (0, 0.6, 0.8) is tilted.
    const XYZ up = instance.getTrf().mapVector({0, 0, 1});
    if (isVerticalInstance(&instance) && asKindOf<const FamilyInstance>(instance.getHostElem()) &&
        (std::abs(up.x) >= kVecTolerance || std::abs(up.y) >= kVecTolerance))
        instance.markAtomTouched(AtomType::InstanceTransform);
});

static const Upgrade kCeilingGrids("UpgradeCeilingInserts", 742, [](FamilyInstance& instance) {
    if (instance.shouldUsePosRelToGrid(nullptr, nullptr, nullptr, nullptr))
        instance.setPosRelToGrid(nullptr);
});

// ---- Hosts ---------------------------------------------------------------------------------------------------------

static const Upgrade kFlips("UpgradeInsertFlipsInInplaceWall", 680,
                            [](FamilyInstance& instance) { fixInsertFlipsInInplaceWall(&instance); });

// These can neither cut a host nor be placed again.
static const Upgrade kDeleteHostless("UpgradeDeleteInsertsWithInvalidHosts", 1515, [](ADocument& doc) {
    constexpr int kNeedNoHost[] = {-1, FamHost::None, FamHost::Level, FamHost::WorkPlane};
    Arr<ElementId> hostless;
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        const ElementId id = instance->getId();
        const Family* family = getFamily(*instance);
        // The count must be exactly 1 before the type of placeholder 0 is read. An instance that
        // never had a host id is kept; only one whose host id leads to no element is removed.
        if (!family || family->getFamilyDocument() || family->getNumDummyRefs() != 1 ||
            isOneOf(family->getDummyRefTypeId(0), kNeedNoHost) || !instance->getHostId().isValid() ||
            instance->getHostElem())
            continue;
        A_WARN_SEVERITY(
            5, AString::format("UpgradeDeleteInsertsWithInvalidHosts: removing family instance %d with invalid "
                               "host %d",
                               id.getInt(), instance->getHostId().getInt()));
        hostless.append(id);
    }
    // Deleting inside the loop could remove instances that are still to be visited, including
    // children of a deleted one.
    doc.deleteElementsAndChildren(hostless);
});
