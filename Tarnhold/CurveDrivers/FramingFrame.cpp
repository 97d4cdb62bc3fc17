// The plane and frame of framing, and the offset caused by the old justifications.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SectionBox.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

namespace {
// Keep these digits: stored rotations were computed with them.
constexpr double kHalfTurn = 3.14159265358979;
// Exactly half of kHalfTurn digit for digit, so the turn for braces here equals the kHalfTurn *
// 0.5 used for vertical curved beams.
constexpr double kQuarterTurn = 1.570796326794895;
}  // namespace

// Relies on Line coming first among the curve types that matter here: whatever compares greater is
// curved. Without a curve the answer is false.
bool FamInstCurveDriver::isCurvedBeam(const FamilyInstance*) const {
    const GCurve* curve = getGeomCurve();
    return curve && curve->curveType() > CurveType::Line;
}

bool FamInstCurveDriver::isVerticalCurvedBeam(const FamilyInstance* inst) const {
    if (!inst || inst->getStructType() != StructuralType::Beam || !hasComputedSketchPlane(inst) || !isCurvedBeam(inst))
        return false;
    XYZ across, up(0, 0, 1);
    // A nonzero result means that the curve has no plane normal to offer, and then the Z axis of
    // the instance's frame stands in for it.
    if (getCurve()->getPlaneNormal(&across))  // the instance's transform may predate its tilt
        across = inst->getTrf().getZ();
    // The beam is vertical if the normal of its plane is horizontal. The version picks the
    // comparison, so changing either one can reclassify existing beams and with that alter their
    // normal and rotation offset.
    return m_version < 8 ? vecsAreOrthogonal(across, up) : vecsAreOrthogonalExact(across, up);
}

// ---- The plane ---------------------------------------------------------------------------------------------------

bool FamInstCurveDriver::hasComputedSketchPlane(const FamilyInstance* inst) const {
    // A brace always computes its plane, even if a sketch plane is associated with it; a beam does
    // so only without one.
    return inst->getStructType() == StructuralType::Brace || !inst->getAssocSketchPlaneId().isValid();
}

Err FamInstCurveDriver::reconstructVerticalPlaneNormal(const FamilyInstance* inst, XYZ* normal) const {
    if (!inst || !normal)
        return Err_InvalidInput;
    const ADocument* doc = inst->getDocument();
    const auto* plane = doc ? doc->getElementAs<SketchPlane>(inst->getAssocSketchPlaneId()) : nullptr;
    // The associated plane has priority. The frame is used only if there is no such plane or its
    // normal can't be read.
    if (plane && !plane->getNormFromPlaneRef(normal))
        return Err_Success;
    Trf turn;
    // A turn by -r about -X equals a turn by r about X. It stands on the right of the product
    // below, so it acts in the member's own coordinates and compensates its rotation. For curved
    // members the turn is left as it is.
    if (!isCurvedBeam(inst))
        turn.setToRotation({-1, 0, 0}, -getRotation());
    const Trf frame = inst->getTrf() * turn;
    *normal =
        inst->getStructType() == StructuralType::Beam && !isVerticalCurvedBeam(inst) ? frame.getY() : frame.getZ();
    return Err_Success;
}

namespace {

// Truss members are in the vertical plane of their truss, whatever their direction.
Err getNormalOfTrussPlane(const FamilyInstance& member, const XYZ& along, XYZ* normal) {
    // Needs a host whose curve is a straight line. Otherwise this fails and the caller falls back
    // to the X axis.
    const Element* truss = member.getDocument()->getElement(member.getHostId());
    const CurveDriver* driver = truss ? truss->getCurveDriver() : nullptr;
    const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
    if (!line)
        return Err_Failure;
    XYZ trussDirection = line->getDirection(), across;
    // Only the heading of the truss counts, so a sloping truss gives the same plane as a level
    // one. A vertical line has no heading left and takes X.
    trussDirection.z = 0;
    if (vecUnit(&trussDirection))
        trussDirection = XYZ(1, 0, 0);
    if (vecDecompose(along, trussDirection, nullptr, &across))
        return Err_Failure;
    // A member within the truss plane is crossed with Z, not with its own direction. For a truss
    // along X, diagonals (0.6, 0, 0.8) and (0.6, 0, -0.8) would give opposite normals, and a chord
    // along X none; with Z each gets (0, -1, 0). A member that leaves the plane sideways uses its
    // own direction.
    if (const Err err = vecCrossUnit(trussDirection, vecIsNull2d(across) ? XYZ(0, 0, 1) : along, normal))
        return err;
    // The tolerance keeps a horizontal normal from changing sides because of rounding noise in z.
    if (normal->z < -kVecTolerance)
        *normal = -*normal;
    return Err_Success;
}

}  // namespace

Err FamInstCurveDriver::getComputedSketchPlaneParams(const FamilyInstance* inst, XYZOut origin, XYZOut normal) const {
    if (!inst)
        return Err_InvalidInput;
    const GCurve* curve = getGeomCurve();
    if (!curve)
        return Err_Failure;
    // Written before the direction is examined, so the origin can be set even when the normal
    // fails. Either output may be omitted.
    if (origin)
        origin = curve->getEnd(0);
    if (!normal)
        return Err_Success;
    const auto* line = asKindOf<const GLine>(curve);
    // A curved member is represented by its chord. If its ends coincide, the chord has no length
    // and the method fails.
    XYZ along = line ? line->getDirection() : curve->getEnd(1) - curve->getEnd(0);
    if (vecUnit(&along)) {
        A_WARN_SEVERITY(5, "No meaningful dir vec");
        return Err_Failure;
    }
    // The normal of the vertical plane through the member. It stays on the same side when the member is rotated.
    const bool isBrace = inst->getStructType() == StructuralType::Brace, isInTruss = line && inst->isTrussMember();
    // The horizontal part of the direction after a quarter turn. For along = (0.6, 0, 0.8) this is
    // (0, 0.6, 0), and (0, 1, 0) once normalized. A vertical member gives a null vector, which
    // vecUnit reports below.
    XYZ upright(-along.y, along.x, 0), before;
    if (isInTruss) {
        if (getNormalOfTrussPlane(*inst, along, &upright)) {
            A_WARN("Assuming standard orientation");
            upright = XYZ(1, 0, 0);
        }
    } else {
        const bool knowsBefore = !reconstructVerticalPlaneNormal(inst, &before) && !vecUnit(&before);
        if (!vecUnit(&upright)) {
            // Reversing a member from X to -X changes upright from (0, 1, 0) to (0, -1, 0).
            // Compared with an earlier (0, 1, 0) the dot product is -1, so it is flipped back.
            // Braces from version 6 on skip this and follow their direction.
            if (knowsBefore && vecDot(upright, before) < 0 && (!isBrace || m_version < 6))
                upright = -upright;
        } else if (knowsBefore) {  // the member is vertical; a new one has no frame yet
            // The earlier normal can't serve if it runs along the member, since a plane containing
            // the member needs a normal across it.
            upright = vecsAreParallel(before, along) ? XYZ(1, 0, 0) : isBrace ? before : -before;
        } else {
            A_WARN("Assuming standard orientation");
            upright = XYZ(1, 0, 0);
        }
    }
    XYZ ofCurve;  // a bent brace can also be in a sloping plane
    const bool isSloping =
        isBrace && isCurvedBeam(inst) && !curve->getPlaneNormal(&ofCurve) && !vecsAreParallel(ofCurve, upright);
    // These members lie in the vertical plane itself, so its normal is the answer. The cases below
    // look for a plane that contains the member and faces up as far as possible.
    if ((isBrace && !isSloping) || isVerticalCurvedBeam(inst)) {
        normal = upright;
        return Err_Success;
    }
    // The Z axis without its part along the member. For along = (0.6, 0, 0.8) this is (-0.48, 0,
    // 0.36), which normalizes to (-0.8, 0, 0.6), at right angles to the member and pointing up.
    XYZ up(-along.z * along.x, -along.z * along.y, along.x * along.x + along.y * along.y);
    if (isCurvedBeam(inst) && !curve->getPlaneNormal(&up)) {
        normal = up.z < 0 ? -up : up;
        return Err_Success;
    }
    // A vertical member leaves a null vector here, and a truss member must follow its truss plane,
    // so both take the cross product with upright. The X axis is tried only if that product fails.
    if (vecUnit(&up) || isInTruss) {
        if (vecCrossUnit(upright, along, &up) && vecCrossUnit({1, 0, 0}, along, &up))
            return Err_Failure;
        if (up.z < 0)
            up = -up;
    }
    normal = up;
    return Err_Success;
}

Err FamInstCurveDriver::dissociateFromSketchPlane(FamilyInstance* inst) {
    if (!inst)
        return Err_InvalidInput;
    const EarlierCalls::Whole call(inst->getDocument());
    const bool isCurved = isCurvedBeam(inst);
    XYZ normal;
    // The normal must be read while the sketch plane is still associated. Failing here also leaves
    // the instance unchanged, because no setter has run yet.
    if (isCurved && FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &normal, true))
        return A_WARNED(Err_Failure, "Cannot get work-plane normal for curve");
    if (inst->getAssocSketchPlaneId().isValid()) {
        // Read before the plane is cleared, so that the level the member shows now can be carried
        // over as its own.
        const Owner<ParameterValue> level = inst->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
        inst->setAssocSketchPlaneId(ElementId(), false);
        if (level && level->isElementId())
            setRefLevelId(inst, level->asElementId(), true);
        else if (!m_refLevelId.isValid())
            setRefLevelId(inst, ElementId(), true);
    }
    if (isCurved) {
        Owner<GCurve> curve = getCurve()->copy();
        // End 0 is given its present position, so only the new normal has an effect. The curve is
        // replaced only if the transformation of the copy succeeds.
        if (!transformCurveForNewEnd(inst, curve.get(), 0, curve->getEnd(0), &normal))
            setCurve(inst, std::move(curve), true, true);
    }
    return Err_Success;
}

// ---- The frame ---------------------------------------------------------------------------------------------------

Err FamInstCurveDriver::getUserRotationOffset(const FamilyInstance* inst, double* offset) const {
    if (!inst || !offset)
        return Err_InvalidInput;
    *offset = 0.0;
    // The offset by kind: a brace gets minus a quarter turn, a vertical curved beam plus or minus
    // a quarter turn depending on its top side, and other members keep 0.
    if (inst->getStructType() == StructuralType::Brace) {
        *offset = -kQuarterTurn;
    } else if (isVerticalCurvedBeam(inst)) {
        int side = 0;
        if (getVerticalCurvedBeamTopSide(inst, &side))
            return A_WARNED(Err_Failure, "Can't determine top side of vertical curved beam");
        *offset = (side == 0 ? 1 : -1) * kHalfTurn * 0.5;
    }
    return Err_Success;
}

Err FamInstCurveDriver::computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const {
    // Parents are gathered only on request. A truss member also depends on the curve of its host,
    // because the truss line determines its plane.
    if (parents) {
        const ElementId id = inst->getId();
        parents->append(Atom(AtomType::RefLevelHeight, id));
        parents->append(Atom(AtomType::Param, id, ElementId(INSTANCE_STRUCT_INSERTION_PARAM).getInt()));
        parents->append(Atom(AtomType::BeamSystemPlacement, id));
        if (inst->isTrussMember())
            parents->append(Atom(AtomType::Curve, inst->getHostId()));
    }
    return StructCurveDriverBase::computeTrfFromLine(inst, trf, parents);
}

// The origin is the midpoint of a straight member, or the start of a curved one.
Err FamInstCurveDriver::setCurveDriverTrfVecs(const FamilyInstance* inst, const XYZ* x, const XYZ* y, const XYZ* z,
                                              Trf& trf) const {
    Owner<GCurve> curve;
    // Uses the centre curve without any shift, so the justifications don't move the origin.
    if (getCenterCurve(inst, curve, VCurveShiftDir::None, HCurveShiftDir::None) || !curve)
        return A_WARNED(Err_Failure, "Can't get shifted curve");
    const XYZ* axes[] = {x, y, z};
    // An axis passed as null keeps the value that trf already has.
    for (int i = 0; i < 3; ++i)
        if (axes[i])
            trf.setVec(i, *axes[i]);
    trf.setOrigin(curve->getPoint(asKindOf<const GLine>(curve.get()) ? 0.5 : 0.0));
    return Err_Success;
}

// ---- The old justifications --------------------------------------------------------------------------------------

Err FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(const FamilyInstance* inst, Outline* box, XYZOut origin) {
    if (!A_ASSERT(inst))
        return Err_InvalidInput;
    const CurveDriver* driver = inst->getCurveDriver();
    const bool isStraight = driver && asKindOf<const GLine>(driver->getGeomCurve());
    // The computed type of a curved member is curved, too, so its master is measured, even if the member has another
    // height.
    const FamilySymbol* type = isStraight ? inst->getComputedSymbol() : inst->getMasterFamilySymbol();
    if (!type)
        return A_WARNED(Err_Failure, "No symbol");
    // A type for a new length has no solids before its regeneration, but its master has the same section.
    if (XYZ low, high; !type->getBBox(&low, &high) && type->getMasterSymbol())
        type = type->getMasterSymbol();
    // Taken from the type chosen above, so that origin and box belong to the same geometry. It is
    // already set if the box fails below.
    if (origin)
        type->getOrigin(origin);
    if (!box)
        return Err_Success;
    const FamInstCurveDriver* framing = inst->getFamInstCurveDriver();
    // Older versions read the box stored in the element record, later ones measure the section.
    // The two can differ, and the insertion offsets computed from them would then move existing
    // members.
    if (!framing || framing->m_version < 7) {
        ElemRecAccess(type->getDocument(), type->getId()).getBBox(box);
    } else if (!getSectionBox(*type, box)) {
        return Err_Failure;
    }
    const StructuralType::Enum use = inst->getStructType();
    if (!isStraight && (use == StructuralType::Beam || use == StructuralType::Brace) && inst->flippedY() &&
        !inst->flippedX() && !type->isMirrored()) {
        // Mirroring in Y negates both limits and swaps them, so that min stays below max: y from
        // -1 to 3 becomes -3 to 1.
        const XYZ low = box->getMin(), high = box->getMax();
        *box = Outline({low.x, -high.y, low.z}, {high.x, -low.y, high.z});
    }
    return Err_Success;
}

double FamInstCurveDriver::computeInsertionZ(const FamilyInstance* inst, BeamVJustification::Enum justification) const {
    Outline box;
    XYZ origin;
    // A failure isn't passed on: with an empty box the offset depends on the origin alone, plus
    // the elevation for Other.
    if (getFamDefinitionBBoxAndOrigin(inst, &box, &origin))
        box = Outline(XYZ(), XYZ());
    const double bottom = box.getMin().z, top = box.getMax().z;
    // With z from -2 to 4 and the origin at 1, Top gives -3, Center 0 and Bottom 3. Other is Top
    // plus the elevation, so an elevation of 10 gives 7.
    switch (justification) {
        case BeamVJustification::Top:
            return origin.z - top;
        case BeamVJustification::Center:
            return origin.z - (bottom + top) * 0.5;
        case BeamVJustification::Bottom:
            return origin.z - bottom;
        case BeamVJustification::Other:
            return inst->getElevation() + origin.z - top;
        default:
            return 0.0;
    }
}

double FamInstCurveDriver::computeInsertionS(const FamilyInstance* inst, BeamHJustification::Enum justification) const {
    Outline box;
    XYZ origin;
    if (getFamDefinitionBBoxAndOrigin(inst, &box, &origin))
        box = Outline(XYZ(), XYZ());
    const double right = box.getMin().y, left = box.getMax().y;
    if (justification != BeamHJustification::Right && justification != BeamHJustification::Left)
        return 0.0;
    const bool isRight = justification == BeamHJustification::Right;
    // Before version 5 the distance was taken from the opposite side. For y from -1 to 3 and the
    // origin at 0, Right gives -1 now and -3 then; with the origin in the middle, at 1, both give
    // -2.
    return m_version < 5 ? origin.y - (isRight ? left : right) : (isRight ? right : left) - origin.y;
}

void FamInstCurveDriver::computeInsertion(FamilyInstance* inst) {
    const bool isBeam = inst->getStructType() == StructuralType::Beam;
    const double up = isBeam ? computeInsertionZ(inst, m_vJustification) : 0.0;
    const double sideways = isBeam ? computeInsertionS(inst, m_hJustification) : 0.0;
    // Exact comparison is enough, since unchanged input repeats the same arithmetic. Returning
    // here avoids touching an instance whose offsets stay the same.
    if (up == m_insertionZ && sideways == m_insertionS)
        return;
    // Has to precede the two assignments, so that the instance is touched while it still holds the
    // old offsets.
    inst->preTouch();
    m_insertionZ = up;
    m_insertionS = sideways;
}
