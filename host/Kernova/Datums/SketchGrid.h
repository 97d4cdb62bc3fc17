// The grid of a work plane. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class SketchGrid : public Element {
    A_CLASS(SketchGrid)
public:
    static void updateSketchGridsOnModeChange(ADocument*) {}

protected:
    using Element::Element;
};
