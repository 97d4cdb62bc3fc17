// What is copied from a linked document and watched there. They are not built here: the class is only known by its
// kind.
#pragma once

#include "TovelDB/Document/Element.h"

class CopyWatchProperties : public Element {
    A_CLASS(CopyWatchProperties)
protected:
    using Element::Element;
};
