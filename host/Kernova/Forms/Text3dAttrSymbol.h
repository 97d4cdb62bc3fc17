// The type of texts made of solid letters. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/ElementType.h"

class Text3dAttrSymbol : public ElementType {
    A_CLASS(Text3dAttrSymbol)
protected:
    using ElementType::ElementType;
};
