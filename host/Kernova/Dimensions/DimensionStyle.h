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
    // Styles that the program keeps for itself, by the beginning of their names.
    bool isSecretInternalStyle(AString* /*prefix*/ = nullptr) const { return false; }
    bool isTempDimDimensionStyle() const { return false; }

protected:
    DimensionStyle() = default;
};

inline ElementId getDimensionStyleIdFromSecretStyleNamePrefix(const ADocument*, const AString& /*prefix*/) {
    return ElementId();
}
