// Works out where an instance really sits once its wall, level or host surface is taken into
// account, and which points and directions follow from that. For round walls, the width and centre
// of the insert are read from its cuts or reference faces, then turned into a shift onto a chord
// and a rotation about the arc's centre. For levels and sloped hosts, a height relative to the
// level becomes a model height, and the axes are tilted to the host's normal by the same routine
// that can also pin a type's origin to a target. The remaining functions map points of the type,
// outlines of cuts and forbidden directions through the instance's Trf.
#define A_SOURCE "Elem\\FamInst"
#include "Placement/PlacementAdjustments.h"

#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/CurveLoop.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/RegenSplitterElem.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

XYZ toMirrored(const XYZ& point, bool mirrored) { return mirrored ? XYZ(point.x, -point.y, point.z) : point; }

bool familyLoadedBefore836(const FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family for the instance");
    // An instance without a family counts as old, so it gets the stricter checks for symmetry and
    // straight cuts.
    return !family || !family->hasBeenLoadedAfter(FamilyVersionKey::ArcWallOrigin);
}

// Returns the width of the insert and the distance of its centre from the type's origin. Returns false if it has no
// width that a round wall could follow.
bool getWidthInWall(const FamilyInstance* instance, bool isOld, double* width, double* center) {
    double min, max;
    *width = *center = 0.0;
    // Old families must be symmetric and have cuts made of lines only; otherwise the wall's
    // curvature is ignored for them. Newer ones always succeed, if need be with width and centre
    // 0.
    if (isOld) {
        if (!areInstXRefsSymmAboutY(instance, width)) {
            A_WARN_SEVERITY(5, "should not be placing Y-asymmetrical instances in arc walls");
            return false;
        }
        if (!(*width > kVecTolerance) || getCutsXExtent(instance, false, &min, &max))
            return false;
        *width = max - min;
    } else {
        double x[3];
        getRefFaceXPositions(instance, x);
        // Faces at -1.5 and 2.5 give width 4 and centre 0.5. If the faces are in reverse order,
        // both values stay 0.
        if (x[2] - x[0] >= -kVecTolerance) {
            *width = x[2] - x[0];
            *center = 0.5 * (x[0] + x[2]);
        }
    }
    // The extent of the cuts takes precedence over the reference faces. Without any cuts, min
    // stays above max and the values found so far are kept.
    if (getCutsXExtent(instance, true, &min, &max) == Err_Success && min < max) {
        *width = max - min;
        *center = 0.5 * (min + max);
    }
    return true;
}

// Rounding can push the length of a cross product of unit vectors just above 1, where asin would
// return NaN. Only a larger excess is reported; the value is clamped either way.
double clampSine(double sine) {
    if (std::abs(sine) > 1.000000001)
        reportMathProblem();
    return std::clamp(sine, -1.0, 1.0);
}

}  // namespace

// `origin` is always set, at least to the point on the wall's curve. `correction` stays the
// identity for straight walls, for unusable widths and for centred inserts. It isn't applied to
// `origin` here, so the caller has to combine the two.
void computeArcWallInsertTrf(const FamilyInstance* instance, const VWall* wall, double typeOriginX, bool handFlip,
                             XYZ* origin, Trf* correction) {
    correction->setToIdentity();
    XYZ along;
    wall->getCurve_()->evaluate(instance->getHostParam(), false, origin, nullptr, &along);
    const auto* arc = asKindOf<GArc>(wall->getCurve_());
    double width, center;
    const bool isOld = arc && familyLoadedBefore836(instance);
    if (!arc || !getWidthInWall(instance, isOld, &width, &center))
        return;
    // From here on, the centre is measured from the type's origin, with its sign reversed by a
    // hand flip: an origin at 1 and a centre at 3 give 2, or -2 if flipped. Old families are
    // symmetric, so theirs is 0.
    center = isOld ? 0.0 : handFlip ? typeOriginX - center : center - typeOriginX;

    XYZ outward = *origin - arc->getCenter();
    const double outer = arc->getRadius() + 0.5 * wall->getWidth();
    const double inner = arc->getRadius() - 0.5 * wall->getWidth();
    const double halfChord = 0.25 * width * width;  // squared
    // The chord must fit within both faces, or the square root below would have no real value. A
    // width of 6 gives 9 here, so the inner radius must exceed 3. Written as negations, the
    // comparisons also reject NaN.
    if (vecUnit(&outward) || !(outer * outer > halfChord) || !(inner * inner > halfChord))
        return;
    // The insert is placed on a chord of the face it looks out of. In a mirrored wall the curve runs the other way.
    const bool isClockwise = arc->getNorm().z < 0.0;
    // Flipping and a clockwise curve cancel each other out: exactly one of them selects the outer
    // face, both or neither the inner one. With radius 5 and width 6, the origin then moves by
    // sqrt(25 - 9) - 5 = -1, that is, 1 towards the arc's centre. It starts on the wall's curve,
    // not on the face.
    const double radius = instance->flippedY() != isClockwise ? outer : inner;
    *origin = *origin + (std::sqrt(radius * radius - halfChord) - radius) * outward;
    if (std::abs(center) <= kVecTolerance)
        return;
    *origin = *origin - center * along;
    // The step along the wall has left the original radius. The rotation about the arc's centre
    // takes the new radial direction back to the old one, so the insert turns with the wall.
    XYZ turned = *origin - arc->getCenter();
    if (vecUnit(&turned))
        return;
    XYZ axis = vecCross(turned, outward);
    const double sine = vecLength(axis);
    if (vecUnit(&axis) == Err_Success)
        correction->setToRotationAtPoint(arc->getCenter(), axis, std::asin(clampSine(sine)));
}

// A position stays 0 if the face is missing or isn't perpendicular to the x axis, so callers can't
// tell this from a face that really is at 0.
void getRefFaceXPositions(const FamilyInstance* instance, double (&x)[3]) {
    for (int i = 0; i < 3; ++i) {
        x[i] = 0.0;
        const Plane* plane = nullptr;
        if (getNthRefFacePlane(instance, i, &plane))
            continue;
        XYZ normal, origin;
        plane->getVecs(nullptr, nullptr, &normal, &origin);
        if (vecsAreParallel(normal, {1, 0, 0}))
            x[i] = origin.x;
    }
}

// Success doesn't imply that anything was found: without a type or usable curves, min stays 1e30
// and max -1e30, so callers have to check that min < max. After a failure the values may cover
// only some of the curves.
Err getCutsXExtent(const FamilyInstance* instance, bool allowArcs, double* min, double* max) {
    *min = 1e30;
    *max = -1e30;
    const FamilySymbol* type = instance->getComputedSymbol();
    auto add = [&](const GCurve& curve, double param) {
        XYZ point;
        curve.evaluate(param, false, &point);
        *min = std::min(*min, point.x);
        *max = std::max(*max, point.x);
    };
    constexpr double quarter = std::numbers::pi / 2;
    for (int i = 0; type && i < type->getNumCuts(); ++i) {
        const CurveLoop* loop = nullptr;
        type->getCut(i, &loop, nullptr, nullptr);
        for (int j = 0; loop && j < loop->getNumCurves(); ++j) {
            const GCurve& curve = *loop->getCurve(j);
            const bool isLine = asKindOf<GLine>(&curve);
            if (!isLine && !allowArcs)
                return Err_Failure;
            double params[2];
            if (curve.getEndParams(params))
                continue;
            if (isLine) {
                add(curve, params[0]);
                add(curve, params[1]);
            } else if (asKindOf<GArc>(&curve)) {
                // Arcs are sampled at the multiples of a quarter turn within their range, with a
                // small tolerance at both ends. A range from 0 to pi gives k = 0, 1 and 2; one
                // from 10 to 80 degrees gives none. The arc's own ends aren't added.
                const int last = static_cast<int>(std::floor((params[1] + kTenthOfDegree) / quarter));
                for (int k = static_cast<int>(std::ceil((params[0] - kTenthOfDegree) / quarter)); k <= last; ++k)
                    add(curve, k * quarter);
            }
        }
    }
    return Err_Success;
}

// The elevation at which in-place content was drawn. It is subtracted from the instance's level; if the content follows
// that level, it is the level's own elevation.
static double getElevationOfContent(const FamilySymbol& type, const Family& family, ElementId levelId) {
    kvo::Set<ElementId> carriers;
    if (family.isInPlace())
        type.addMoveRestrictionsParents(&carriers);
    // Reducing the set to the instance's level makes the loop below return that level's elevation,
    // so the two cancel out in the caller.
    if (carriers.count(levelId))
        carriers = {levelId};
    for (const ElementId id : carriers)
        if (const auto* level = family.getDocument()->getElementAs<Level>(id))
            return level->getElevation();
    return family.getInplaceFamElevation();
}

// On input, the z of the origin is a height above the level or host; on output it is a model
// height. A second call would therefore add the ground again, unless the family has a fixed
// elevation. With the level at 10, content drawn at 0 and z = 3, the result is 13; with a host
// surface at 12 it is 15.
void adjustOriginToLevelAndHost(const FamilyInstance* instance, bool mirrored, bool postFailure, InstanceAxes* axes) {
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return;
    double ground = 0.0;
    const Level* level = instance->getAssocLevel();
    if (level && !instance->isElementViewSpecific()) {
        const double ownElevation = getElevationOfContent(*type, *family, level->getId());
        ground = level->getElevation() - ownElevation;
        XYZ foot = axes->origin, normal;
        if (getHostElevationAtPoint(instance, instance->getFreeFamilyHostId(), postFailure, &foot, &normal) ==
            Err_Success) {
            if (!family->isVertical()) {
                XYZ up;
                instance->getZAxisForInstTrf(&up);
                // Only the tilted axes are wanted here. The call overwrites the origin with the
                // foot, so the origin is put back: its z is still needed as the relative height at
                // the end.
                const XYZ origin = axes->origin;
                alignAxesToHostNormal(up, normal, XYZ(), foot, mirrored, axes);
                foot = axes->origin;
                axes->origin = origin;
            }
            ground = foot.z - ownElevation;
        }
    }
    axes->origin.z = ground + (family->isElevationFixed() ? family->getFixedElevation() : axes->origin.z);
}

void alignAxesToHostNormal(const XYZ& up, const XYZ& hostNormal, const XYZ& typeOrigin, const XYZ& target,
                           bool mirrored, InstanceAxes* axes) {
    if (!vecsAreParallel(up, hostNormal)) {
        // Uses the side of the surface that `up` points to, so that the instance isn't turned
        // upside down.
        const XYZ normal = vecDot(up, hostNormal) < 0.0 ? -hostNormal : hostNormal;
        const double across = vecDot(axes->x, normal), rise = vecDot(up, normal);
        // Example: x = (1, 0, 0), up = (0, 0, 1) and normal = (-0.6, 0, 0.8) give across = -0.6
        // and rise = 0.8, hence (1, 0, 0.75) and, normalized, (0.8, 0, 0.6), which is
        // perpendicular to the normal. A rise near 0 can't be divided by, so such cases are
        // rotated instead.
        if (std::abs(rise) > kVecTolerance && std::abs(across) > kVecTolerance) {
            // Moves the x axis along the old z axis into the host's surface, so that the direction looks the same from
            // above.
            axes->x = (axes->x - (across / rise) * up).unit();
            A_ASSERT(std::abs(vecDot(axes->x, normal)) < kVecTolerance);
            axes->z = normal;
            axes->y = vecCross(axes->z, axes->x);
            if (mirrored)
                axes->y = -axes->y;
        } else {
            XYZ axis = vecCross(up, normal);
            Trf turn;
            if (vecUnit(&axis) == Err_Success)
                turn.setToRotationAtPoint(target, axis, vecAngle(up, normal, axis));
            axes->x = turn.mapVector(axes->x);
            axes->y = turn.mapVector(axes->y);
            axes->z = turn.mapVector(axes->z);
        }
    }
    // Chosen so that the type's origin lands on the target, also when the axes weren't tilted.
    // With unrotated axes, target (10, 0, 5) and type origin (2, 0, 0) give (8, 0, 5).
    axes->origin = target - Trf(axes->x, axes->y, axes->z, XYZ()).mapVector(toMirrored(typeOrigin, mirrored));
}

// The mirroring is applied first, in the coordinates of the type, and the instance's Trf after it.
Trf getShownPlace(const FamilyInstance& instance) {
    Trf mirror;
    if (instance.isMirrored())
        FamilySymbol::getMirrorTrf(&mirror);
    return instance.getTrf() * mirror;
}

// This is the zero point of the type unless its family asks for its own origin. With the default
// host normal, the height of that origin is dropped.
XYZ getPlacedPoint(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getAnyFamilySymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    XYZ point;
    if (family && family->shouldUseFamilyOrigin()) {
        type->getOrigin(&point);
        if (type->getFaceBasedHostNormal() == FaceBasedHostNormal::Default)
            point.z = 0.0;
    }
    return instance.getTrf().mapPoint(point);
}

// Appends to `points` without clearing them. If the host has no cutout step for the instance,
// nothing is added.
void getInsertTestPoints(const FamilyInstance* instance, const HostObj* host, const Trf* trial, Arr<XYZ>* points) {
    if (!instance->hasActiveSymbol())
        return;
    if (!host) {
        A_WARN("No host");
        return;
    }
    const WallCutoutGStepBase* step = WallCutoutGStepBase::find(host, instance->getId());
    Arr<std::pair<ElementId, int>> cuts;
    if (step)
        step->getMyCutIdcs(&cuts);
    for (const auto& [id, index] : cuts) {
        const auto* cutter = host->getDocument()->getElementAs<FamilyInstance>(id);
        const FamilySymbol* type = cutter ? cutter->getComputedSymbol() : nullptr;
        if (!type) {
            A_WARN("No FamSym");
            continue;
        }
        const CurveLoop* loop = nullptr;
        // Ends the whole collection, not just this cut; points appended earlier remain.
        if (!type->getCut(index, &loop, nullptr, nullptr))
            return;
        // A trial position replaces the Trf of each cutter, which allows testing a place before
        // the instance is moved there.
        const Trf& trf = trial ? *trial : cutter->getTrf();
        // In a closed loop, the end of a curve is the start of the next, so adding ends would only
        // duplicate points. The middle accounts for the bulge of arcs.
        for (const GCurve* curve : *loop)
            for (const double param : {0.0, 0.5}) {  // the start and the middle
                XYZ point;
                curve->evaluate(param, true, &point);
                points->append(trf.mapPoint(point));
            }
    }
}

// Each row of the result is a direction, in model coordinates, in which the instance must not
// move. The early returns leave `basis` as the caller passed it.
void FamilyInstance::getMoveRestrictionBasis(Matrix* basis) const {
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || (type->isStandAlone() && !family->isInPlace() && getHostId().isValid()))
        return;
    if (isPlaceholder())
        return;  // a placeholder moves with the copies attached to it
    if (!m_oPOFDriver || !m_oPOFDriver->isFree()) {
        Trf trf = getTrf();
        if (m_workPlaneBased)
            computeTrf(&trf, nullptr, false);
        mirrorIfNeeded(&trf);  // the type uses the directions of its family
        // Replaces whatever the caller had in `basis`, so the work plane's direction can only be
        // added afterwards.
        const Matrix& forbidden = type->getMoveRestrictions();
        *basis = Matrix(forbidden.numRows(), forbidden.numCols());
        for (int row = 0; row < forbidden.numRows(); ++row)
            XYZOut{(*basis)[row]} = trf.mapVector(XYZ(forbidden[row]));
    }
    // A fixed elevation ties the instance to its work plane, so the plane's normal becomes a
    // forbidden direction too.
    if (m_workPlaneBased && !m_oPOFDriver && family->isElevationFixed()) {
        Trf workPlane;
        getWorkPlaneTrf(workPlane);
        addToBasis(workPlane.getZ().data(), basis);
    }
}
