// The frame of a part that another view shows larger. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class Callout : public Element {
    A_CLASS(Callout)
protected:
    using Element::Element;
};
