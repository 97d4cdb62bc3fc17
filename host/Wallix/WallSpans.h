// The heights in which a wall can be joined to something that ends on it or goes along it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

#include <utility>

class CurveDriver;
class Element;
class VWall;

using ZSpan = std::pair<double, double>;  // from, to

// A driving curve with the width that is to count, whatever its own driver knows.
class WideCurveDriver {
public:
    void set(const VWall* wall);
    void set(const Element* element, const CurveDriver* driver, double width);
    const Element* getElement() const { return m_element; }
    const CurveDriver* getDriver() const { return m_driver; }
    double getWidth() const { return m_width; }

private:
    const Element* m_element = nullptr;
    const CurveDriver* m_driver = nullptr;
    double m_width = 0.0;
};

// Where the wall stands beside the end of the other. Fails when the end does not reach the wall.
Err findJoinTargetZSpans(const WideCurveDriver& other, int otherEnd, const VWall* wall, Arr<ZSpan>* spans);
// From its foot to its top.
Err computeZSpans(const VWall* wall, Arr<ZSpan>* spans);
// Whether the wall is attached to something there, so that its top is not where the other wall is.
bool wallDoNotOverlapWithAttachedWall(const VWall* wall, int position, const VWall* other);
