// A line of a curtain grid. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class CurtainGridLine : public Element {
    A_CLASS(CurtainGridLine)
public:
    ElementId getHostId() const { return ElementId(); }

protected:
    using Element::Element;
};
