// Keeps two references in line. They are not built here, where a locked dimension of 0 does that: the class is only
// known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class Alignment : public Element {
    A_CLASS(Alignment)
protected:
    using Element::Element;
};
