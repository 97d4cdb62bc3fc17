// The camera of a view. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class Viewer3d : public Element {
    A_CLASS(Viewer3d)
protected:
    using Element::Element;
};
