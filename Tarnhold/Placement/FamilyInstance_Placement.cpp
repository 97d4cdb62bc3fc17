// The position and rotation of an instance. Its origin and direction are stored in the frame of its placement: the
// model, the work plane, or a height above what is below it. The getters return model coordinates.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

// Null if each instance can have its own elevation.
const Family* getFamilyWithFixedElevation(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family && family->isElevationFixed() ? family : nullptr;
}

// The elevation of what is below a free instance: the surface of its host, otherwise its level.
double getGroundElevation(const FamilyInstance& instance, XYZ point) {
    if (getHostElevationAtPoint(&instance, instance.getFreeFamilyHostId(), false, &point, nullptr) == Err_Success)
        return point.z;
    const Level* level = instance.isElementViewSpecific() ? nullptr : instance.getAssocLevel();
    return level ? level->getElevation() : 0.0;
}

bool isZFlipped(FaceBasedHostNormal::Enum normal) { return normal == FaceBasedHostNormal::Reversed; }
bool liesInPlane(FaceBasedHostNormal::Enum normal) {
    return normal == FaceBasedHostNormal::InPlane || normal == FaceBasedHostNormal::InPlaneReversed;
}
// Whether the x axis is opposite to the reference direction.
bool isXFlipped(FaceBasedHostNormal::Enum normal, bool workPlaneFlipped) {
    // For InPlane the axis is reversed while the work plane is not flipped, for InPlaneReversed
    // while it is: true != false and false != true. The other two combinations keep the direction.
    return liesInPlane(normal) && (normal == FaceBasedHostNormal::InPlane) != workPlaneFlipped;
}

}  // namespace

void FamilyInstance::touchPlacement() { markAtomTouched(AtomType::InstancePlacement); }

// ---- Origin ----------------------------------------------------------------------------------------------------

void FamilyInstance::getInstanceOrigin(XYZOut origin, bool raw) const {
    origin = m_instOrigin;
    // In these cases the stored numbers are returned as they are. setInstanceOrigin tests the same
    // condition; if the two differed, reading an origin and writing it back would move the
    // instance.
    if (raw || (m_workPlaneBased && !m_workPlaneBasedAttached) || !mayHaveFreeHost(this))
        return;
    const Family* fixed = getFamilyWithFixedElevation(*this);
    const double height = fixed ? fixed->getFixedElevation() : m_instOrigin.z;
    if (!m_workPlaneBased) {
        origin = XYZ(m_instOrigin.x, m_instOrigin.y, height + getGroundElevation(*this, m_instOrigin));
        return;
    }
    const bool isVertical = isVerticalInstance(this);
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    // A vertical instance stands upright even on a sloping plane, so its foot is mapped with z = 0
    // and the height is added along the model's z: a foot at z = 5 and a height of 3 give 8.
    // Otherwise the mapping itself measures the height along the plane's normal.
    XYZ point = workPlane.mapPoint({m_instOrigin.x, m_instOrigin.y, isVertical ? 0.0 : height});
    if (isVertical)
        point.z += height;
    origin = point;
}

// The inverse of getInstanceOrigin. A detached instance stores the origin unchanged, because it no longer follows its
// work plane.
void FamilyInstance::setInstanceOrigin(const XYZ& origin, bool raw) {
    XYZ stored = origin;
    if (!raw && !(m_workPlaneBased && !m_workPlaneBasedAttached) && mayHaveFreeHost(this)) {
        const Family* fixed = getFamilyWithFixedElevation(*this);
        if (!m_workPlaneBased) {
            stored.z = fixed ? fixed->getFixedElevation() : origin.z - getGroundElevation(*this, origin);
        } else {
            Trf workPlane;
            getWorkPlaneTrf(workPlane);
            XYZ foot = origin;
            if (isVerticalInstance(this)) {  // the foot is vertically below, in the plane
                const XYZ normal = workPlane.getZ();
                const bool isSteep = std::fabs(normal.z) < kVecTolerance;
                // The distance along the normal is divided by normal.z to get the vertical
                // distance to the plane. With the normal (0, 0.6, 0.8) and a distance of 4 the
                // height is 5, since going down 5 shortens the distance by 5 * 0.8 = 4. A flipped
                // normal changes both signs and leaves the height as it was. A nearly upright
                // plane would mean dividing by almost zero, so the height is 0 there.
                const double height = isSteep ? 0.0 : vecDot(origin - workPlane.getOrigin(), normal) / normal.z;
                foot.z -= height;
                stored = workPlane.invert().mapPoint(foot);
                // Replaces the mapped z by the vertical height, because getInstanceOrigin adds it
                // along the model's z and not along the normal.
                stored.z = height;
            } else {
                stored = workPlane.invert().mapPoint(foot);
            }
            if (fixed)
                stored.z = fixed->getFixedElevation();
            // The driver supplies the frame of the work plane, so the instance sits at the origin
            // of that frame and can differ from it in height alone. Another x or y is warned about
            // and dropped.
            if (m_oPOFDriver) {
                if (!vecIsNull2d(stored))
                    A_WARN("Attempting to set non-0 origin of instance with PointOnFaceDriver");
                stored.x = stored.y = 0.0;
            }
        }
    }
    preTouch();
    m_instOrigin = stored;
    if (touchesAtomInstanceParamsOnOriginChange())
        touchPlacement();
}

void FamilyInstance::moveInstanceOrigin(const XYZ& step) {
    // A sideways step of a level-based instance is added to the stored numbers, which keeps the
    // height above the ground. Stored 2 above a floor at 10 and moved to where the floor is at 11,
    // the instance goes from 12 to 13. Through model coordinates it would stay at 12, and the
    // stored height would become 1.
    const bool isAside = !m_workPlaneBased && std::fabs(step.z) < kVecTolerance;
    XYZ origin;
    getInstanceOrigin(&origin, isAside);
    setInstanceOrigin(origin + step, isAside);
}

// Goes through the transform that was last computed, not the stored origin, so a newly stored
// origin shows up here after the next regenTrf.
XYZ FamilyInstance::getComputedInstOrigin() const {
    XYZ origin;
    if (const FamilySymbol* type = getAnyFamilySymbol())
        type->getOrigin(&origin);
    return getTrf().mapPoint(origin);
}

void FamilyInstance::getInsertionPointInSym(XYZOut point) const {
    if (const FamilySymbol* type = getComputedSymbol())
        type->getOrigin(point);
}

void FamilyInstance::getAproxCenter(XYZOut center) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type) {
        A_WARN("No symbol in FamilyInstance::getAproxCenter");
        center = m_instOrigin;
        return;
    }
    XYZ low, high;
    type->getBBox(&low, &high);
    center = 0.5 * low + 0.5 * high;
}

// ---- Reference direction ---------------------------------------------------------------------------------------

void FamilyInstance::getNonModifiedRefDir(XYZOut direction) const {
    // A curve takes precedence over the stored direction. Its tangent at parameter 0.5 stands for
    // the whole instance, also where the curve bends.
    const GCurve* curve = m_pCurveDriver ? m_pCurveDriver->getCurve() : nullptr;
    direction = curve ? curve->getTangent(0.5) : m_RefDir;
}

void FamilyInstance::getRefDir(XYZOut direction, bool raw) const {
    XYZ dir;
    getNonModifiedRefDir(&dir);
    if (const DBView* view = getOwnerDBView()) {
        // Rotates any part that points out of the view into its plane.
        XYZ right, up, towards;
        view->getViewDirections(&right, &up, &towards);
        const double depth = vecDot(dir, towards);
        if (std::fabs(depth) > kVecTolerance) {
            const double across = vecDot(dir, right);
            // Joins the parts across and out of the view into one, so the length is kept and the
            // up part is unchanged. With 0.48 across, 0.6 up and 0.64 out of the view, the across
            // part becomes 0.8 and the vector stays 1 long. An across part of zero counts as
            // positive.
            const double folded = across < 0.0 ? -std::hypot(across, depth) : std::hypot(across, depth);
            dir = vecDot(dir, up) * up + folded * right;
            if (vecUnit(&dir) != Err_Success)
                dir = right;
        }
    }
    // setRefDir has the same test: under these conditions the direction is stored in the frame of
    // the work plane. The tangent of a curve driver is used without mapping.
    if (!raw && isAttachedToWorkPlane() && !m_pCurveDriver && !isVerticalInstance(this)) {
        Trf workPlane;
        getWorkPlaneTrf(workPlane);
        dir = workPlane.mapVector(dir);
    }
    direction = dir;
}

void FamilyInstance::setRefDir(const XYZ& direction, bool raw) {
    XYZ dir = direction;
    if (!raw && isAttachedToWorkPlane() && !m_pCurveDriver && !isVerticalInstance(this)) {
        Trf workPlane;
        getWorkPlaneTrf(workPlane);
        dir = workPlane.invert().mapVector(dir);
        // Projects the direction onto the work plane: (0.6, 0, 0.8) becomes (0.6, 0, 0) and then
        // (1, 0, 0). A direction along the normal leaves nothing to normalize, so the plane's own
        // x axis is taken.
        dir.z = 0.0;
        if (vecUnit(&dir) != Err_Success) {
            A_WARN_SEVERITY(5, "RefDir perpendicular to workplane; setting to [1,0,0]");
            dir = {1, 0, 0};
        }
    }
    preTouch();
    m_RefDir = dir;
    touchPlacement();
}

void FamilyInstance::getInstRefDir(XYZOut direction) const {
    XYZ dir;
    getRefDir(&dir);
    direction = m_flippedX ? -dir : dir;
}
void FamilyInstance::setInstRefDir(const XYZ& direction) { setRefDir(m_flippedX ? -direction : direction); }

// ---- Axes ------------------------------------------------------------------------------------------------------

void FamilyInstance::getInstYAxis(XYZOut axis) const {
    XYZ dir;
    getRefDir(&dir);
    axis = (flippedY() ? vecCross(dir, m_zAxis) : vecCross(m_zAxis, dir)).unit();
}

void FamilyInstance::setZAxis(const XYZ& axis) {
    preTouch();
    m_zAxis = axis;
    touchPlacement();
}

// The stored axis is a fallback. An owner view takes precedence, then an associated sketch plane,
// so in those cases a value given to setZAxis does not show up here.
void FamilyInstance::getZAxis(XYZOut axis) const {
    axis = m_zAxis;
    if (const DBView* view = getOwnerDBView()) {
        XYZ right, up;
        view->getViewDirections(&right, &up, nullptr);
        axis = vecCross(right, up);  // ceiling plans look up, so they are mirrored
    } else if (m_assocSketchPlaneId.isValid()) {
        getSketchPlaneParams(nullptr, axis);
    }
}

void FamilyInstance::getXAxisForInstTrf(XYZOut axis) const {
    XYZ dir;
    getRefDir(&dir);
    // The sign decides which way y = z x x points. On an unflipped plane with the normal (0, 0, 1)
    // and the direction (1, 0, 0), getZAxisForInstTrf gives z = (0, 1, 0). InPlane turns x into
    // (-1, 0, 0), so y is (0, 0, 1), along the normal. InPlaneReversed keeps x, and y is (0, 0,
    // -1).
    axis = isAttachedToWorkPlane() && isXFlipped(getFaceBasedHostNormalInst(), m_workPlaneFlipped) ? -dir : dir;
}

void FamilyInstance::getZAxisForInstTrf(XYZOut axis) const {
    if (!isAttachedToWorkPlane() || isVerticalInstance(this)) {
        getZAxis(axis);
        return;
    }
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    XYZ z = workPlane.getZ();
    const FaceBasedHostNormal::Enum normal = getFaceBasedHostNormalInst();
    if (isZFlipped(normal)) {
        z = -z;
    } else if (liesInPlane(normal)) {
        XYZ dir;
        getRefDir(&dir);
        // The z axis of an in-plane type lies in the work plane, across the reference direction. A
        // flipped plane already has its normal reversed, and the minus sign cancels that: (0, 0,
        // 1) x (1, 0, 0) and -((0, 0, -1) x (1, 0, 0)) are both (0, 1, 0).
        z = m_workPlaneFlipped ? -vecCross(z, dir) : vecCross(z, dir);
        if (vecUnit(&z) != Err_Success) {
            A_WARN("Bad refDir");
            z = {0, 0, 1};
        }
    }
    axis = z;
}

void FamilyInstance::getRotationAxis(XYZOut axis) const {
    if (!m_workPlaneBased || isVerticalInstance(this)) {
        getZAxis(axis);
        return;
    }
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    axis = workPlane.getZ();
}

Err FamilyInstance::getWPBRefDirAndZAxisFromInstTrf(XYZOut refDir, XYZOut zAxis, bool recompute) const {
    if (!m_workPlaneBased)
        return A_WARNED(Err_Success, "Not workplane-based");
    Trf trf = getTrf();
    if (recompute)
        computeTrf(&trf, nullptr, false);
    const XYZ x = m_flippedX ? -trf.getX() : trf.getX();
    XYZ z = trf.getZ();
    const FaceBasedHostNormal::Enum normal = getFaceBasedHostNormalInst();
    if (isVerticalInstance(this)) {
        const bool isAgainst = liesInPlane(normal) && (normal == FaceBasedHostNormal::InPlane) == m_workPlaneFlipped;
        if (refDir)
            refDir = isAgainst ? -x : x;
        if (zAxis)
            getZAxis(zAxis);
        return Err_Success;
    }
    if (normal < FaceBasedHostNormal::Default || normal > FaceBasedHostNormal::InPlaneReversed)
        return Err_Success;
    // Undoes getZAxisForInstTrf. On a plane facing (0, 0, 1), InPlane has x = (-1, 0, 0) and z =
    // (0, 1, 0), and z x x gives the normal back. InPlaneReversed has x = (1, 0, 0), hence the
    // opposite order.
    if (isZFlipped(normal))
        z = -z;
    else if (liesInPlane(normal))
        z = normal == FaceBasedHostNormal::InPlane ? vecCross(z, x) : vecCross(x, z);
    if (refDir)
        refDir = isXFlipped(normal, m_workPlaneFlipped) ? -x : x;
    if (zAxis)
        zAxis = z;
    return Err_Success;
}

// ---- Work plane ------------------------------------------------------------------------------------------------

void FamilyInstance::getWorkPlaneTrf(Trf& trf) const {
    trf.setToIdentity();
    if (!m_workPlaneBased) {
        A_WARN("Not workplane-based");
        return;
    }
    const ADocument* doc = getDocument();
    const FamilySymbol* type = getComputedSymbol();
    if (m_oPOFDriver) {
        if (m_oPOFDriver->getData(doc, nullptr, nullptr, &trf) != Err_Success) {
            A_WARN_SEVERITY(5, "Can't get trf from PointOnFaceDriver");
            trf.setToIdentity();
        } else if (m_workPlaneFlipped) {
            // With the Default normal, y is computed again from the reversed z, so the order
            // matters: x = (1, 0, 0) and z = (0, 0, -1) give y = (0, -1, 0), and the frame stays
            // right-handed.
            trf.setVec(2, -trf.getZ());
            if (getFaceBasedHostNormalInst() == FaceBasedHostNormal::Default)
                trf.setVec(1, vecCross(trf.getZ(), trf.getX()));
        }
        return;
    }
    const ElementId hostId = getFreeFamilyHostId();
    if (const SketchPlane* plane = doc ? doc->getElementAs<SketchPlane>(hostId) : nullptr) {
        XYZ x, y, z, origin;
        plane->getSketchPlaneVectors_(&x, &y, &z, &origin);
        // x and y are kept in a flip, so a stored point stays at the same place in the plane and
        // just its height changes sides.
        trf = Trf(x, y, m_workPlaneFlipped ? -z : z, origin);
        return;
    }
    // An instance without an id, a transient one without a host and the preview of a type may lack
    // a plane, so they get the identity without a warning.
    const bool mayLackPlane = !getId().isValid() || (isTransient() && !hostId.isValid()) || (type && type->isPreview());
    if (!mayLackPlane)
        A_WARN("No SketchPlane");
}

// ---- Reference point -------------------------------------------------------------------------------------------

bool FamilyInstance::makeRefPnt() {
    if (m_refPnt)
        return false;
    preTouch();
    m_refPnt = Owner<Trf>(new Trf);
    getRefPntTrf(this, m_refPnt.get());
    return true;
}

void FamilyInstance::trfRefPnt(const Trf& trf) {
    if (!m_refPnt)
        return;
    preTouch();
    *m_refPnt = trf * *m_refPnt;
}

// ---- Ends ------------------------------------------------------------------------------------------------------

Err FamilyInstance::getEnds(XYZOut start, XYZOut end) const {
    constexpr Err noEnds = Err_NoEnds;
    if (getStructTypeFromSymbol_(getMasterFamilySymbol(), this) == StructuralType::NonStructural &&
        getCategoryId() != OST_Columns)
        return noEnds;
    XYZ ends[2], low, high, origin;
    if (const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver()) {
        driver->getEnds(&ends[0], &ends[1]);
    } else {
        const FamilySymbol* type = getComputedSymbol();
        if (!type || !type->getBBox(&low, &high))
            return Err_InvalidInput;
        type->getOrigin(&origin);
        // The ends lie on the line through the type's origin along its z axis and are then mapped,
        // so they tilt with the instance. A box from 0 to 3 placed upright at a height of 10 gives
        // ends at 10 and 13.
        ends[0] = getTrf().mapPoint({origin.x, origin.y, low.z});
        ends[1] = getTrf().mapPoint({origin.x, origin.y, high.z});
    }
    start = ends[0];
    end = ends[1];
    return Err_Success;
}
