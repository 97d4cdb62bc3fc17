/*
 * Looks up a control point by the tag of its grip and draws the segments between successive
 * points.
 */
#include "Kernova/Curves/MultilineData.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GLine.h"

A_CLASS_DEF(MultilineData, AObject, A_CREATE)
A_FIELDS(MultilineData, 1, A_F(m_points), A_F(m_showsLines))

const XYZ* MultilineData::findPoint(int tag) const {
    const int index = tagToIdx(tag);
    return index >= 0 && index < m_points.size() ? &m_points[index] : nullptr;
}

// Pass an empty array: the result tells whether it holds anything afterwards.
bool MultilineData::generateGraphics(OwnerArr<GCurve>* lines) const {
    for (int i = 1; i < m_points.size(); ++i)
        if (!vecAlmostEqual(m_points[i - 1], m_points[i]))
            lines->append(new GLine(m_points[i - 1], m_points[i]));
    return !lines->empty();
}
