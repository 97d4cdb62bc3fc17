// The type of solids that a program has put into the document. They are not built here: the class is only known by
// its kind.
#pragma once

#include "TovelDB/Document/ElementType.h"

class DirectShapeType : public ElementType {
    A_CLASS(DirectShapeType)
protected:
    using ElementType::ElementType;
};
