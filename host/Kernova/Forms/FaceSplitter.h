// Divides a face, so that its parts can be painted. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class FaceSplitter : public Element {
    A_CLASS(FaceSplitter)
protected:
    using Element::Element;
};
