/*
 * Checks whether an element's end reaches a wall and gives the heights available there. The test
 * is made in plan with the widths of both, and the heights then come from computeZSpans, which
 * yields a single span for the whole wall.
 */
#include "Wallix/WallSpans.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GCurve.h"
#include "Wallix/VWall.h"

#include <algorithm>

void WideCurveDriver::set(const VWall* wall) { set(wall, wall->getCurveDriver(), wall->getWidth()); }

void WideCurveDriver::set(const Element* element, const CurveDriver* driver, double width) {
    // Both pointers are only borrowed, so the element and its driver must outlive this object.
    m_element = element;
    m_driver = driver;
    m_width = width;
}

Err findJoinTargetZSpans(const WideCurveDriver& other, int otherEnd, const VWall* wall, Arr<ZSpan>* spans) {
    const GCurve* curve = other.getDriver() ? other.getDriver()->getCurve() : nullptr;
    if (!curve || !wall->getCurve() || otherEnd < 0 || otherEnd > 1)
        return Err_InvalidInput;
    // The wall is vertical, so its extent can be tested in plan.
    XYZ end = curve->getEnd(otherEnd), nearest;
    end.z = wall->getCurve()->getEnd(0).z;
    // With widths of 0.2 and 0.4, an end up to 0.3 from the wall's curve reaches it.
    if (wall->getCurve()->closestPoint(end, &nearest) ||
        vecDist2d(end, nearest) > 0.5 * (wall->getWidth() + other.getWidth()) + kVecTolerance)
        return Err_Failure;
    return computeZSpans(wall, spans);
}

Err computeZSpans(const VWall* wall, Arr<ZSpan>* spans) {
    double span[2];
    // Cleared first, so that the list is empty on failure.
    spans->clear();
    if (const Err err = wall->getZSpan(span))
        return err;
    spans->push_back({span[0], span[1]});
    return Err_Success;
}

// Walls are never attached above or below, so their heights are fixed.
bool wallDoNotOverlapWithAttachedWall(const VWall* wall, int, const VWall* other) {
    double span[2], otherSpan[2];
    // Spans that only touch, such as 0 to 3 and 3 to 6, don't overlap. If either is unavailable,
    // the answer is false.
    return !wall->getZSpan(span) && !other->getZSpan(otherSpan) &&
           std::min(span[1], otherSpan[1]) <= std::max(span[0], otherSpan[0]);
}
