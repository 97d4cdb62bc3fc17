// The data of a curve driver whose curve is controlled by points. Each point has a grip; connecting lines show their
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

    // Grips identify a point by its tag, which must not collide with the numbers of positions along a curve.
    static constexpr int kFirstTag = 1000;
    static int idxToTag(int index) { return kFirstTag + index; }
    static int tagToIdx(int tag) { return tag - kFirstTag; }
    const XYZ* findPoint(int tag) const;  // null if no point has the tag

    // The lines that connect the points, without lines too short to draw. Returns false if there are none.
    bool generateGraphics(OwnerArr<GCurve>* lines) const;

private:
    Arr<XYZ> m_points;
    bool m_showsLines = true;
};
