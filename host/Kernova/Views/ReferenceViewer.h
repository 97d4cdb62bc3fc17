// The mark of a view that is shown elsewhere. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class ReferenceViewer : public Element {
    A_CLASS(ReferenceViewer)
protected:
    using Element::Element;
};
