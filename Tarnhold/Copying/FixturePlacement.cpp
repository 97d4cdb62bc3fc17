// Places a linked component's copy in another document by taking its point on the host, its level
// and its orientation from the original and mapping them through the link. Orientation is worked
// out as a pair of vectors, a normal and an X axis, which are matched between the copy's family
// and the original. A mirrored link is expressed by flips, because a rotation can't mirror. Point
// and orientation must be known before the free driver is made, as it is built from both. Nothing
// is kept between calls: results leave through pointers, and a nonzero Err means failure.
#define A_SOURCE "Elem\\FixtureCopyWatch"
#include "Copying/FixturePlacement.h"

#include "Copying/LevelMatching.h"
#include "Family/Family.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <numbers>

namespace {

// The family's normal towards its host, and its X axis there.
Err getFamilyNormalAndRefDir(const Family& family, XYZ* normal, XYZ* direction) {
    *normal = {0, 0, 1};
    *direction = {1, 0, 0};
    // The outputs already hold Z up and X along (1, 0, 0), so such a family counts as standing
    // upright, and the call succeeds.
    if (family.getNumDummyRefTypeIds() != 1)
        return Err_Success;
    switch (const FamHost::FamilyHosts host = family.getHostType(0)) {
        // With the normal as Z, the third axis is (0, 1, 0) x (-1, 0, 0) = (0, 0, 1), so the top
        // of the component stays up on the wall.
        case FamHost::Wall:
        case FamHost::ArcWall:
            *normal = {0, 1, 0};
            *direction = {-1, 0, 0};
            return Err_Success;
        case FamHost::Ceiling:  // mounted below it
            *normal = {0, 0, -1};
            return Err_Success;
        case FamHost::Roof:
        case FamHost::Level:
        case FamHost::Floor:
        case FamHost::WorkPlane:
            return Err_Success;
        default:
            A_WARN(AString::format("Got an unexpected famhost type %d", host));
            return Err_Failure;
    }
}

// On a face, families keep the orientation of their sample face.
Err getOwnNormalAndRefDir(const FamilyInstance& original, XYZ* normal, XYZ* direction) {
    const FaceBasedHostNormal::Enum kind =
        original.isWorkPlaneBasedInst() ? original.getFaceBasedHostNormalInst() : FaceBasedHostNormal::Default;
    // Of the other kinds, InPlane pairs normal (0, 1, 0) with X (-1, 0, 0), and the last case
    // pairs (0, -1, 0) with (1, 0, 0). The sign of X changes with the normal so that normal x X is
    // (0, 0, 1) in both.
    if (kind == FaceBasedHostNormal::Default || kind == FaceBasedHostNormal::Normal)
        return getFamilyNormalAndRefDir(*original.getFamInstFamily(), normal, direction);
    *normal = kind == FaceBasedHostNormal::Reversed  ? XYZ(0, 0, -1)
              : kind == FaceBasedHostNormal::InPlane ? XYZ(0, 1, 0)
                                                     : XYZ(0, -1, 0);
    *direction = {kind == FaceBasedHostNormal::InPlane ? -1.0 : 1.0, 0, 0};
    return Err_Success;
}

// The rotation from the coordinate system of the copy's family to that of the original.
Err getFixtureAlignmentTrf(const FamilyInstance& original, const Family& family, Trf* turn) {
    XYZ from[2], to[2];
    if (const Err err = getOwnNormalAndRefDir(original, &to[0], &to[1]))
        return err;
    if (const Err err = getFamilyNormalAndRefDir(family, &from[0], &from[1]))
        return err;
    const Trf& trf = original.getTrf();
    // Both origins are zero, so the result only rotates. For an unrotated original on a wall and a
    // family for floors, it takes the family's Z to (0, 1, 0) and its X to (-1, 0, 0).
    if (Trf::findRigidBodyTrf({}, from[0], from[1], {}, trf.mapVector(to[0]), trf.mapVector(to[1]), turn))
        return A_WARNED(Err_Failure, "Attempt to find a rigid body trf failed");
    if (original.flippedX()) {
        Trf halfTurn;  // as rotated by the flip, also on a face
        // Multiplied from the left, the half turn acts after the alignment, so its axis is the
        // original's Z in the linked document. For a vertical axis, (x, y, z) becomes (-x, -y, z).
        halfTurn.setToRotation(trf.getZ(), std::numbers::pi);
        *turn = halfTurn * *turn;
    }
    return Err_Success;
}

ElementId findCopiedFixtureLevel(const ADocument* linked, const FamilyInstance& original, ADocument* doc,
                                 const Trf& link, double* height) {
    const ElementId id =
        original.isWorkPlaneBasedInst() ? original.getScheduleOnlyLevelId() : original.getAssocLevelId();
    // Ids are valid as they are within one document. The height isn't written here and keeps the
    // caller's value.
    if (doc == linked)
        return id;
    const auto* level = linked->getElementAs<Level>(id);
    if (!level) {
        // An original without a level is normal and gives an invalid id silently. An id that leads
        // to something else than a level is worth a warning.
        if (id.isValid())
            A_WARN("Original instance refers wrong level");
        return ElementId();
    }
    ElementId found;
    // Levels are matched by elevation, not by name: one at 10 in a link raised by 2 is looked up
    // at 12. The original's height above its level is then added to the height that the search
    // returned.
    if (findBestMatchingLevel(doc, link.mapPoint({0, 0, level->getElevation()}).z, &found, height))
        return A_WARNED(ElementId(), "Can't find level");
    *height += original.getHeightAboveLevel();
    return found;
}

// A component for walls is flipped to the other side of the wall, a face-based one within the face.
bool cannotFlipToOtherSide(const FamilyInstance& original, const FamilySymbol& type) {
    return isOneOf(original.getFamInstFamily()->getHostType(0), {FamHost::Wall, FamHost::ArcWall}) &&
           type.getSymbolFamily()->isWorkPlaneBased() &&
           isOneOf(type.getFaceBasedHostNormal(), {FaceBasedHostNormal::Default, FaceBasedHostNormal::Normal});
}

}  // namespace

// The copy won't have any other host.
XYZ getPointOnHost(const FamilyInstance& original) {
    XYZ point = original.getComputedInstOrigin();
    const Family* family = original.getFamInstFamily();
    const Element* host = original.getHostElem();
    const FamHost::FamilyHosts kind = family->getHostType(0);
    // Moves the point up by the thickness of the roof. If the host isn't a HostObj, the next test
    // returns the origin unchanged.
    if (const auto* roof = kind == FamHost::Roof ? asKindOf<HostObj>(host) : nullptr)
        return point + XYZ(0, 0, roof->getThickness());
    if (kind != FamHost::Wall && kind != FamHost::ArcWall)
        return point;
    // Two flips cancel out, so the side changes only if exactly one is set.
    const bool isFlipped = original.flippedX() != original.flippedY();
    double offset = 0.0;
    if (const auto* wall = asKindOf<VWall>(host)) {
        // From the middle of the wall to its face: a width of 0.3 gives 0.15 along the original's
        // Y axis, or -0.15 if flipped.
        offset = (isFlipped ? -0.5 : 0.5) * wall->getWidth();
    } else if (InsertHostWidths widths;
               host && !getInsertHostWidths(host, original.getId(), &widths, nullptr, isFlipped)) {
        offset = -widths.offset;
    }
    return point + offset * original.getTrf().getY();
}

// In a mirrored link, the X axis is reversed, and the copy is flipped.
Err getCopiedFixtureTurn(const FamilyInstance& original, const FamilySymbol& type, const Trf& link, FixtureTurn* turn) {
    const bool isLinkMirrored = link.det() < 0.0;
    const Family& family = *type.getSymbolFamily();
    XYZ normal, direction{1, 0, 0};
    if (cannotFlipToOtherSide(original, type)) {
        const bool isMirrored = original.flippedX() != original.flippedY();
        normal = (isMirrored ? -1.0 : 1.0) * original.getTrf().getY();
        // For an unrotated original, (0, 0, 1) x (0, 1, 0) = (-1, 0, 0), the X axis that wall
        // families have. If the normal is reversed, X turns with it and the component stays
        // upright.
        direction = vecCross(original.getTrf().getZ(), normal);
        turn->isFlippedX = isMirrored != isLinkMirrored;
        turn->isFlippedY = false;
    } else {
        Trf trf;
        XYZ unused;
        if (const Err err = getFixtureAlignmentTrf(original, family, &trf))
            return err;
        // Only the normal is taken from the family. `direction` stays (1, 0, 0), the component's
        // own X axis, which differs from the host axis (-1, 0, 0) of wall families.
        if (const Err err = getFamilyNormalAndRefDir(family, &normal, &unused))
            return err;
        normal = trf.mapVector(normal);
        direction = trf.mapVector(direction);
        turn->isFlippedX = original.flippedX() != isLinkMirrored;
        turn->isFlippedY = original.flippedY();
    }
    turn->normal = link.mapVector(normal);
    // A link that mirrors x maps (1, 0, 0) to (-1, 0, 0), and the sign restores (1, 0, 0). The
    // inverted X flip set above accounts for the mirroring.
    turn->direction = (isLinkMirrored ? -1.0 : 1.0) * link.mapVector(direction);
    return Err_Success;
}

Owner<PointOnFaceDriver> makeFreeDriver(const ADocument* doc, const XYZ& point, const FixtureTurn& turn,
                                        bool deleteWithHost) {
    Owner<PointOnFaceDriver> driver(
        new PointOnFaceDriver(PointOnFaceDriverType::CopiedFromLink, ElementId(), deleteWithHost, true));
    driver->setData(doc, Pick(ElementId()), point, &turn.direction, true, &turn.normal);
    return driver;
}

Err computeCopiedFixturePlacement(const ADocument* linked, const FamilyInstance& original, ADocument* doc,
                                  const FamilySymbol& type, const Trf& link, FixturePlacement* placement) {
    placement->origin = link.mapPoint(getPointOnHost(original));
    // A level that can't be found is no error here: the id is then invalid, and the placement
    // continues.
    placement->levelId = findCopiedFixtureLevel(linked, original, doc, link, &placement->height);
    if (const Err err = getCopiedFixtureTurn(original, type, link, &placement->turn))
        return err;
    const Family& family = *type.getSymbolFamily();
    if (family.getHostType(0) != FamHost::WorkPlane && !family.isWorkPlaneBased())
        return Err_Success;
    placement->driver = makeFreeDriver(doc, placement->origin, placement->turn, true);
    Trf frame;
    // The origin is read back from the driver so that both agree. If the driver can't give its
    // frame, the mapped point remains.
    if (!placement->driver->getData(doc, nullptr, nullptr, &frame))
        placement->origin = frame.getOrigin();
    return Err_Success;
}
