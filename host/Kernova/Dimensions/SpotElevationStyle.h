// The appearance of spot elevations. Spot elevations are not supported; styles only come from older documents.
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
