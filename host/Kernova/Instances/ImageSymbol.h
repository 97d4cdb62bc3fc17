// The type of a placed picture. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/ElementType.h"

class ImageSymbol : public ElementType {
    A_CLASS(ImageSymbol)
protected:
    using ElementType::ElementType;
};
