// What a curve driver keeps when points steer its curve. Each of them has a grip, and lines between them show their
// order.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class GCurve;

class MultilineData : public AObject {
    A_CLASS(MultilineData)
public:
    explicit MultilineData(const Arr<XYZ>& points = {}, bool showsLines = true)
        : m_points(points), m_showsLines(showsLines) {}
    const Arr<XYZ>& getPoints() const { return m_points; }
    bool showsLines() const { return m_showsLines; }

    // Grips know a point by its tag, which differs from the numbers of the places along a curve.
    static constexpr int kFirstTag = 1000;
    static int idxToTag(int index) { return kFirstTag + index; }
    static int tagToIdx(int tag) { return tag - kFirstTag; }
    const XYZ* findPoint(int tag) const;  // null when no point has it

    // The lines from point to point, without those that are too short to be drawn. False when there are none.
    bool generateGraphics(OwnerArr<GCurve>* lines) const;

private:
    Arr<XYZ> m_points;
    bool m_showsLines = true;
};
