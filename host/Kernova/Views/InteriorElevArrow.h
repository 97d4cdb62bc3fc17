// One direction of the mark of interior elevations. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class InteriorElevArrow : public Element {
    A_CLASS(InteriorElevArrow)
protected:
    using Element::Element;
};
