// The insertion curve of a member, and the part that its solid covers after set-backs, gaps and extensions.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "Types/FamilySymbol.h"

// Supplies the insertion curve of a member in the forms that callers need: the stored curve
// itself, a copy, its length, its directions, or the part that the solid covers. Most functions
// start from getInsertionCurve, which hands out a pointer to a constant curve; anything that has
// to change it works on a copy. For the solid, getTrim works out how much each end loses and
// trimCurve applies both amounts to a copy. The test for members that are cut away uses the same
// trimming, so it agrees with the curve that computeExtendedInsertionCurve builds.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

using namespace GeomPosTools;

namespace {

// With `normalized`, 0 and 1 are the ends of the curve; otherwise `param` is a raw parameter. Only
// one of the two tangent outputs is requested, the unit one or the one that keeps its length, and
// the point isn't requested at all.
void evaluateTangent(const GCurve& curve, double param, bool normalized, bool unit, XYZ& tangent) {
    curve.evaluate(param, normalized, nullptr, unit ? nullptr : &tangent, unit ? &tangent : nullptr);
}

// How far the solid is cut back at an end; negative if it is extended. The gap applies at a neighbour, the extension at
// a free end.
double getTrim(const FamInstCurveDriver& driver, const GeomPositioningCell* cell, int end) {
    const double setBack = driver.getSetBack(end);
    if (!cell)
        return setBack;
    // With a set-back of 0.5, a cutback of 0.1 at a neighbour gives 0.6, while an extension of 0.2
    // at a free end gives 0.3. Without a set-back, that extension gives -0.2, so the solid reaches
    // beyond the curve.
    return driver.getAddCutback(end) ? setBack + cell->getCutback(end) : setBack - cell->getExtension(end);
}

// Null if there is nothing left to build.
Owner<GCurve> trimCurve(const FamilyInstance& member, const FamInstCurveDriver& driver, const GCurve& insertion) {
    const auto* cell = member.getCells().getUniqueCell<GeomPositioningCell>();
    Owner<GCurve> trimmed = insertion.copy();
    // extendCurve lengthens for positive values but a trim is positive when it shortens, hence the
    // minus signs: trims of 0.6 and -0.2 are passed as -0.6 and 0.2. Success is the zero value of
    // Err, so the negation means that the call succeeded. The member's own curve stays as it is,
    // since only the copy is changed.
    const bool isLeft =
        !extendCurve(trimmed.get(), -getTrim(driver, cell, 0), -getTrim(driver, cell, 1)) && trimmed->isValid();
    return isLeft ? std::move(trimmed) : nullptr;
}

}  // namespace

bool GeomPosTools::isCutAway(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    const GCurve* insertion = driver ? driver->getInsertionCurve() : nullptr;
    // A member without a driver or an insertion curve isn't reported as cut away, because there is
    // nothing to trim.
    return insertion && !trimCurve(member, *driver, *insertion);
}

// ---- The stored curve ----------------------------------------------------------------------------------------------

bool GeomPosUtil::hasInsertionCurve(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::hasInsertionCurve(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    if (!isGeomJustificationEnabledForStructType(element))
        return false;
    const FamInstCurveDriver* driver = asKindOf<const FamilyInstance>(element)->getFamInstCurveDriver();
    // This has to ask for the stored curve. getInsertionCurve falls back to the driving curve, so
    // it would hide that none has been stored yet.
    return driver && driver->getStoredInsertionCurve();
}

const GCurve* GeomPosUtil::getInsertionCurve(const CurveDriver* driver) {
    A_ENTRY("const class GCurve * __cdecl GeomPosUtil::getInsertionCurve(const class CurveDriver *)");
    ep.notNull(__LINE__, driver, "curveDriver");
    const auto* structural = asKindOf<const StructCurveDriverBase>(driver);
    // Only structural drivers keep an insertion curve of their own. For any other driver, the
    // driving curve takes its place.
    return structural ? structural->getInsertionCurve() : driver->getGeomCurve();
}

Err GeomPosUtil::getOrCalcInsertionCurve(const CurveDriver* driver, Owner<GCurve>* curve) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getOrCalcInsertionCurve(const class CurveDriver *,class Owner<class GCurve> *)");
    ep.notNull(__LINE__, driver, "curveDriver");
    ep.notNull(__LINE__, curve, "oCurve");
    const auto* structural = asKindOf<const StructCurveDriverBase>(driver);
    // A structural driver without a stored curve gets one computed from the justification instead
    // of the driving curve as a fallback. The result goes to the caller only; the driver is
    // constant and keeps no copy of it.
    if (structural && !structural->getStoredInsertionCurve()) {
        const auto* instance = asKindOf<const FamilyInstance>(driver->getElement_());
        return instance ? computeJustifiedCurve(instance, *curve, false) : warn(__LINE__, "Not a FamilyInstance ?");
    }
    // Only structural drivers with a stored curve and drivers of other kinds get this far.
    const GCurve* stored = getInsertionCurve(driver);
    if (!stored)
        return Err_Failure;
    *curve = stored->copy();
    return Err_Success;
}

Err GeomPosUtil::getInsertionCurveCopy(const GenFamInstCurveDriver* driver, Owner<GCurve>& curve) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getInsertionCurveCopy(const class GenFamInstCurveDriver *,"
        "class Owner<class GCurve> &)");
    ep.notNull(__LINE__, driver, "pCD");
    // Nothing is computed here, unlike in getOrCalcInsertionCurve. If no insertion curve is
    // stored, the copy is one of the driving curve.
    const GCurve* insertion = getInsertionCurve(driver);
    if (!insertion)
        return warn(__LINE__, "No insertion curve");
    curve = insertion->copy();
    return curve ? Err_Success : warn(__LINE__, "Cannot copy insertion curve");
}

double GeomPosUtil::getInsertionCurveLength(const GenFamInstCurveDriver* driver) {
    A_ENTRY("double __cdecl GeomPosUtil::getInsertionCurveLength(const class GenFamInstCurveDriver *)");
    ep.notNull(__LINE__, driver, "pCD");
    const GCurve* insertion = getInsertionCurve(driver);
    // A length of 0.0 stands for a missing curve, and the warning is the only sign of the failure.
    if (!insertion)
        return A_WARNED(0.0, "No insertion curve");
    return insertion->exactLengthSlowlyComputed();
}

Err GeomPosUtil::getInsertionCurveShifted(const FamilyInstance* instance, Owner<GCurve>& curve,
                                          VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getInsertionCurveShifted(const class FamilyInstance *,"
        "class Owner<class GCurve> &,enum VCurveShiftDir,enum HCurveShiftDir)");
    ep.notNull(__LINE__, instance, "pFamInst");
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    if (!driver)
        return warn(__LINE__, "No FamInstCurveDriver");
    const GCurve* insertion = getInsertionCurve(driver);
    if (!insertion)
        return warn(__LINE__, "No insertion curve");
    // The insertion curve goes in as a constant, and the shifted one comes back in `curve`.
    return getCurveShifted(instance, insertion, curve, vertical, horizontal);
}

// ---- Directions ----------------------------------------------------------------------------------------------------

Err GeomPosUtil::getInsertionCurveTangentAtEnd(const GenFamInstCurveDriver* driver, int end, XYZ& tangent, bool unit) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getInsertionCurveTangentAtEnd(const class GenFamInstCurveDriver *,int,"
        "class XYZ &,bool)");
    ep.notNull(__LINE__, driver, "pCD");
    const GCurve* insertion = getInsertionCurve(driver);
    if (!insertion)
        return warn(__LINE__, "No insertion curve!");
    // The end number serves as the normalized parameter: 0 is the start and 1 the end. Both
    // tangents follow the course of the curve, so the one at the start points into the member and
    // the one at the end points out of it.
    evaluateTangent(*insertion, end, true, unit, tangent);
    return Err_Success;
}

Err GeomPosUtil::getInsertionCurveTangentAtControl(const GenFamInstCurveDriver* driver, int control, XYZ& tangent,
                                                   bool unit) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getInsertionCurveTangentAtControl(const class GenFamInstCurveDriver *,int,"
        "class XYZ &,bool)");
    ep.notNull(__LINE__, driver, "pCD");
    // Controls 0 and 1 are the ends. Higher numbers are controls between them, whose parameters
    // come from the driver.
    if (control < 2)
        return getInsertionCurveTangentAtEnd(driver, control, tangent, unit);
    const double param = driver->getMidParam(control);
    const GCurve* insertion = getInsertionCurve(driver);
    if (!insertion)
        return warn(__LINE__, "No insertion curve!");
    // The driver's parameter is a raw one, so it must not be evaluated as normalized like the end
    // numbers.
    evaluateTangent(*insertion, param, false, unit, tangent);
    return Err_Success;
}

Err GeomPosUtil::getInsertionCurveZDir(const FamilyInstance* instance, XYZ& direction, bool applyRotation) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::getInsertionCurveZDir(const class FamilyInstance *,class XYZ &,bool)");
    ep.notNull(__LINE__, instance, "pFamInst");
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    if (!driver) {
        // Without a structural driver there is no curve to derive the direction from, so the Y
        // axis of the instance's own frame is used. `applyRotation` has no effect in this case.
        direction = instance->getTrf().getY();
        return vecUnit(&direction);
    }
    const GCurve* insertion = driver->getInsertionCurve();
    if (!insertion)
        return warn(__LINE__, "No Insertion Curve");
    return getCurveZDir(instance, insertion, direction, applyRotation);
}

// ---- The extent of the solid ---------------------------------------------------------------------------------------

Err GeomPosUtil::computeExtendedInsertionCurve(const FamilyInstance* instance, Owner<GCurve>& curve) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeExtendedInsertionCurve(const class FamilyInstance *,"
        "class Owner<class GCurve> &)");
    ep.notNull(__LINE__, instance, "famInst");
    // There are three cases: members with a curve driver are trimmed, slanted columns use their
    // axis as it is, and upright columns and footings get a line from their bounding box. The
    // order matters, because each case returns before the next is tried.
    if (const FamInstCurveDriver* driver = instance->getFamInstCurveDriver()) {
        const GCurve* insertion = getInsertionCurve(driver);
        if (!insertion)
            return Err_Failure;
        Owner<GCurve> extended = trimCurve(*instance, *driver, *insertion);
        if (!extended)
            return warn(__LINE__, "Cannot extend curve");
        // The caller's curve is replaced only after trimming has succeeded, so it keeps its old
        // value on failure.
        curve = std::move(extended);
        return Err_Success;
    }
    if (instance->isCurveDrivenColumnSlanted()) {
        const GCurve* axis = instance->getStructColumnCurveDriver()->getInsertionCurve();
        if (!axis)
            return Err_Failure;
        // The axis of a slanted column is copied whole, without set-backs, gaps or extensions.
        curve = axis->copy();
        return Err_Success;
    }
    const StructuralType::Enum type = instance->getStructType();
    if (type != StructuralType::Column && type != StructuralType::Footing)
        return Err_NotApplicable;
    const FamilySymbol* symbol = instance->getComputedSymbol();
    XYZ low, high;
    // The box is in the coordinates of the type, and only its z range is used below.
    if (!symbol || !symbol->getBBox(&low, &high))
        return Err_InvalidInput;
    const Trf& frame = instance->getTrf();
    // The axis runs through the origin of the type's coordinates, not through the middle of the
    // box. With a box from z = -1 to z = 9 and an unrotated frame at (5, 5, 2), the line goes from
    // (5, 5, 1) to (5, 5, 11).
    curve = Owner<GCurve>(new GLine(frame.mapPoint({0, 0, low.z}), frame.mapPoint({0, 0, high.z})));
    return Err_Success;
}

Err GeomPosUtil::getExtendedInsertionCurveTangentAtControl(const FamilyInstance* instance, int control, XYZ& tangent) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getExtendedInsertionCurveTangentAtControl(const class FamilyInstance *,int,"
        "class XYZ &)");
    ep.notNull(__LINE__, instance, "pFamInst");
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    if (!driver)
        return Err_Failure;
    const GCurve* insertion = getInsertionCurve(driver);
    A_ASSERT(insertion);
    // The ends of a line move along its own direction, so there is no need to build the extended
    // curve. Lines therefore get a result without any test of what the trims leave.
    if (const auto* line = asKindOf<const GLine>(insertion)) {
        tangent = line->getDirection();
        return Err_Success;
    }
    Owner<GCurve> extended;
    if (const Err err = computeExtendedInsertionCurve(instance, extended))
        return err;
    // An end is evaluated on the extended curve with the normalized parameter 0 or 1, which finds
    // the new end wherever trimming has put it. Other controls use the driver's raw parameter.
    const bool isEnd = control == 0 || control == 1;
    evaluateTangent(*extended, isEnd ? control : driver->getMidParam(control), isEnd, true, tangent);
    return Err_Success;
}

Err DLLAccess_TarnholdImpl::computeExtendedInsertionCurve(const Element* element, Owner<GCurve>& curve) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    if (!instance)
        return warn(__LINE__, "Null family instance.");
    // This is stricter than the function of GeomPosUtil that it calls. Columns and footings, and
    // beams or braces without a cell, are refused here although that function could give them a
    // curve.
    if (!GeomPosUtil::isGeomJustificationEnabledForElement(instance))
        return Err_NotApplicable;
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    const auto* cell = instance->getCells().getUniqueCell<GeomPositioningCell>();
    const GCurve* insertion = driver ? GeomPosUtil::getInsertionCurve(driver) : nullptr;
    // On a length of 10, trims of 6 and 4 leave nothing and are refused, while 6 and 3 leave 1. An
    // extension counts as negative, so 12 and -3 add up to 9 and pass. If the driver or its curve
    // is missing, this test is skipped and the call below returns the error.
    if (insertion && getTrim(*driver, cell, 0) + getTrim(*driver, cell, 1) >= insertion->exactLengthSlowlyComputed())
        return Err_NotApplicable;  // its neighbours leave it no length
    return GeomPosUtil::computeExtendedInsertionCurve(instance, curve);
}
