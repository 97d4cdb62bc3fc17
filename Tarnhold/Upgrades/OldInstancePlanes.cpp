// Upgrades instances whose work plane doesn't match their family. All instances stay in place.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

// Brings stored family instances into line with the work plane, level or face that they are placed
// on. Each Upgrade object binds a name and a version to a callback that gets either one instance
// or the whole document. The work-plane flag of the instance is the state they share: the first
// callback copies it from the family, and later ones test it before they move a level, drop a face
// driver or supply a dummy plane. Where the placement changes, the transform is marked as touched
// instead of being computed here.
static const Upgrade kPlaneBased("UpgradeWorkPlaneBasedInst", 1079, [](FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // The flag is only switched on here. An instance without a type or family, or with a family of
    // another kind, keeps the flag it has.
    if (family && family->isWorkPlaneBased())
        instance.setWorkPlaneBasedInst(true);
});

static const Upgrade kScheduleLevels("UpgradeWPBScheduleOnlyLevel", 1334, [](FamilyInstance& instance) {
    // Copied now, because the associated level is cleared before this id is used again.
    const ElementId levelId = instance.getAssocLevelId();
    if (!instance.isWorkPlaneBasedInst() || !levelId.isValid())
        return;
    instance.setAssocLevelId(ElementId());
    // A schedule-only level that is already set wins. Example: associated level 5 and no
    // schedule-only level become none and 5, while 5 and 7 become none and 7.
    if (!instance.getScheduleOnlyLevelId().isValid())
        instance.setScheduleOnlyLevelId(levelId, false);
});

// ---- Instances that should have no work plane ----------------------------------------------------------------------

namespace {

// The instance was on a level before it was treated as work-plane-based.
void putBackOnLevel(FamilyInstance& instance) {
    instance.setWorkPlaneBasedInst(false);
    // Reverses the move made by kScheduleLevels, but leaves the schedule-only level set as well.
    // An associated level that already exists is kept, and an instance with neither level stays
    // without one.
    if (!instance.getAssocLevelId().isValid() && instance.getScheduleOnlyLevelId().isValid())
        instance.setAssocLevelId(instance.getScheduleOnlyLevelId());
    instance.markAtomTouched(AtomType::InstanceTransform);
}

}  // namespace

static void resetWrongWorkPlane(FamilyInstance& instance) {
    // A valid free host id also protects the instance: it keeps its flag even if
    // shouldBeWorkPlaneBasedInst says no.
    if (!instance.isWorkPlaneBasedInst() || instance.shouldBeWorkPlaneBasedInst() ||
        instance.getFreeFamilyHostId().isValid())
        return;
    FYI::fyiComment(AString::format("Family instance %d is workplane-based but shouldn't be; resetting",
                                    instance.getId().getInt()));
    putBackOnLevel(instance);
}
static const Upgrade kResetInstances("ResetInvalidWPBFamilyInstances", ReleaseVersion::Release9,
                                     "CEFB9301-43B3-478C-B3DB-947EF517438D", resetWrongWorkPlane);

static const Upgrade kResetFamilies(
    "ResetInvalidWPBFamilies", ReleaseVersion::Release9, "908AF997-79C7-4654-AE7E-2035F672A4A7", [](ADocument& doc) {
        // Filled by the pass over the families and read by the two passes after it, over instances
        // and over slave types, so the families must come first.
        kvo::Set<ElementId> changed;
        for (Family* family : getAll<Family>(doc)) {
            const ElementId id = family->getId();
            if (!family->isWorkPlaneBased() || family->mayHaveFreeHost())
                continue;
            FYI::fyiComment(AString::format("Family %d should not be workplane-based; unsetting", id.getInt()));
            family->setWorkPlaneBased(false);
            // The document's own family only loses its flag. It stays out of the set, so the later
            // passes skip its instances and slave types.
            if (id == doc.getOwnerFamilyId())
                continue;
            family->markAtomTouched(AtomType::FamilyParamsChanged);
            changed.insert(id);
        }
        if (changed.empty())
            return;
        for (FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
            if (!instance->isWorkPlaneBasedInst() || !changed.count(instance->getFamInstFamilyId()))
                continue;
            FYI::fyiComment(AString::format("Family instance %d should not be workplane-based; unsetting",
                                            instance->getId().getInt()));
            putBackOnLevel(*instance);
        }
        // The ids are gathered first and deleted in one call, so no type disappears while the loop
        // is still walking over the types.
        Arr<ElementId> hiddenTypes;
        for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
            if (type->isASlave() && changed.count(type->getSymbolFamilyId()))
                hiddenTypes.append(type->getId());
        doc.deleteElementsAndChildren(hiddenTypes);
    });

// ---- Instances on a face -------------------------------------------------------------------------------------------

static const Upgrade kFaceNormals("CalculatePointOnFaceDriverNorm", 2007, [](FamilyInstance& instance) {
    // The const getter decides whether there is a driver at all. Write access is requested only
    // then, so instances without a driver are not opened for writing.
    if (PointOnFaceDriver* driver = instance.getPointOnFaceDriver() ? instance.getPointOnFaceDriverForWrite() : nullptr)
        driver->upgradeToMayBeFrozen(instance.getDocument(), instance.getTrf());
});

static void dropDriverWithoutPlane(FamilyInstance& instance) {
    // Covers the instances without the flag, while disableDeletionWithHost covers those with it.
    // No instance meets both conditions.
    if (!instance.isWorkPlaneBasedInst() && instance.getPointOnFaceDriver())
        instance.unsetPointOnFaceDriver();
}
static const Upgrade kCleanOutDrivers("CleanOutNonWPB_POFDrivers", ReleaseVersion::Release10,
                                      "F600ADCA-B194-42F2-8E6D-981DD6136C26", dropDriverWithoutPlane);

static void disableDeletionWithHost(FamilyInstance& instance) {
    if (instance.isWorkPlaneBasedInst() && instance.getPointOnFaceDriver())
        instance.getPointOnFaceDriverForWrite()->setDeleteWithHost(&instance, false);
}
static const Upgrade kKeepWithoutHost("SetWPBPointOnFaceDriverToNotDelete", ReleaseVersion::Release10,
                                      "193A6502-5366-4897-8ADE-E7A5585192E2", disableDeletionWithHost);

static void turnWithFace(FamilyInstance& instance) {
    if (PointOnFaceDriver* driver = instance.getPointOnFaceDriver() ? instance.getPointOnFaceDriverForWrite() : nullptr)
        driver->upgradeToTurnWithFace(instance.getDocument());
}
static const Upgrade kTurnWithFace("TurnWithRoundFaces", ReleaseVersion::Release11,
                                   "C7C67E95-4241-4920-91B4-629987DB3112", turnWithFace);

static void turnAtPoles(FamilyInstance& instance) {
    if (PointOnFaceDriver* driver = instance.getPointOnFaceDriver() ? instance.getPointOnFaceDriverForWrite() : nullptr)
        driver->upgradeToTurnAtPoles(instance.getDocument());
}
static const Upgrade kTurnAtPoles("TurnAtPolesOfRoundFaces", ReleaseVersion::Release11,
                                  "2B8C5F0E-6C0D-4E0B-9E0A-7B1D5C3A9F42", turnAtPoles);

// ---- Instances that have lost their plane --------------------------------------------------------------------------

static void moveToDummyPlane(FamilyInstance& instance) {
    ADocument* doc = instance.getDocument();
    // An instance counts as having lost its plane only if it is flagged and has neither a face
    // driver nor a host id.
    if (!instance.isWorkPlaneBasedInst() || instance.getPointOnFaceDriver() || instance.getFreeFamilyHostId().isValid())
        return;
    // The plane is built on a default-constructed transform. Only the id returned by
    // chooseSketchPlane is used afterwards, not the candidate itself.
    Owner<SketchPlane> candidate(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(Trf())), ElementId()));
    const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate);
    if (!planeId.isValid()) {
        A_WARN("Invalid sketch plane");
        return;
    }
    // Its height was measured from the level, and is now measured from the plane through the model's origin.
    const XYZ place = instance.getTrf().mapPoint({0, 0, 0});
    // The position must be read before this call and written back after it, so that the new host
    // cannot shift the instance. Example: if the transform only moves by (3, 4, 10), it maps the
    // point (0, 0, 0) to (3, 4, 10), and that point becomes the origin again.
    instance.setFreeFamilyHostId(planeId);
    instance.setInstanceOrigin(place, true);
    instance.markAtomTouched(AtomType::InstanceTransform);
}
static const Upgrade kDummyPlanes("SetDummyWPBSketchPlane", ReleaseVersion::Release10,
                                  "DD06D9BB-D1A9-4C98-93A0-2B6D34C4FAC2", moveToDummyPlane);
