// Finds the heights at which a wall can be joined to elements that end on it or run along it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

#include <utility>

class CurveDriver;
class Element;
class VWall;

using ZSpan = std::pair<double, double>;  // from, to

// A driving curve together with a width that overrides the one from its driver.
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

// The heights of the wall at the end of the other element. Fails if the end doesn't reach the wall.
Err findJoinTargetZSpans(const WideCurveDriver& other, int otherEnd, const VWall* wall, Arr<ZSpan>* spans);
// From base to top.
Err computeZSpans(const VWall* wall, Arr<ZSpan>* spans);
// Whether the wall is attached to something there, so that its top is below or above the other wall.
bool wallDoNotOverlapWithAttachedWall(const VWall* wall, int position, const VWall* other);
