#include "Formex/CurveLoopExtents.h"

#include "Formex/CurveLoop.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"

Err computeCurveLoopExtents(const CurveLoop& loop, const XYZ& origin, const XYZ& first, const XYZ& second, UV* lower,
                            UV* upper, const TessEpsCntrl&) {
    Err err = Err_Success;
    const Trf toFrame = Trf(first, second, vecCross(first, second), origin).invert(&err);
    const Owner<CurveLoop> inFrame = loop.getNumCurves() && !err ? loop.transformLoop(toFrame) : nullptr;
    if (!inFrame)
        return Err_Failure;
    Outline box;
    inFrame->getBBox(&box);
    *lower = {box.getMin().x, box.getMin().y};
    *upper = {box.getMax().x, box.getMax().y};
    return Err_Success;
}
