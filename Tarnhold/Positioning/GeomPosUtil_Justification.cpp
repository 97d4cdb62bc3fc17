// The justification defines which line of the section is on the location curve. This determines the offset of the
// family's origin, and therefore of the insertion curve.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/PlaneTools.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"

#include <cmath>

// Turns the justification of a member's section into distances to the right and up, and moves a
// copy of its location curve by them. The type's bounding box gives the unturned distances, stored
// extra offsets are added, and the section's rotation comes last. `computeJustifiedCurve` makes
// the copy and `justifyCurve` moves it; the `getCurveShifted` overloads carry a curve on to a face
// or an edge of the section, and `getCurveZDir` finds the upward direction along it. The last
// functions convert between the old beam justifications and the new ones.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

using namespace GeomPosTools;

namespace {

// The section of the type relative to its origin. Zero if it isn't available.
struct Section {
    // The y axis points to the left of the member and z upwards, so `high.y` is the left face and
    // `low.y` the right one.
    XYZ low, high, origin;

    explicit Section(const FamilyInstance* instance) {
        Outline box;
        if (!FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(instance, &box, &origin)) {
            low = box.getMin();
            high = box.getMax();
        }
    }

    // The distance to the right, and up, from the justified line of the section to its origin or to zero.
    double rightOf(YJustification::Enum justification, bool fromZero) const {
        // Measured to the origin, `low.y` = -3, `high.y` = 5 and `origin.y` = 1 give 5 - 1 = 4 for
        // `Left`, (-3 + 5) / 2 - 1 = 0 for `Center` and -3 - 1 = -4 for `Right`: seen from the
        // left face, the origin is 4 to the right.
        const double zero = fromZero ? 0.0 : origin.y;
        switch (justification) {
            case YJustification::Left:
                return high.y - zero;
            case YJustification::Center:
                return (low.y + high.y) / 2 - zero;
            case YJustification::Origin:
                return fromZero ? -origin.y : 0.0;
            case YJustification::Right:
                return low.y - zero;
        }
        return 0.0;
    }
    double above(ZJustification::Enum justification, bool fromZero) const {
        // The signs are the reverse of those in `rightOf`, because z grows upwards while y grows
        // to the left. With `low.z` = -10, `high.z` = 0 and `origin.z` = 0, `Top` gives 0,
        // `Center` 0 - (-5) = 5 and `Bottom` 0 - (-10) = 10, so a curve justified to the bottom is
        // raised by 10.
        const double zero = fromZero ? 0.0 : origin.z;
        switch (justification) {
            case ZJustification::Top:
                return zero - high.z;
            case ZJustification::Center:
                return zero - (low.z + high.z) / 2;
            case ZJustification::Origin:
                return fromZero ? origin.z : 0.0;
            case ZJustification::Bottom:
                return zero - low.z;
        }
        return 0.0;
    }
};

// Turns a (right, up) pair about the curve, in place. A quarter turn takes (2, 0) to (0, 2): what
// was 2 to the right is now 2 up.
void turnSection(double angle, double& y, double& z) {
    if (isNull(angle))
        return;
    const double oldY = y;
    y = oldY * std::cos(angle) - z * std::sin(angle);
    z = oldY * std::sin(angle) + z * std::cos(angle);
}

Err getPlaneNormal(const FamilyInstance* instance, XYZ* normal) {
    return FamInstUtil::getSketchOrComputedPlaneParams(instance, nullptr, normal, true);
}

Err copyTo(const GCurve* curve, Owner<GCurve>& copy) {
    copy = curve->copy();
    return copy ? Err_Success : warn(__LINE__, "Cannot copy insertion curve");
}

// `up` has to be a unit vector, as it is multiplied by the distance. Raising changes the curve
// itself, but the sideways offset yields a new one; if that fails the owner is left empty, so
// callers must not use the curve after an error.
Err shiftCurve(Owner<GCurve>& curve, const XYZ& up, double toRight, double upwards) {
    if (!isNull(upwards))
        curve->move(upwards * up);
    if (isNull(toRight))
        return Err_Success;
    curve = curve->offset(toRight, up);
    return curve ? Err_Success : Err_Failure;
}

// Applies the section's rotation itself, so the distances have to come in unturned. The member
// must have a `FamInstCurveDriver`, which is used here without a test; both `getCurveShifted`
// overloads make sure of it first.
Err shiftInSection(const FamilyInstance* instance, Owner<GCurve>& curve, double toRight, double upwards) {
    // Two zeros stay zero under rotation, so a member whose plane can't be found still succeeds if
    // there is nothing to shift.
    if (isNull(toRight) && isNull(upwards))
        return Err_Success;
    turnSection(instance->getFamInstCurveDriver()->getRotation(), toRight, upwards);
    XYZ up;
    if (const Err err = getPlaneNormal(instance, &up))
        return err;
    return shiftCurve(curve, up, toRight, upwards);
}

// Moves each end by its own offsets.
void shiftEnds(GCurve* curve, const XYZ& normal, const double (&toRight)[2], const double (&upwards)[2]) {
    // `raiseEnds` supplies the end points and the upward direction that `moveEndsAside` works on,
    // and `moveCurveByEnds` fits the curve to the result, so the order is fixed. A failure ends
    // the chain with a warning only.
    XYZ ends[2], up;
    if (raiseEnds(curve, normal, upwards, ends, &up))
        A_WARN("Cannot transform curve");
    else if (moveEndsAside(*curve, up, toRight, ends))
        A_WARN("Cannot calculate y-dir for curve");
    else if (GeomPosUtil::moveCurveByEnds(curve, ends))
        A_WARN("Cannot transform curve");
}

}  // namespace

// ---- Offsets between the insertion curve and the location curve ----------------------------------------------------

Err GeomPosUtil::computeGeomJustificationOffsetsImpl(const FamilyInstance* instance, bool independentEnds,
                                                     const YJustification::Enum yJust[], const double yAddOffset[],
                                                     const ZJustification::Enum zJust[], const double zAddOffset[],
                                                     double yOffset[], double zOffset[], bool applyRotation,
                                                     bool fromFamilyZero) {
    // With `independentEnds` false, index 0 of the input arrays serves both ends and index 1 is
    // never read, so a caller may pass pointers to single values. The output arrays need room for
    // two in either case.
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeGeomJustificationOffsetsImpl(const class FamilyInstance *,bool,"
        "const enum YJustification::Enum [],const double [],const enum ZJustification::Enum [],const double [],"
        "double [],double [],bool,bool)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.notNull(__LINE__, yJust, "yJust");
    ep.notNull(__LINE__, yAddOffset, "yAddOffset");
    ep.notNull(__LINE__, zJust, "zJust");
    ep.notNull(__LINE__, zAddOffset, "zAddOffset");
    ep.notNull(__LINE__, yOffset, "yOffset");
    ep.notNull(__LINE__, zOffset, "zOffset");
    const Section section(instance);
    // Set before the first error return, so that a caller gets zeros, not uninitialized values,
    // when there is no driver.
    for (int end = 0; end < 2; ++end)
        yOffset[end] = zOffset[end] = 0.0;
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    if (!driver)
        return warn(__LINE__, "No StructCurveDriverBase");
    for (int end = 0; end < 2; ++end) {
        const int from = independentEnds ? end : 0;
        // A positive additional y offset goes to the left, along the section's y axis, and so is
        // subtracted from a distance to the right; z already points up and is added. If `rightOf`
        // gives 4 and the additional offset is 1, the result is 3 to the right.
        yOffset[end] = section.rightOf(yJust[from], fromFamilyZero) - yAddOffset[from];
        zOffset[end] = section.above(zJust[from], fromFamilyZero) + zAddOffset[from];
        // Turned after the additional offsets are in, so that these follow the section's own axes
        // too.
        if (applyRotation)
            turnSection(driver->getRotation(), yOffset[end], zOffset[end]);
    }
    return Err_Success;
}

Err GeomPosUtil::computeGeomJustificationOffsets(const FamilyInstance* instance, double yOffset[], double zOffset[],
                                                 bool applyRotation, bool fromFamilyZero) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeGeomJustificationOffsets(const class FamilyInstance *,double [],"
        "double [],bool,bool)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.notNull(__LINE__, yOffset, "yOffset");
    ep.notNull(__LINE__, zOffset, "zOffset");
    const auto* cell = instance->getCells().getUniqueCell<GeomPositioningCell>();
    // Without a cell this succeeds and leaves the output arrays untouched. Callers therefore have
    // to set them to zero first, as `justifyCurve` and `getCurveZDir` do.
    if (!cell)
        return Err_Success;
    const YJustification::Enum yJust[] = {cell->getYJustification(0), cell->getYJustification(1)};
    const ZJustification::Enum zJust[] = {cell->getZJustification(0), cell->getZJustification(1)};
    const double yAdd[] = {cell->getYOffset(0), cell->getYOffset(1)},
                 zAdd[] = {cell->getZOffset(0), cell->getZOffset(1)};
    // Unless the cell asks for independent ends, the values of end 0 decide for the whole member.
    return computeGeomJustificationOffsetsImpl(instance,
                                               cell->getYZJustification() == YZJustificationOption::Independent, yJust,
                                               yAdd, zJust, zAdd, yOffset, zOffset, applyRotation, fromFamilyZero);
}

Err GeomPosUtil::computeGeomJustificationOffsets(const FamilyInstance* instance, YJustification::Enum yJustification,
                                                 ZJustification::Enum zJustification, double zAddOffset,
                                                 double& yOffset, double& zOffset, bool applyRotation,
                                                 bool fromFamilyZero) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeGeomJustificationOffsets(const class FamilyInstance *,"
        "enum YJustification::Enum,enum ZJustification::Enum,double,double &,double &,bool,bool)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.named(__LINE__, yJustification, "yJustification");
    ep.named(__LINE__, zJustification, "zJustification");
    const double none = 0.0;
    double y[2], z[2];
    // Passing false for independent ends allows the pointers to single values and makes both ends
    // equal, so index 0 is the whole answer. It is defined on failure too, as the outputs are
    // zeroed before an error is returned.
    const Err err = computeGeomJustificationOffsetsImpl(instance, false, &yJustification, &none, &zJustification,
                                                        &zAddOffset, y, z, applyRotation, fromFamilyZero);
    yOffset = y[0];
    zOffset = z[0];
    return err;
}

Err GeomPosUtil::computeOriginOffset(const FamilyInstance* instance, double& yOffset, double& zOffset) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::computeOriginOffset(const class FamilyInstance *,double &,double &)");
    ep.notNull(__LINE__, instance, "famInst");
    // The call below writes its outputs even when it fails. These locals keep the caller's values
    // as they were in that case.
    double y = 0.0, z = 0.0;
    if (const Err err = computeGeomJustificationOffsets(instance, YJustification::Origin, ZJustification::Origin, 0.0,
                                                        y, z, true, true))
        return err;
    yOffset = y;
    zOffset = z;
    return Err_Success;
}

bool GeomPosUtil::getStructFramSectionSize(const FamilyInstance* instance, double* width, double* height) {
    A_ENTRY("bool __cdecl GeomPosUtil::getStructFramSectionSize(const class FamilyInstance *,double *,double *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    Outline box;
    // Width is the extent along the section's y axis, height that along z. Either pointer may be
    // null. A false result writes neither, so a caller can preset a fallback, as `getCurveShifted`
    // does with zeros.
    if (!instance->isCurveDrivenFramer() || FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(instance, &box, nullptr))
        return false;
    if (width)
        *width = std::fabs(box.getMax().y - box.getMin().y);
    if (height)
        *height = std::fabs(box.getMax().z - box.getMin().z);
    return true;
}

// ---- The justified curve -------------------------------------------------------------------------------------------

// If a step fails, the curve is left as it is: it is better to draw the member on its line than not at all.
void GeomPosTools::justifyCurve(const FamilyInstance* instance, Owner<GCurve>& curve, bool fromFamilyZero) {
    // `curve` must not be empty. The offsets start at zero because a member without a positioning
    // cell leaves them untouched; it then meets the test for four zeros below and keeps its curve.
    double toRight[2] = {0.0, 0.0}, upwards[2] = {0.0, 0.0};
    if (!curve->isValid() || curve->isTooShort() ||
        GeomPosUtil::computeGeomJustificationOffsets(instance, toRight, upwards, true, fromFamilyZero))
        return;
    XYZ up;
    if ((isNull(toRight[0]) && isNull(toRight[1]) && isNull(upwards[0]) && isNull(upwards[1])) ||
        getPlaneNormal(instance, &up))
        return;
    // Ends with different offsets need the curve refitted between two new end points; equal ones
    // allow a plain move and a parallel offset. Upward offsets {0, 2} take the first way; {2, 2}
    // with {3, 3} to the right take the second.
    if (!almostEqual(toRight[0], toRight[1]) || !almostEqual(upwards[0], upwards[1]))
        return shiftEnds(curve.get(), up, toRight, upwards);
    if (!isNull(upwards[0]))
        curve->move(upwards[0] * up);
    if (isNull(toRight[0]))
        return;
    // The offset goes to a separate owner first: assigning an empty result to `curve` would leave
    // the callers, which go on to use the curve, with nothing.
    if (Owner<GCurve> beside = curve->offset(toRight[0], up))
        curve = std::move(beside);
    else
        A_WARN("Cannot offset curve");
}

Err GeomPosUtil::computeJustifiedCurve(const FamilyInstance* instance, Owner<GCurve>& curve, bool fromFamilyZero) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeJustifiedCurve(const class FamilyInstance *,class Owner<class GCurve> &,"
        "bool)");
    ep.notNull(__LINE__, instance, "famInst");
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    if (!driver)
        return warn(__LINE__, "No StructCurveDriverBase object");
    Owner<GCurve> offset;
    // The error code isn't tested; what counts is whether `offset` holds a curve. It stays empty
    // if there is no driving curve to copy. If a stored end offset can't be read, it holds the
    // driving curve without offsets.
    if (isLocationCurveOffsettingEnabledForElement(instance))
        computeLocationCurve(instance, offset);
    const GCurve* source = offset ? offset.get() : driver->getLocationCurve();
    if (!source)
        return warn(__LINE__, "Cannot get location curve.");
    curve = source->copy();
    if (!curve)
        return warn(__LINE__, "Cannot copy GCurve");
    // Reports nothing back, so a curve that couldn't be justified still counts as a success here.
    justifyCurve(instance, curve, fromFamilyZero);
    return Err_Success;
}

Err GeomPosUtil::computeJustifiedCurveShifted(const FamilyInstance* instance, Owner<GCurve>& curve,
                                              VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeJustifiedCurveShifted(const class FamilyInstance *,"
        "class Owner<class GCurve> &,enum VCurveShiftDir,enum HCurveShiftDir)");
    ep.notNull(__LINE__, instance, "famInst");
    if (const Err err = computeJustifiedCurve(instance, curve, false))
        return err;
    // This saves more than a copy: `getCurveShifted` fails without a `FamInstCurveDriver` even if
    // there is nothing to shift, while the justified curve only takes a `StructCurveDriverBase`.
    if (vertical == VCurveShiftDir::None && horizontal == HCurveShiftDir::None)
        return Err_Success;
    Owner<GCurve> shifted;
    if (getCurveShifted(instance, curve.get(), shifted, vertical, horizontal))
        return Err_Failure;
    curve = std::move(shifted);
    return Err_Success;
}

Err GeomPosUtil::getJustifiedBoundingCurves(const FamilyInstance* instance, OwnerArr<GCurve>* curves) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getJustifiedBoundingCurves(const class FamilyInstance *,"
        "class OwnerArr<class GCurve> *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, curves, "poCurves");
    curves->clear();
    Owner<GCurve> justified;
    if (const Err err = computeJustifiedCurve(instance, justified, false))
        return err;
    // The loops fix the order of the result: top `Side2`, top `Side1`, bottom `Side2`, bottom
    // `Side1`. After an error the array holds the edges finished so far.
    for (const VCurveShiftDir::Enum vertical : {VCurveShiftDir::Top, VCurveShiftDir::Bottom})
        for (const HCurveShiftDir::Enum horizontal : {HCurveShiftDir::Side2, HCurveShiftDir::Side1}) {
            Owner<GCurve> edge;
            if (getCurveShifted(instance, justified.get(), edge, vertical, horizontal))
                return Err_Failure;
            curves->append(std::move(edge));
        }
    return Err_Success;
}

// ---- Curves shifted within the section -----------------------------------------------------------------------------

Err GeomPosUtil::getCurveShifted(const FamilyInstance* instance, const GCurve* curve, Owner<GCurve>& shifted,
                                 VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getCurveShifted(const class FamilyInstance *,const class GCurve *,"
        "class Owner<class GCurve> &,enum VCurveShiftDir,enum HCurveShiftDir)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, curve, "pCurve");
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    if (!driver)
        return warn(__LINE__, "No FamInstCurveDriver");
    if (const Err err = copyTo(curve, shifted))
        return err;
    double toRight = 0.0, upwards = 0.0;
    // `None` leaves its direction at zero. Any other value than `Top` counts as the bottom here,
    // and any other than `Side1` as the left below. The rotation is left to `shiftInSection`.
    if (vertical != VCurveShiftDir::None)
        upwards = -driver->computeInsertionZ(
            instance, vertical == VCurveShiftDir::Top ? BeamVJustification::Top : BeamVJustification::Bottom);
    if (horizontal != HCurveShiftDir::None)
        toRight = -driver->computeInsertionS(
            instance, horizontal == HCurveShiftDir::Side1 ? BeamHJustification::Right : BeamHJustification::Left);
    return shiftInSection(instance, shifted, toRight, upwards);
}

// `Left` is the face on the right of the member. Don't change this: stored offsets of members that end here rely on it.
Err GeomPosUtil::getCurveShifted(const FamilyInstance* instance, const GCurve* curve, Owner<GCurve>& shifted,
                                 OffsetYReferenceType::Enum horizontal, OffsetZReferenceType::Enum vertical) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getCurveShifted(const class FamilyInstance *,const class GCurve *,"
        "class Owner<class GCurve> &,enum OffsetYReferenceType::Enum,enum OffsetZReferenceType::Enum)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, curve, "pCurve");
    ep.named(__LINE__, horizontal, "hShiftDir");
    ep.named(__LINE__, vertical, "vShiftDir");
    double toRight = 0.0, upwards = 0.0;
    if (const FamInstCurveDriver* driver = instance->getFamInstCurveDriver()) {
        if (const Err err = copyTo(curve, shifted))
            return err;
        double width = 0.0, height = 0.0;
        getStructFramSectionSize(instance, &width, &height);
        // A reference that matches no branch, such as `Disabled`, keeps the curve where it is in
        // that direction.
        if (vertical == OffsetZReferenceType::Top || vertical == OffsetZReferenceType::Center)
            upwards = -driver->computeInsertionZ(instance, BeamVJustification::Top);
        else if (vertical == OffsetZReferenceType::Bottom)
            upwards = -driver->computeInsertionZ(instance, BeamVJustification::Bottom);
        // The centre is reached from a face: down from the top by half the height, and below, to
        // the right from the left face by half the width. If the top is at 0 and the height is 12,
        // this gives 0 - 6 = -6.
        if (vertical == OffsetZReferenceType::Center)
            upwards -= height / 2;
        if (horizontal == OffsetYReferenceType::Left)
            toRight = -driver->computeInsertionS(instance, BeamHJustification::Right);
        else if (horizontal == OffsetYReferenceType::Center || horizontal == OffsetYReferenceType::Right)
            toRight = -driver->computeInsertionS(instance, BeamHJustification::Left);
        if (horizontal == OffsetYReferenceType::Center)
            toRight += width / 2;
        return shiftInSection(instance, shifted, toRight, upwards);
    }
    const StructuralType::Enum type = instance->getStructType();
    if (type != StructuralType::Column && type != StructuralType::Footing)
        return Err_NotApplicable;
    if (const Err err = copyTo(curve, shifted))
        return err;
    Outline box;
    if (const Err err = FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(instance, &box, nullptr))
        return err;
    const XYZ size = box.getMax() - box.getMin();
    if (horizontal == OffsetYReferenceType::Left || horizontal == OffsetYReferenceType::Right)
        toRight = (horizontal == OffsetYReferenceType::Left ? -0.5 : 0.5) * std::fabs(size.x);
    // Without a driver the section lies in the family's x and y, hence `size.y` for the height.
    // The half sizes take the curve to run through the middle of the box: a `size.y` of 2 puts
    // `Top` 1 up and `Bottom` 1 down.
    if (vertical == OffsetZReferenceType::Top || vertical == OffsetZReferenceType::Bottom)
        upwards = (vertical == OffsetZReferenceType::Top ? 0.5 : -0.5) * std::fabs(size.y);
    // There is no driver to ask for a rotation, so `turnSection` is left out.
    // `getMemberCurveAndNormal` uses the same y axis as the upward one for columns.
    return shiftCurve(shifted, instance->getTrf().getY().unit(), toRight, upwards);
}

// ---- The upward direction along a curve ----------------------------------------------------------------------------

Err GeomPosUtil::getCurveZDir(const FamilyInstance* instance, const GCurve* curve, XYZ& direction, bool applyRotation) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getCurveZDir(const class FamilyInstance *,const class GCurve *,class XYZ &,"
        "bool)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, curve, "pCurve");
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    if (!driver)
        return warn(__LINE__, "No StructCurveDriverBase");
    XYZ normal;
    if (const Err err = getPlaneNormal(instance, &normal))
        return err;
    direction = normal;
    if (asKindOf<const GLine>(curve)) {
        XYZ along = curve->getEnd(1) - curve->getEnd(0), up;
        Err err = vecUnit(&along);
        // Crossing twice removes the part of the normal that runs along the line, leaving the
        // nearest direction square to it. For `along` (0.6, 0, 0.8) and normal (0, 0, 1) the inner
        // product is (0, 0.6, 0) and the result (-0.8, 0, 0.6).
        if (!err)
            err = vecCrossUnit(along, vecCross(normal, along), &up);
        if (err)
            return err;
        direction = applyRotation ? rotatePtAboutAxis(up, XYZ(), along, driver->getRotation()) : up;
        return Err_Success;
    }
    double toRight[2] = {0.0, 0.0}, upwards[2] = {0.0, 0.0};
    if (const Err err = computeGeomJustificationOffsets(instance, toRight, upwards, true, false))
        return err;
    if (almostEqual(upwards[0], upwards[1]))
        return Err_Success;
    const GCurve* driving = driver->getGeomCurve();
    if (!driving)
        return Err_Failure;
    // The chord is taken from the driving curve, not from `curve`: a justified curve may already
    // have the slope, and adding the difference again would count it twice. A closed curve has no
    // chord, so the normal stands.
    const XYZ before = driving->getEnd(1) - driving->getEnd(0);
    if (vecIsNull(before))
        return Err_Success;
    // Raising the ends by different amounts tilts the chord. From (10, 0, 0), offsets {0, 1} and
    // normal (0, 0, 1) make (10, 0, 1); the double product is then (-10, 0, 100), which is scaled
    // to unit length at the end.
    XYZ chord = before + (upwards[1] - upwards[0]) * normal;
    if (vecIsNull(chord))
        chord = before;
    // Null if the chord runs along the normal; `direction` then keeps the normal.
    if (const XYZ up = vecCross(chord, vecCross(normal, chord)); !vecIsNull(up))
        direction = up;
    if (applyRotation)
        A_WARN("Unexpected parameter value.");
    return vecUnit(&direction);
}

Err GeomPosUtil::getJustifiedCurveZDir(const FamilyInstance* instance, XYZ& direction) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::getJustifiedCurveZDir(const class FamilyInstance *,class XYZ &)");
    ep.notNull(__LINE__, instance, "pFamInst");
    Owner<GCurve> justified;
    if (const Err err = computeJustifiedCurve(instance, justified, false))
        return err;
    return getCurveZDir(instance, justified.get(), direction, false);
}

// ---- Converting between old and new justifications -----------------------------------------------------------------

Err GeomPosUtil::TranslateNewYJust2OldHJust(YJustification::Enum yJust, BeamHJustification::Enum* hJust) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::TranslateNewYJust2OldHJust(enum YJustification::Enum,enum BeamHJustification "
        "*)");
    ep.notNull(__LINE__, hJust, "pHJust");
    ep.named(__LINE__, yJust, "yJust");
    *hJust = yJust == YJustification::Left    ? BeamHJustification::Left
             : yJust == YJustification::Right ? BeamHJustification::Right
                                              : BeamHJustification::Origin;
    // `Origin` has been written for `Center` by now, so `hJust` holds a usable value even with
    // `Err_NotExpressible`.
    return yJust == YJustification::Center ? Err_NotExpressible : Err_Success;
}

Err GeomPosUtil::TranslateNewZJust2OldVJust(ZJustification::Enum zJust, double zOffset, BeamVJustification::Enum* vJust,
                                            double* vJustOffset) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::TranslateNewZJust2OldVJust(enum ZJustification::Enum,double,"
        "enum BeamVJustification *,double *)");
    ep.notNull(__LINE__, vJust, "pVJust");
    ep.notNull(__LINE__, vJustOffset, "pVJustOffset");
    ep.named(__LINE__, zJust, "zJust");
    *vJust = zJust == ZJustification::Center   ? BeamVJustification::Center
             : zJust == ZJustification::Origin ? BeamVJustification::Origin
             : zJust == ZJustification::Bottom ? BeamVJustification::Bottom
                                               : BeamVJustification::Top;
    *vJustOffset = 0.0;
    // An offset can be kept only together with `Top`, as `Other` plus a distance. `Top` with 0.5
    // becomes `Other` with 0.5; `Center` with 0.5 stays `Center` with 0 and returns
    // `Err_NotExpressible`.
    if (isNull(zOffset))
        return Err_Success;
    if (zJust != ZJustification::Top)
        return Err_NotExpressible;
    *vJust = BeamVJustification::Other;
    *vJustOffset = zOffset;
    return Err_Success;
}

void GeomPosUtil::TranslateOldHJust2NewYJust(BeamHJustification::Enum hJust, YJustification::Enum* yJust) {
    A_ENTRY(
        "void __cdecl GeomPosUtil::TranslateOldHJust2NewYJust(enum BeamHJustification,enum YJustification::Enum *)");
    ep.notNull(__LINE__, yJust, "pYJust");
    *yJust = YJustification::Center;
    // The cases return rather than break, so that only a value without a case reaches the warning;
    // it keeps `Center`.
    switch (hJust) {
        case BeamHJustification::Origin:
            *yJust = YJustification::Origin;
            return;
        case BeamHJustification::Right:
            *yJust = YJustification::Right;
            return;
        case BeamHJustification::Left:
            *yJust = YJustification::Left;
            return;
    }
    A_WARN("Unexpected parameter value");
}

void GeomPosUtil::TranslateOldVJust2NewZJust(BeamVJustification::Enum vJust, double vJustOffset,
                                             ZJustification::Enum* zJust, double* zOffset) {
    A_ENTRY(
        "void __cdecl GeomPosUtil::TranslateOldVJust2NewZJust(enum BeamVJustification,double,"
        "enum ZJustification::Enum *,double *)");
    ep.notNull(__LINE__, zJust, "pZJust");
    ep.notNull(__LINE__, zOffset, "pZOffset");
    *zJust = ZJustification::Top;
    *zOffset = 0.0;
    // `vJustOffset` counts only for `Other`, which comes back as `Top` with that offset, the
    // reverse of `TranslateNewZJust2OldVJust`. In the other cases it is ignored.
    switch (vJust) {
        case BeamVJustification::Top:
            return;
        case BeamVJustification::Center:
            *zJust = ZJustification::Center;
            return;
        case BeamVJustification::Bottom:
            *zJust = ZJustification::Bottom;
            return;
        case BeamVJustification::Other:
            *zOffset = vJustOffset;
            return;
        case BeamVJustification::Origin:
            *zJust = ZJustification::Origin;
            return;
    }
    A_WARN("Unexpected parameter value");
}
