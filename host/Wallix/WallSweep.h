// A moulding or a groove along a wall. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class WallSweep : public Element {
    A_CLASS(WallSweep)
public:
    ElementId getHostIdOfFixedSweep(bool) const { return ElementId(); }

protected:
    using Element::Element;
};
