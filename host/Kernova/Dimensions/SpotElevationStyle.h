// How spot elevations look. There are none here; only older documents bring styles.
#pragma once

#include "TovelDB/Document/ElementType.h"

class SpotElevationStyle : public ElementType {
    A_CLASS(SpotElevationStyle)
public:
    SpotElevationStyle(ADocument* doc, ElementId leaderStyleId) : ElementType(doc), m_leaderStyleId(leaderStyleId) {}
    ElementId getLeaderStyleId() const { return m_leaderStyleId; }

protected:
    SpotElevationStyle() = default;

private:
    ElementId m_leaderStyleId;
};
