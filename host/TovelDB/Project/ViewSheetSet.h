// Sheets that are printed together. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/Element.h"

class ViewSheetSet : public Element {
    A_CLASS(ViewSheetSet)
protected:
    using Element::Element;
};
