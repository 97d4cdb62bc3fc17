// How sheets are printed. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class PrintSettings : public Element {
    A_CLASS(PrintSettings)
protected:
    using Element::Element;
};
