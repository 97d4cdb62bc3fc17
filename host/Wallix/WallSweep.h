// A moulding or groove along a wall. Not supported; the class exists so that such elements can be recognised.
#pragma once

#include "TovelDB/Document/Element.h"

class WallSweep : public Element {
    A_CLASS(WallSweep)
public:
    ElementId getHostIdOfFixedSweep(bool) const { return ElementId(); }

protected:
    using Element::Element;
};
