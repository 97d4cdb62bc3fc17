// The appearance of dimensions. All dimensions look the same here; styles only come from older documents.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElementType.h"

class LeaderStyle;

class DimensionStyle : public ElementType {
    A_CLASS(DimensionStyle)
public:
    using ElementType::ElementType;
    LeaderStyle* getLeaderStyle() const;  // the arrowhead; null if there is none

protected:
    DimensionStyle() = default;
};
