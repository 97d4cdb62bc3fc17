// A solid that a program has put into the document. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class DirectShape : public Element {
    A_CLASS(DirectShape)
protected:
    using Element::Element;
};
