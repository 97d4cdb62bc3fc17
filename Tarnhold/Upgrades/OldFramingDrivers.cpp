// Upgrades the curve drivers of beams and braces.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/OldEndReferences.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <numbers>

namespace {

using std::numbers::pi;

// Returns const drivers: write access is counted as a change and reported.
const FamInstCurveDriver* findDriver(const FamilyInstance& instance, StructuralType::Enum type) {
    // Null for an instance of another type, so callers can use the result as their test for both
    // the type and the driver.
    return instance.getStructType() == type ? instance.getFamInstCurveDriver() : nullptr;
}
const FamInstCurveDriver* findFramingDriver(const FamilyInstance& instance) {
    // An instance has one structural type, so at most one of the two lookups finds a driver.
    // Columns and other instances give null.
    const FamInstCurveDriver* beam = findDriver(instance, StructuralType::Beam);
    return beam ? beam : findDriver(instance, StructuralType::Brace);
}

// Planes of members and stick symbols used to be identified by their names only.
const Upgrade kPlaneNames("UpgradeRefPlaneStructRefType", 630, [](RefPlane& plane) {
    // Only indices from 2 upwards are given a reference name, shifted by 30: index 2 becomes 32
    // and index 3 becomes 33. Planes with a lower index keep what they have.
    if (const int index = getStructEndRefPlaneIndexByName(&plane); index >= 2)
        plane.setReferenceName(FamilyPredefRef::RefName(index + 30));
});

// Removes references of beams to columns that they don't reach.
const Upgrade kBadJoins("upgradeUnjoinBadColumnBeamJoins", 1234, [](FamilyInstance& beam) {
    constexpr double reach = 0.10416666666666666;
    const FamInstCurveDriver* driver = findDriver(beam, StructuralType::Beam);
    // There are two slots for each end, and `slot % 2` is the end: slots 0 and 2 belong to end 0,
    // slots 1 and 3 to end 1.
    for (int slot = 0; driver && slot < 4; ++slot) {
        // A reference is removed only if it leads to a column with a computed symbol and both
        // tests miss, the one for the end point and the one for the height range of the end. One
        // hit within `reach` is enough to keep it.
        const auto* column = beam.getDocument()->getElementAs<FamilyInstance>(driver->getStructRef(slot));
        if (column && column->getStructType() == StructuralType::Column && column->getComputedSymbol() &&
            !FamInstUtil::isEndPointInBBox(&beam, slot % 2, column, reach) &&
            !FamInstUtil::doesEndZSpanIntersectBBox(&beam, slot % 2, column, reach, nullptr))
            beam.addStructRef(ElementId(), slot);
    }
});

// Braces now use a plane computed from their line. Vertical braces have none, and keep their rotation.
const Upgrade kSketchPlanes("upgradeGetRidOfBraceSketchPlanes", 1422, [](FamilyInstance& brace) {
    const FamInstCurveDriver* driver = findDriver(brace, StructuralType::Brace);
    // The id is cleared below, so a brace that has been through this once is left alone the next
    // time.
    if (!driver || !brace.getAssocSketchPlaneId().isValid())
        return;
    XYZ ends[2], normal;
    driver->getEnds(&ends[0], &ends[1]);
    const XYZ along = (ends[1] - ends[0]).unit();
    const auto* plane = brace.getDocument()->getElementAs<SketchPlane>(brace.getAssocSketchPlaneId());
    // Upright means that the direction has practically no x or y: (0, 0, 1) and (0, 0, -1) count,
    // (0.6, 0, 0.8) doesn't.
    const bool isUpright = std::fabs(along.x) < kVecTolerance && std::fabs(along.y) < kVecTolerance;
    // The normal must be read before the plane is detached in the next step. These calls return
    // zero on success, hence the negation.
    const bool hasNormal = isUpright && plane && !plane->getNormFromPlaneRef(&normal);
    brace.setAssocSketchPlaneId(ElementId(), false);
    // Only an upright brace gets its transform set here, computed from its line and the old
    // normal, which preserves the rotation. If that computation fails, the transform isn't set.
    if (Trf trf; hasNormal && !driver->computeTrfFromLineForSketchPlane(&brace, &trf, &normal))
        brace.setTrfAfterCompute(trf, nullptr);
});

const Upgrade kRefLevels("upgradeSetBraceRefLevels", 1635, [](FamilyInstance& brace) {
    const FamInstCurveDriver* driver = findDriver(brace, StructuralType::Brace);
    // Only marks the parameter as touched, without choosing a level here. Braces that already have
    // a level keep it.
    if (driver && !driver->getRefLevelId().isValid())
        brace.markAtomTouched(AtomType::Param, INSTANCE_REFERENCE_LEVEL_PARAM);
});

const Upgrade kBraceRotations("upgradeBraceRotations", 1713, [](FamilyInstance& brace) {
    const FamInstCurveDriver* driver = findDriver(brace, StructuralType::Brace);
    // Only a quarter turn in the positive direction is changed, to the opposite one, half a turn
    // away. Other angles are kept, and so is -pi / 2 itself.
    if (driver && almostEqual(driver->getRotation(), pi / 2))
        brace.getFamInstCurveDriverForWrite()->setRotation(&brace, -pi / 2, false);
});

// The elevation of a beam used to apply for every justification; now only for `Other`.
const Upgrade kElevations("upgradeOtherJustification", 1740, [](FamilyInstance& beam) {
    const FamInstCurveDriver* driver = findDriver(beam, StructuralType::Beam);
    // Without a driver the elevation counts as zero, so the return below covers both cases and
    // `driver` is not null after it.
    const double elevation = driver ? beam.getElevation() : 0.0;
    if (almostEqual(elevation, 0.0))
        return;
    const double insertion = driver->getInsertionZ();
    const FamilySymbol* type = beam.getComputedSymbol();
    Outline box;
    // Without a type, graphics or a box, the top counts as 0.
    const double top = type && type->getGRep() && type->getGRep()->getBBox(&box) ? box.getMax().z : 0.0;
    XYZ origin;
    beam.getInsertionPointInSym(&origin);
    // The old insertion height, the box and the origin are read before this changes the
    // justification. The elevation follows it, since it applies only for `Other`.
    beam.getFamInstCurveDriverForWrite()->setBeamVJustification(&beam, BeamVJustification::Other);
    // With elevation 2, insertion 0.5, the symbol's origin at 0 and its top at 1, the result is 2
    // + 0.5 - (0 - 1) = 3.5. If the origin is at the top, the last term vanishes and 2.5 remains.
    beam.setElevation(elevation + insertion - (origin.z - top));
});

// ---- End references ------------------------------------------------------------------------------------------------

void restoreEndReferences(ADocument& doc) {
    if (doc.isFamilyOwned())
        return;
    // The references come from the upgrade notes, keyed by member. A member that is no longer in
    // the document, or is neither beam nor brace, is skipped.
    for (const auto& [id, references] : getUpgradeNotes<OldEndReferences>(&doc).ofMembers) {
        auto* member = doc.getElementAs<FamilyInstance>(id);
        const FamInstCurveDriver* driver = member ? findFramingDriver(*member) : nullptr;
        for (int end = 0; driver && end < 2; ++end) {
            const Element* other = doc.getElement(references[end].getElementId());
            // If the other element is gone, the end is skipped silently. If it exists but its
            // reference can't be converted, there is a warning and the end isn't set.
            if (Pick pick; other && other->convertGeomRefToPick(references[end], &pick))
                member->getFamInstCurveDriverForWrite()->setEndRef(member, end, pick);
            else if (other)
                A_WARN("Could not convert GeomRef to Pick.");
        }
    }
}
const Upgrade kEndReferences("DetachFICDEndReference", ReleaseVersion::Release7, "6F7EFBE5-A09A-442B-911E-6A19BEDA60C6",
                             restoreEndReferences);

// The last argument names the upgrade above, whose results are needed: `getEndRef` reads the picks
// that `restoreEndReferences` sets.
const Upgrade kReferenceTypes(
    "AddEndReferenceTypeId", ReleaseVersion::Release7, "0641C42A-0F22-4914-B806-9B44399E8AFF",
    [](FamilyInstance& member) {
        const ADocument* doc = member.getDocument();
        const FamInstCurveDriver* driver = doc->isFamilyOwned() ? nullptr : findFramingDriver(member);
        for (int end = 0; driver && end < 2; ++end) {
            const Pick* pick = driver->getEndRef(end);
            const auto* other = pick ? doc->getElementAs<FamilyInstance>(pick->getElemId()) : nullptr;
            // Compared first, so that the driver is opened for writing only if the type id really
            // differs.
            if (other && other->getTypeId().isValid() && other->getTypeId() != driver->getEndRefTypeId(end))
                member.getFamInstCurveDriverForWrite()->setEndRefTypeId(end, other->getTypeId());
        }
    },
    "DetachFICDEndReference");

// This also affects the rotation of columns.
void dropFullTurns(FamilyInstance& member) {
    const StructCurveDriverBase* driver = member.getStructCurveDriverBase();
    // `trunc` rounds towards zero, so the sign survives: 5 pi is 2.5 turns, 2 are dropped and pi
    // remains; -3 pi becomes -pi. Anything below a full turn gives 0 and isn't written.
    const double turns = driver ? std::trunc(driver->getUserRotationValue(&member) / (2 * pi)) : 0.0;
    if (turns != 0.0)
        member.getStructCurveDriverBaseForWrite()->setUserRotationValue(
            &member, driver->getUserRotationValue(&member) - turns * 2 * pi, false);
}
const Upgrade kFullTurns("FormatCrossSectionRotation", ReleaseVersion::Release8, "CB666E6F-33FB-41CD-B692-315CE26F9925",
                         dropFullTurns);

}  // namespace
