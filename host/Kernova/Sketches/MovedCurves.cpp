/*
 * Fits a copy of a curve to two new ends, and leaves the given curve as it is.
 */
#include "Kernova/Sketches/MovedCurves.h"

#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"

Owner<GCurve> moveCurveToEnds(const GCurve* curve, const XYZ (&ends)[2], const XYZ& normal) {
    Owner<GCurve> moved = curve->copy();
    if (auto* line = asKindOf<GLine>(moved.get())) {
        line->dragEnds(ends[0], ends[1]);
        return moved;
    }
    const XYZ before = curve->getEnd(1) - curve->getEnd(0), after = ends[1] - ends[0];
    // A null chord, as in a closed curve, has no direction or length ratio, so the curve is only
    // shifted.
    if (vecAlmostEqual(before, after) || vecIsNull(before) || vecIsNull(after)) {
        moved->transform(Trf::translation(ends[0] - curve->getEnd(0)));
        return moved;
    }
    const XYZ from = before.unit(), to = after.unit();
    const double scale = vecLength(after) / vecLength(before);
    const Trf old(from, vecCross(normal, from), normal, curve->getEnd(0));
    // All axes get the same scale, 3 for a chord growing from 2 to 6, so arcs stay arcs.
    const Trf now(scale * to, scale * vecCross(normal, to), scale * normal, ends[0]);
    moved->transform(now * old.invert());
    return moved;
}
