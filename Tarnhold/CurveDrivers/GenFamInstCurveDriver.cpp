// Supplies what instances placed along a curve have in common: the direction and length of the
// curve, the parents of the transform, references for dimensions, and the steps that keep the
// curve on its sketch plane. When the plane changes, the whole instance first follows the motion
// of the plane, and then the ends of its line are projected onto it. A flag on the driver turns
// off the first part only. Methods that rely on the element owning this driver compare its curve
// driver with `this` before they go on.
#define A_SOURCE "Elem\\GenFamInstCurveDriver"
#include "CurveDrivers/GenFamInstCurveDriver.h"

#include "CurveDrivers/FramingSteps.h"
#include "Family/Family.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/PendingState.h"

A_CLASS_DEF(GenFamInstCurveDriver, CurveDriver, A_ABSTRACT)
A_FIELDS(GenFamInstCurveDriver, 1)

GenFamInstCurveDriver::~GenFamInstCurveDriver() = default;

// The result points to the line's own direction, not to a copy, so it must not be kept while the
// curve is changed or replaced.
const XYZ* GenFamInstCurveDriver::getDirVec() const {
    if (const auto* line = asKindOf<const GLine>(getCurve()))
        return &line->getDirection();
    A_WARN("GenFamInstCurveDriver not a line");
    return nullptr;
}

double GenFamInstCurveDriver::getLength() const {
    if (const GCurve* curve = getCurve())
        return curve->exactLengthSlowlyComputed();
    A_WARN("No curve in GenFamInstCurveDriver");
    return 0.0;
}

// Without `parents` the caller wants the transform itself, which is refused here. Otherwise six
// atoms are listed: the curve, two kinds of atom for each of its two ends, and the sketch plane.
Err GenFamInstCurveDriver::computeTrfFromLine(const FamilyInstance* inst, Trf*, Arr<Atom>* parents) const {
    if (!parents)
        return A_WARNED(Err_Failure, "GenFamInstCurveDriver::computeTrfFromLine called for trf");
    const ElementId id = inst->getId();
    parents->append(Atom(AtomType::Curve, id));
    for (const int atomType : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->append(Atom(atomType, id, end));
    parents->append(Atom(AtomType::CurveSketchPlane, id));
    return Err_Success;
}

// ---- The sketch plane --------------------------------------------------------------------------------------------

void GenFamInstCurveDriver::setShouldSkipAdjTrf(bool skip) {
    preTouchElement();
    m_skipsAdjTrf = skip;
}

// The flag is not among the stored fields, so it is handed from one instance to the other here.
// Only a set flag is passed on; a cleared one leaves the target as it is.
static void copySkipping(const FamilyInstance& from, FamilyInstance* to) {
    const GenFamInstCurveDriver* driver = from.getGenFamInstCurveDriver();
    if (driver && driver->shouldSkipAdjTrf())
        to->getGenFamInstCurveDriverForWrite()->setShouldSkipAdjTrf(true);
}
static const RegisterPendingState kSkipping(copySkipping);

void GenFamInstCurveDriver::followSketchPlane(FamilyInstance* inst, const SketchPlane& plane) const {
    Trf motion;
    // The order matters: `motion` can be tested for identity only after getAdjustingTrf_ has
    // succeeded in filling it.
    if (m_skipsAdjTrf || plane.getAdjustingTrf_(&motion) || motion.isIdentity())
        return;
    // Lasts until the end of the scope and so covers the whole transform.
    const TempSuspendCheckOnChangeSetter unchecked(inst->getDocument());
    inst->getMoveHelper()->transform(motion, nullptr);
}

Err GenFamInstCurveDriver::regenForSketchPlane(Element* element) {
    if (!element || element->getCurveDriver() != this)
        return A_WARNED(Err_Failure, "Bad GenFamInstCurveDriver");
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst)
        return A_WARNED(Err_Failure, "Bad call to regenForSketchPlane");
    const auto* plane = inst->getDocument()->getElementAs<SketchPlane>(inst->getAssocSketchPlaneId());
    if (!plane)
        return A_WARNED(Err_Failure, "No sketch plane");
    followSketchPlane(inst, *plane);
    // Fetched only now, because following the plane may have changed the curve.
    const auto* line = asKindOf<const GLine>(getCurve());
    if (!line)
        return A_WARNED(Err_Failure, "Bad GenFamInstCurveDriver");
    XYZ origin, normal;
    if (const Err err = inst->getSketchPlaneParams(&origin, &normal))
        return err;
    // Takes away the part of the point's distance that runs along the normal. With the origin (0,
    // 0, 3) and the normal (0, 0, 1), the point (1, 2, 5) becomes (1, 2, 3).
    const auto project = [&](const XYZ& point) { return point - vecDot(point - origin, normal) * normal; };
    const XYZ start = project(line->getEnd(0));
    XYZ end = project(line->getEnd(1));
    // A line that already lies in the plane is not written again, so the instance is not changed
    // without need.
    if (vecAlmostEqual(start, line->getEnd(0)) && vecAlmostEqual(end, line->getEnd(1)))
        return Err_Success;
    // A line at right angles to the plane is projected to a single point.
    if (vecAlmostEqual(start, end))
        end.z += 1e-8;  // the line must keep some length
    CDUtil::setLineEnds(inst, start, end);
    return Err_Success;
}

// If the element is not an instance with this driver, `normal` is still set, to straight up,
// although an error is returned.
Err GenFamInstCurveDriver::getNormal(const Element* element, XYZ* normal) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (inst && inst->getCurveDriver() == this)
        return FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, normal, false);
    A_WARN("Bad GenFamInstCurveDriver");
    *normal = XYZ(0, 0, 1);
    return Err_Failure;
}

// ---- References --------------------------------------------------------------------------------------------------

SegInPlaneRef* GenFamInstCurveDriver::createRef(const Element* element, int index) const {
    // Indices 0 and 1 mean the ends of the curve; any other index asks for a reference to the
    // whole element.
    if (index == 0 || index == 1) {
        const auto* inst = asKindOf<const FamilyInstance>(element);
        if (!inst || !GeomPosUtil::isGeomJustificationEnabledForElement(inst))
            return CurveDriver::createRef(element, index);
        const FamInstUserData* data = inst->getFamInstUserData();
        if (!data)
            return nullptr;
        GeomRef ends[2];
        data->getGeomRefsForTempDim(inst, ends);
        // An end without a valid geometry reference falls back to the reference of the base class.
        return ends[index].getElementId().isValid() ? new GeomSegInPlaneRef(ends[index], false)
                                                    : CurveDriver::createRef(element, index);
    }
    // The owner frees a reference of the wrong kind. It is released to the caller only after its
    // type has been checked.
    Owner<Ref> ref;
    if (!element->convertPickToRef(element->createWholeElementPick(), &ref) || !asKindOf<SegInPlaneRef>(ref.get()))
        return nullptr;
    return static_cast<SegInPlaneRef*>(ref.release());
}

// Detail components may have any angle.
bool GenFamInstCurveDriver::suppressInaccurateCurveCheck(const Element* element) const {
    // With this debug mode on, the check is not suppressed for detail components either.
    if (DebugModes::NoOffAxisWarningForDetailCurvesAndInstances)
        return false;
    const auto* inst = asKindOf<const FamilyInstance>(element);
    const FamilyBase* family = inst ? inst->getFamInstFamilyBase() : nullptr;
    return family && !family->isModel();
}

// ---- Regeneration ------------------------------------------------------------------------------------------------

void GenFamInstCurveDriver::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::CurveSketchPlane, element->getId()));
    CurveDriver::getAllAtoms(element, atoms);
}

void GenFamInstCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    if (element->getCurveDriver() != this) {
        A_WARN("Bad GenFamInstCurveDriver");
        return;
    }
    // Added before the steps of the base class, so the step for the sketch plane comes first in
    // the list.
    steps->append(new StructSketchPlaneStep(element->getId()));
    CurveDriver::getDetermRegenSteps(element, steps);
}
