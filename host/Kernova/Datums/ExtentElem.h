// How far datum planes reach in a view. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class ExtentElem : public Element {
    A_CLASS(ExtentElem)
protected:
    using Element::Element;
};
