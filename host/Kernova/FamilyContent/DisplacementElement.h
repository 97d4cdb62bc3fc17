// Shows elements displaced in a view. Displacements are not supported; the class exists so that families can recognise
// them.
#pragma once
#include "TovelDB/Document/Element.h"

class DisplacementElement : public Element {
    A_CLASS(DisplacementElement)
protected:
    using Element::Element;
};
