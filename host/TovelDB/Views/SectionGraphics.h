// The mark of a section or elevation in other views.
#pragma once

#include "TovelDB/Document/Element.h"

class SectionGraphics : public Element {
    A_CLASS(SectionGraphics)
public:
    explicit SectionGraphics(ADocument* doc) : Element(doc) {}

protected:
    SectionGraphics() = default;
};
