// Keeps members in place relative to their line when they are split or mirrored.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"

#include <cmath>

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

using namespace GeomPosTools;

namespace {

// The offset from the location curve to the insertion curve for this justification, without additional offsets.
Err findOffset(const FamilyInstance* member, YJustification::Enum yJust, ZJustification::Enum zJust, double* y,
               double* z) {
    return GeomPosUtil::computeGeomJustificationOffsets(member, yJust, zJust, 0.0, *y, *z, false, false);
}

}  // namespace

bool GeomPosUtil::canSplit(const FamilyInstance* instance, const XYZ& point, double gap, double* param,
                           XYZ* splitPoint) {
    // Works on two curves: the split point lies on the insertion curve, where the member is, but
    // the parameter belongs to the driving curve, which is the one to be cut. Both outputs are
    // written only on success.
    A_ENTRY("bool __cdecl GeomPosUtil::canSplit(const class FamilyInstance *,class XYZ,double,double *,class XYZ *)");
    ep.notNull(__LINE__, instance, "famInst");
    const StructuralType::Enum type = instance->getStructType();
    if (type != StructuralType::Beam && type != StructuralType::Brace)
        return A_WARNED(false, "Beam or brace expected");
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    const GCurve* insertion = driver ? getInsertionCurve(driver) : nullptr;
    const GCurve* driving = driver ? driver->getCurve() : nullptr;
    if (!insertion || !driving)
        return A_WARNED(false, driver ? "Could not get insertion curve." : "No curve driver.");
    XYZ onMember, from, derivative;
    if (insertion->projectPoint(point, &onMember))
        return false;
    from = onMember;
    // The insertion curve can lie above or below the plane of the arc. The share along the arc's
    // axis is removed, so a point 2 above the plane is lowered by 2 before it is projected.
    if (const auto* arc = asKindOf<const GArc>(driving))
        from -= vecDot(from - arc->getCenter(), arc->getNorm()) * arc->getNorm();
    else if (!asKindOf<const GLine>(driving))
        return false;
    double found = 0.0;
    if (driving->projectPoint(from, nullptr, &found))
        return false;
    driving->evaluate(found, false, nullptr, &derivative);
    // The length covered per unit of the parameter. It converts the gap into parameter units, and
    // a speed of zero would make the division below fail.
    const double speed = vecLength(derivative);
    if (speed <= kVecTolerance)
        return false;
    const double rest = gap / speed;
    // Both parts must keep at least `gap`. On a line from 0 to 10 with a gap of 1, parameters from
    // 1 to 9 are accepted, the limits included. An unbounded curve has no ends to keep away from.
    if (driving->isBounded() && (found < driving->getEndParam(0) + rest - kVecTolerance ||
                                 found > driving->getEndParam(1) - rest + kVecTolerance))
        return false;
    if (param)
        *param = found;
    if (splitPoint)
        *splitPoint = onMember;
    return true;
}

// The new ends get the justification of the start. Their offsets compensate for the difference.
Err GeomPosUtil::calculateGeomJustificationParamsForSplit(FamilyInstance* instance, FamilyInstance* newInstance,
                                                          double splitParam, const double params[]) {
    // Only the two ends at the cut are rewritten. The outer ends, the start of `instance` and the
    // end of `newInstance`, keep their settings.
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::calculateGeomJustificationParamsForSplit(class FamilyInstance *,"
        "class FamilyInstance *,double,const double [])");
    ep.notNull(__LINE__, instance, "famInst");
    ep.notNull(__LINE__, newInstance, "newFamInst");
    ep.notNull(__LINE__, params, "params");
    GeomPositioningCell* cells[] = {getCellForWrite(instance), getCellForWrite(newInstance)};
    if (!cells[0] || !cells[1])
        return warn(__LINE__, "Cannot get GeomPositioningCell.");
    if (cells[0]->getYZJustification() != cells[1]->getYZJustification())
        return warn(__LINE__, "Different parameter values.");
    const double length = params[1] - params[0];
    // With uniform justification there is no difference between the ends to compensate. A range
    // without length would lead to a division by zero below.
    if (cells[0]->getYZJustification() == YZJustificationOption::Uniform || length <= kVecTolerance)
        return Err_Success;
    const YJustification::Enum yJust = cells[0]->getYJustification(0);
    const ZJustification::Enum zJust = cells[0]->getZJustification(0);
    double baseY[2], baseZ[2], atY[2], atZ[2];
    // Both ends are read from the first cell, before the last loop overwrites its end 1.
    for (int end = 0; end < 2; ++end) {
        if (const Err err = findOffset(instance, cells[0]->getYJustification(end), cells[0]->getZJustification(end),
                                       &baseY[end], &baseZ[end]))
            return err;
        // The y offset counts against the computed offset and the z offset with it. The formulas
        // for `y` and `z` below undo these same signs.
        atY[end] = baseY[end] - cells[0]->getYOffset(end);
        atZ[end] = baseZ[end] + cells[0]->getZOffset(end);
    }
    // With a range from 2 to 10, a split at 4 gives 0.25.
    const double part = (splitParam - params[0]) / length;
    // The position at the cut is interpolated, then expressed relative to the start's
    // justification. With base values of 0 and 3, no offsets and a cut halfway, the position is
    // 1.5 and `y` becomes -1.5. With equal bases and offsets of 0 and 2, `y` becomes 1.
    const double y = baseY[0] - std::lerp(atY[0], atY[1], part), z = std::lerp(atZ[0], atZ[1], part) - baseZ[0];
    // `1 - end` pairs end 1 with the first cell and end 0 with the second.
    for (int end : {1, 0}) {  // the end of the first part, and the start of the second
        GeomPositioningCell* cell = cells[1 - end];
        cell->setYJustification(end, yJust);
        cell->setYOffset(end, y);
        cell->setZJustification(end, zJust);
        cell->setZOffset(end, z);
    }
    return Err_Success;
}

Err GeomPosUtil::mirrorJustification(FamilyInstance* instance, bool sideways) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::mirrorJustification(class FamilyInstance *,bool)");
    ep.notNull(__LINE__, instance, "pFamInst");
    GeomPositioningCell* cell = getCellForWrite(instance);
    if (!cell)
        return warn(__LINE__, "No GeomPositioningCell");
    // The offset must change sign together with the side: left with 0.3 becomes right with -0.3.
    // Justifications other than the two opposite ones stay, and only their offset is negated.
    // Mirroring twice restores the old state.
    for (int end = 0; end < 2; ++end) {
        if (sideways) {
            const YJustification::Enum old = cell->getYJustification(end);
            cell->setYJustification(end, old == YJustification::Left    ? YJustification::Right
                                         : old == YJustification::Right ? YJustification::Left
                                                                        : old);
            cell->setYOffset(end, -cell->getYOffset(end));
        } else {
            const ZJustification::Enum old = cell->getZJustification(end);
            cell->setZJustification(end, old == ZJustification::Top      ? ZJustification::Bottom
                                         : old == ZJustification::Bottom ? ZJustification::Top
                                                                         : old);
            cell->setZOffset(end, -cell->getZOffset(end));
        }
    }
    return Err_Success;
}
