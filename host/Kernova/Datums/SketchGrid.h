// The grid of a work plane. The class exists only so that such elements can be recognised.
#pragma once

#include "TovelDB/Document/Element.h"

class SketchGrid : public Element {
    A_CLASS(SketchGrid)
public:
    static void updateSketchGridsOnModeChange(ADocument*) {}

protected:
    using Element::Element;
};
