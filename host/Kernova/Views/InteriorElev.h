// The mark from which interior elevations look. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class InteriorElev : public Element {
    A_CLASS(InteriorElev)
protected:
    using Element::Element;
};
