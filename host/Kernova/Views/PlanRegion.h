// A part of a plan with a cut plane of its own. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class PlanRegion : public Element {
    A_CLASS(PlanRegion)
protected:
    using Element::Element;
};
