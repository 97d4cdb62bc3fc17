// How dimensions look. Every dimension looks the same here; only older documents bring styles.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElementType.h"

class LeaderStyle;

class DimensionStyle : public ElementType {
    A_CLASS(DimensionStyle)
public:
    using ElementType::ElementType;
    LeaderStyle* getLeaderStyle() const;  // its arrowhead; null for none

protected:
    DimensionStyle() = default;
};
