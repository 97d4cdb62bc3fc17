// Numbers the curves of a path and its profiles, then sweeps the solid from them; the caller's
// counter keeps the paths of successive sweeps apart.
#define A_SOURCE "Joins\\TaggedSweep"
#include "JoinCleanup/TaggedSweep.h"

#include "Formex/CurveLoop.h"
#include "Formex/Solids.h"
#include "Ostrel/DbgWarn.h"

namespace {

// Returns the next free number, from which the following profile goes on. Null entries take none.
int numberCurves(CurveLoop* loop, int tag) {
    for (GCurve* curve : *loop)
        if (curve)
            curve->setTag(tag++);
    return tag;
}

}  // namespace

Err createSweptSolidWithTaggedCurves(Geometry* target, CurveLoop* path, int pathCurve, double rawParam,
                                     OwnerArr<CurveLoop>* profiles, int* counter, const Surface* startTrim,
                                     const Surface* endTrim) {
    constexpr int tagsOfPath = 3;
    if (path->getNumCurves() > tagsOfPath)
        A_WARN("Number of curves in swept curve driving loop exceeds expected capacity.");
    // With a counter of 2 the path gets 6, 7 and 8, and the counter becomes 3 even if the sweep
    // fails.
    numberCurves(path, tagsOfPath * (*counter)++);
    int tag = 0;
    for (CurveLoop* profile : *profiles)
        tag = numberCurves(profile, tag);
    return createSweptSolid(target, *path, pathCurve, rawParam, *profiles, startTrim, endTrim);
}
