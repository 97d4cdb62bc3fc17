// The type of walls that consist of layers.
#pragma once

#include "Wallix/HostObjAttr.h"

struct WallFunction {
    enum Enum : int {
        Interior = 0,
        Exterior = 1,
    };
};

class BasicWallType : public HostObjAttr {
    A_CLASS(BasicWallType)
public:
    // Creates a type with a single layer.
    BasicWallType(ADocument* doc, double width, WallFunction::Enum function);

    WallFunction::Enum getFunction() const { return m_function; }
    void setFunction(WallFunction::Enum function);

protected:
    BasicWallType() = default;

private:
    WallFunction::Enum m_function = WallFunction::Exterior;
};
