// Shows elements of a view away from their place. Displacements are not built here; families only know the class.
#pragma once
#include "TovelDB/Document/Element.h"

class DisplacementElement : public Element {
    A_CLASS(DisplacementElement)
protected:
    using Element::Element;
};
