// Keeps a structural member's cross-section angle and two optional derived curves, and turns its
// line into its frame. computeTrfFromLine() either names the atoms that the frame depends on or
// computes the frame, in which case computeTrfFromLineForSketchPlane() combines a plane normal
// with the line's direction and applies m_rotation last. setRotation() marks the same angle
// parameter that the frame names as a parent, so a new angle reaches the frame through
// regeneration. The setters touch the element before they change anything. The regeneration and
// deletion methods add this class's share and then pass the call on to GenFamInstCurveDriver.
#define A_SOURCE "Elem\\StructCurveDriverBase"
#include "CurveDrivers/StructCurveDriverBase.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GNurbSpline.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/InsertionCurveSteps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(StructCurveDriverBase, GenFamInstCurveDriver, A_ABSTRACT)
A_FIELDS(StructCurveDriverBase, 4, A_F(m_rotation), A_F(m_oInsertionCurve), A_F(m_oLocationCurve))

StructCurveDriverBase::StructCurveDriverBase() = default;
StructCurveDriverBase::~StructCurveDriverBase() = default;

// ---- The derived curves ------------------------------------------------------------------------------------------

const GCurve* StructCurveDriverBase::getInsertionCurve() const {
    const auto* inst = asKindOf<const FamilyInstance>(getElement_());
    // A stored curve counts only while justification is enabled for the instance. Otherwise, or if
    // none is stored, the geometry curve stands in, so a result from here doesn't prove that an
    // insertion curve exists.
    return m_oInsertionCurve && inst && GeomPosUtil::isGeomJustificationEnabledForStructType(inst)
               ? m_oInsertionCurve.get()
               : getGeomCurve();
}

const GCurve* StructCurveDriverBase::getLocationCurve() const {
    const auto* inst = asKindOf<const FamilyInstance>(getElement_());
    return m_oLocationCurve && inst && GeomPosUtil::isLocationCurveOffsettingEnabledForElement(inst)
               ? m_oLocationCurve.get()
               : getGeomCurve();
}

// Takes ownership of the curve. Null drops the stored one, after which getInsertionCurve() falls
// back to the geometry curve.
void StructCurveDriverBase::setInsertionCurve(Owner<GCurve> curve) {
    preTouchElement();
    m_oInsertionCurve = std::move(curve);
}

void StructCurveDriverBase::setLocationCurve(Owner<GCurve> curve) {
    preTouchElement();
    m_oLocationCurve = std::move(curve);
}

// ---- The frame ---------------------------------------------------------------------------------------------------

Err StructCurveDriverBase::computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const {
    // With `parents`, only the dependencies are collected and `trf` is left unwritten, even if it
    // was passed too.
    if (parents) {
        GenFamInstCurveDriver::computeTrfFromLine(inst, nullptr, parents);
        const ElementId id = inst->getId();
        parents->append(Atom(AtomType::Param, id, ElementId(STRUCTURAL_BEND_DIR_ANGLE).getInt()));
        parents->append(Atom(AtomType::Elevation, id));
        // getDetermRegenSteps() uses the same test to add the step that computes the insertion
        // curve. Keep the two alike, or the frame could wait for an atom without a step, or miss a
        // change of the curve.
        if (GeomPosUtil::isGeomJustificationEnabledForElement(inst))
            parents->append(Atom(AtomType::InsertionCurve, id));
        return Err_Success;
    }
    if (!trf)
        return A_WARNED(Err_Success, "No trf and no parents?");
    // A dummy instance counts as a success, but `trf` keeps the caller's value. Any error from the
    // computation is reported as Err_Failure.
    return inst->isDummy() || !computeTrfFromLineForSketchPlane(inst, trf, nullptr) ? Err_Success : Err_Failure;
}

Err StructCurveDriverBase::getDirCurveBegDir(const FamilyInstance*, XYZOut direction) const {
    const GCurve* curve = getCurve();
    if (!curve)
        return Err_Failure;
    direction = curve->getTangent(0.0);
    return Err_Success;
}

Err StructCurveDriverBase::computeTrfFromLineForSketchPlane(const FamilyInstance* inst, Trf* trf,
                                                            const XYZ* normal) const {
    if (!inst || !trf)
        return Err_InvalidInput;
    // The normal is looked up through the instance and the direction through this driver, so the
    // two must belong together.
    if (inst->getStructCurveDriverBase() != this)
        return A_WARNED(Err_Failure, "Bad FamInstCurveDriver");
    XYZ across, along;
    // Without a given normal, both vectors come from the same source: the insertion curve if there
    // is one, otherwise the sketch or computed plane and the driver's curve.
    const bool hasInsertionCurve = GeomPosUtil::hasInsertionCurve(inst);
    if (normal)
        across = *normal;
    else if (hasInsertionCurve ? GeomPosUtil::getInsertionCurveZDir(inst, across, false)
                               : FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &across, true))
        return Err_Failure;
    if (const Err err = hasInsertionCurve ? GeomPosUtil::getInsertionCurveTangentAtEnd(this, 0, along, true)
                                          : getDirCurveBegDir(inst, &along))
        return err;
    if (!vecsAreOrthogonalExact(across, along)) {
        // A spline's tangent may miss the exact test by a little. It is corrected quietly only if
        // it passes the looser one; a larger error takes the warning branch.
        const bool isSpline = asKindOf<const GNurbSpline>(getCurve()) && vecsAreOrthogonal(across, along);
        if (normal || inst->isCurveDrivenColumn() || isSpline) {  // its ends may be at different heights
            // Removes the part of the normal that runs along the line and keeps the line's
            // direction. With along (0, 0, 1) and across (0.6, 0, 0.8), the inner product is (0,
            // -0.6, 0) and the outer one (0.6, 0, 0), which becomes (1, 0, 0) at unit length.
            across = vecCross(along, vecCross(across, along));
            vecUnit(&across);
        } else {
            A_WARN_SEVERITY(5, "Bad direction in family instance");
            // Here the normal is kept and the direction is replaced by the axis of the current
            // frame: z for column types, x for others.
            const FamilySymbol* type = inst->getComputedSymbol();
            along = type && type->isColumn() ? inst->getTrf().getZ() : inst->getTrf().getX();
        }
    }
    const XYZ side = vecCross(across, along);
    // Two perpendicular unit vectors have a cross product of length 1, so any other length means
    // that the vectors above are unusable. The caller then gets the instance's current frame along
    // with the error.
    if (!almostEqual(vecLength(side), 1.0)) {
        A_WARN("Can't compute family instance trf");
        *trf = inst->getTrf();
        return Err_Failure;
    }
    Trf frame;
    if (setCurveDriverTrfVecs(inst, &along, &side, &across, frame))
        return Err_Failure;
    // Only the third axis is rebuilt, from the other two, so x and y must already be right.
    if (!frame.isConformal()) {
        A_WARN("Fixing non-conformal transform in computeTrfFromLine()");
        frame.setVec(2, vecCross(frame.getX(), frame.getY()).unit());
    }
    const auto* framing = asKindOf<const FamInstCurveDriver>(this);
    if (framing && framing->isCurvedBeam(inst)) {  // it can't rotate about its line
        *trf = frame;
        return Err_Success;
    }
    // The turn is about the member's own axis, x for framing and z for the rest, and the axis is
    // negated: an m_rotation of 0.5 on a column turns it by -0.5 about its z. Multiplying on the
    // right applies the turn in the member's coordinates, before the frame places it.
    Trf turn;
    turn.setToRotation(framing ? XYZ(-1, 0, 0) : XYZ(0, 0, -1), m_rotation);
    *trf = frame * turn;
    return Err_Success;
}

// ---- The rotation of the cross-section -----------------------------------------------------------------------------

Err StructCurveDriverBase::getUserRotationOffset(const FamilyInstance*, double* offset) const {
    if (!offset)
        return Err_InvalidInput;
    *offset = 0.0;
    return Err_Success;
}

double StructCurveDriverBase::getUserRotationValue(const FamilyInstance* inst) const {
    // m_rotation is the user's value plus the offset. If the offset can't be obtained, this only
    // warns and still returns a value, whereas setUserRotationValue() gives up without a change.
    double offset = 0.0;
    if (getUserRotationOffset(inst, &offset))
        A_WARN("Failed to obtain rotation offset");
    return m_rotation - offset;
}

Err StructCurveDriverBase::setUserRotationValue(FamilyInstance* inst, double value, bool turnVertical) {
    if (!inst)
        return Err_InvalidInput;
    const EarlierCalls::Whole call(inst->getDocument());
    double offset = 0.0;
    if (getUserRotationOffset(inst, &offset))
        return A_WARNED(Err_Failure, "Failed to obtain rotation offset");
    return setRotation(inst, value + offset, turnVertical);
}

// False unless the member is vertical: otherwise its plane determines its orientation.
bool StructCurveDriverBase::turnAboutUprightLine(FamilyInstance* inst, double angle, Err* err) const {
    // `err` is written only when the result is true, so callers must set it beforehand.
    const StructuralType::Enum type = inst->getStructType();
    const auto* line = asKindOf<const GLine>(getCurve());
    if ((type != StructuralType::Beam && type != StructuralType::Brace) || !line ||
        !vecsAreParallelExact(line->getDirection(), {0, 0, 1}))
        return false;
    // The axis follows the line from end 0, so the same angle turns a member drawn downwards the
    // opposite way to one drawn upwards.
    const GLine axis = GLine::unbounded(line->getEnd(0), line->getDirection());
    *err = inst->getMoveHelper()->rotate(&axis, angle, nullptr);
    return true;
}

Err StructCurveDriverBase::setRotation(FamilyInstance* inst, double angle, bool turnVertical) {
    // NaN would never equal the stored angle and would spread into the frame, so it is refused
    // along with infinity.
    if (!inst || !std::isfinite(angle))
        return Err_InvalidInput;
    // An unchanged angle returns before anything is touched, which avoids a needless regeneration.
    if (angle == m_rotation)
        return Err_Success;
    const EarlierCalls::Whole call(inst->getDocument());
    inst->preTouch();
    inst->markAtomTouched(AtomType::Param, STRUCTURAL_BEND_DIR_ANGLE);
    touchWholeCurveAtoms(inst);
    Err err = Err_Success;
    // The turn is the old angle minus the new one, since m_rotation acts about the negated axis:
    // going from 0.2 to 0.5 turns the member by -0.3. If it fails, m_rotation keeps its old value,
    // although the atoms are already marked. For members that aren't upright, `err` stays a
    // success and only the angle changes.
    if (turnVertical && turnAboutUprightLine(inst, m_rotation - angle, &err) && err)
        return err;
    m_rotation = angle;
    return Err_Success;
}

Err StructCurveDriverBase::rotTrfAfterFlipIfRequired(FamilyInstance* inst) {
    if (!inst)
        return Err_InvalidInput;
    Err err = Err_Success;
    // m_rotation itself isn't assigned here; an upright member with 0.3 is turned by -0.6. Angles
    // within the tolerance, and members that aren't upright, are left alone and give a success.
    if (std::abs(m_rotation) > kVecTolerance)
        turnAboutUprightLine(inst, -2.0 * m_rotation, &err);
    return err;
}

// ---- Regeneration and deletion -------------------------------------------------------------------------------------

namespace {

// The parameters for the position of the end along the other member.
void addAttachmentParamAtoms(const FamilyInstance& inst, int end, Arr<Atom>* atoms) {
    Arr<ElementId> params;
    FamInstStructuralAttachment::getAttachmentParamsMappedToAtomStructuralAttachment(&inst, end, params);
    for (const ElementId param : params)
        atoms->append(Atom(AtomType::Param, inst.getId(), param.getInt()));
}

}  // namespace

void StructCurveDriverBase::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::Param, element->getId(), ElementId(STRUCTURAL_BEND_DIR_ANGLE).getInt()));
    if (const auto* inst = asKindOf<const FamilyInstance>(element))
        for (int end = 0; end < 2; ++end)
            addAttachmentParamAtoms(*inst, end, atoms);
    // The attachment data is used without a null check, here and in the deletion methods, so a
    // concrete driver must supply it.
    attachmentDataPtr()->getAllAtoms(element, atoms);
    GenFamInstCurveDriver::getAllAtoms(element, atoms);
}

Owner<RegenStep> StructCurveDriverBase::makeAttachmentStep(const FamilyInstance& inst, int end) {
    // The step computes nothing. It links the parameters to the end's attachment atom, so that
    // whatever depends on that atom follows a change of the parameters.
    Owner<DoNothingStep> step(new DoNothingStep(AtomType::StructEndAttachment, inst.getId(), end));
    Arr<Atom> parents;
    addAttachmentParamAtoms(inst, end, &parents);
    step->setParents(parents);
    return step;
}

void StructCurveDriverBase::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (inst)
        for (int end = 0; end < 2; ++end)
            steps->append(makeAttachmentStep(*inst, end).release());
    if (inst && GeomPosUtil::isLocationCurveOffsettingEnabledForElement(inst))
        steps->append(new ComputeLocationCurveRegenStep(inst->getId()));
    if (inst && GeomPosUtil::isGeomJustificationEnabledForElement(inst))
        steps->append(new ComputeInsertionCurveRegenStep(inst->getId()));
    GenFamInstCurveDriver::getDetermRegenSteps(element, steps);
}

// A stored curve may refer to an element that defines how it is drawn.
void StructCurveDriverBase::addDeletionParents(const Element* element, DeletionParentsArgs* args,
                                               kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                               kvo::Set<ElementId>* referenced) const {
    // The style is listed as referenced, not as a parent, because the member can do without it:
    // updateForDeletion() resets the id and keeps the curve.
    for (const Owner<GCurve>* curve : {&m_oInsertionCurve, &m_oLocationCurve})
        if (referenced && *curve && (*curve)->getGStyleId().isValid())
            referenced->insert((*curve)->getGStyleId());
    attachmentDataPtr()->addDeletionParents(element, args, parents, dependencies, referenced);
    GenFamInstCurveDriver::addDeletionParents(element, args, parents, dependencies, referenced);
}

bool StructCurveDriverBase::updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                                              const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    for (Owner<GCurve>* curve : {&m_oInsertionCurve, &m_oLocationCurve})
        if (*curve && (*curve)->getGStyleId().isValid() && isDeleted((*curve)->getGStyleId())) {
            // Must come before the curve is modified, and happens only if a style is really being
            // deleted.
            element->preTouch();
            (*curve)->setGStyleId(ElementId());
        }
    attachmentDataPtrFW()->updateForDeletion(element, args, isDeleted, doc);
    return GenFamInstCurveDriver::updateForDeletion(element, args, isDeleted, doc);
}

void StructCurveDriverBase::dumpCurveDriver(ADumpContext& out) const {
    GenFamInstCurveDriver::dumpCurveDriver(out);
    XYZ start, end;
    // This may print the geometry curve, since getInsertionCurve() falls back to it.
    if (const GCurve* curve = getInsertionCurve()) {
        curve->getEnds(&start, &end);
        out.printf("\ngetInsertionCurve():\nfrom (%g, %g, %g) to (%g, %g, %g)\n", start.x, start.y, start.z, end.x,
                   end.y, end.z);
    }
}
