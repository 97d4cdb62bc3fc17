#include "Wallix/WallCurveDriver.h"

#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "Wallix/VWall.h"
#include "Wallix/WallEndGStep.h"

#include <algorithm>

A_CLASS_DEF(WallCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(WallCurveDriver, 1)

double WallCurveDriver::getWidth(const Element* element) const {
    return static_cast<const VWall*>(element)->getWidth();
}

// The lines of a curtain grid count from where the curve does. They stay when it is reversed.
Err WallCurveDriver::setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) {
    auto* wall = static_cast<VWall*>(element);
    CGDriver* grid = wall->getCGDriverForWriteByTag_(0);
    Trf before;
    double spans[2][2];
    const XYZ along = getCurve() ? getCurve()->getTangent(0) : XYZ();
    const bool hadFrame = grid && wall->getGridFace(&before, spans);
    const Err err = CurveDriver::setLineEnds(element, start, end, touch);
    if (err == Err_Success && hadFrame && vecsAreParallel(getCurve()->getTangent(0), along) == -1)
        grid->onReversed(before);
    return err;
}

// Walls join on the same level, framing all along their height, and where a wall ends within its depth.
bool WallCurveDriver::getJoinHeights(const Element* element, const Element* other, double (&span)[2]) const {
    constexpr double leastOverlap = 0.1;
    if (asKindOf<VWall>(other) || static_cast<const VWall*>(element)->getZSpan(span))
        return false;
    const CurveDriver* driver = other ? other->getCurveDriver() : nullptr;
    Owner<GCurve> lower;
    if (driver && driver->getCurve() &&
        !driver->getCenterCurve(other, lower, VCurveShiftDir::Bottom, HCurveShiftDir::None) && lower)
        span[1] = std::max(span[1], span[1] + driver->getCurve()->getEnd(0).z - lower->getEnd(0).z - leastOverlap);
    return true;
}

int WallCurveDriver::getAutoJoinPriority(const Element* element, const Element* other) const {
    return asKindOf<VWall>(element) && asKindOf<VWall>(other) ? 0 : -1;
}

void WallCurveDriver::updateAfterJoinChange(Element* element, int end) {
    if (end == 0 || end == 1)
        WallEndGStep::update(static_cast<VWall*>(element), end);
}

void WallCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    CurveDriver::getDetermRegenSteps(element, steps);
    for (int end = 0; end < 2; ++end) {
        Arr<ElementId> neighbors;
        if (isEndDetermByNbrs(element, end, &neighbors))
            steps->push_back(new CurveEndParamByIntStep(element->getId(), end, neighbors, ElementId(), false));
    }
}
