// How dimensions look. Every dimension looks the same here, and there are no styles behind the ones that users see.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElementType.h"

class DimensionStyle : public ElementType {
    A_CLASS(DimensionStyle)
public:
    // Styles that the program keeps for itself, by the beginning of their names.
    bool isSecretInternalStyle(AString* /*prefix*/ = nullptr) const { return false; }
    bool isTempDimDimensionStyle() const { return false; }

protected:
    using ElementType::ElementType;
};

inline ElementId getDimensionStyleIdFromSecretStyleNamePrefix(const ADocument*, const AString& /*prefix*/) {
    return ElementId();
}
