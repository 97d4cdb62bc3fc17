#include "Wallix/WallCurveDriver.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Curves/Joins.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/VWall.h"
#include "Wallix/WallEndGStep.h"

#include <algorithm>

A_CLASS_DEF(WallCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(WallCurveDriver, 1)

double WallCurveDriver::getWidth(const Element* element) const {
    return static_cast<const VWall*>(element)->getWidth();
}

namespace {

bool isPulled(const GCurve& before, const GCurve& now, int end) {
    const XYZ point = now.getEnd(end);
    XYZ onCurve;
    return !vecAlmostEqual(point, before.getEnd(end)) && !before.projectPoint(point, &onCurve, nullptr) &&
           vecAlmostEqual(point, onCurve);
}

// What ended on the side of a wall, where that does not go on any more.
Arr<EndInfo> findEndsBeyond(const ADocument& doc, const CurveDriver& driver) {
    const GCurve& curve = *driver.getCurve();
    Arr<EndInfo> found;
    for (int i = 0; i < driver.getNumSideJoins(); ++i)
        for (const EndInfo& member : driver.getSideJoinInfo(i).getMembers()) {
            const Element* other = member.isSide() ? nullptr : doc.getElement(member.getElementId());
            const CurveDriver* theirs = other ? other->getCurveDriver() : nullptr;
            double param = 0.0;
            if (theirs && theirs->getCurve() &&
                !curve.projectPoint(theirs->getCurve()->getEnd(member.getEnd()), nullptr, &param) &&
                (param < curve.getEndParam(0) + kVecTolerance || param > curve.getEndParam(1) - kVecTolerance))
                found.push_back(member);
        }
    return found;
}

Err joinPulledEnds(Element* element, const GCurve& before) {
    ADocument* doc = element->getDocument();
    const CurveDriver& driver = *element->getCurveDriver();
    if (static_cast<const VWall*>(element)->isHostPanel_())
        return Err_Success;
    Arr<EndInfo> leaving;
    for (const int end : {0, 1})
        if (isPulled(before, *driver.getCurve(), end))
            leaving.push_back({element->getId(), end});
    if (!doc || leaving.empty())
        return Err_Success;
    leaving.append(findEndsBeyond(*doc, driver));
    kvo::Set<ElementId> free;
    for (const EndInfo& end : leaving) {
        unjoinEnd(doc, end);
        free.insert(end.getElementId());
    }
    return autoJoin(doc, false, Arr<ElementId>(free.begin(), free.end()));
}

}  // namespace

// The lines of a curtain grid count from where the curve does. They stay when it is reversed.
Err WallCurveDriver::setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) {
    auto* wall = static_cast<VWall*>(element);
    CGDriver* grid = wall->getCGDriverForWriteByTag_(0);
    Trf before;
    double spans[2][2];
    const Owner<GCurve> curve = getCurve() ? getCurve()->copy() : nullptr;
    const bool hadFrame = grid && wall->getGridFace(&before, spans);
    if (const Err err = CurveDriver::setLineEnds(element, start, end, touch))
        return err;
    const bool isReversed = vecsAreParallel(getCurve()->getTangent(0), curve->getTangent(0)) == -1;
    if (hadFrame && isReversed)
        grid->onReversed(before);
    return isReversed || !touch ? Err_Success : joinPulledEnds(element, *curve);
}

// Without a touch it is the corner that takes the end along.
Err WallCurveDriver::setCurveEndParams(Element* element, double start, double end, bool touch) {
    const Owner<GCurve> curve = getCurve() ? getCurve()->copy() : nullptr;
    const Err err = CurveDriver::setCurveEndParams(element, start, end, touch);
    return err || !touch ? err : joinPulledEnds(element, *curve);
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
