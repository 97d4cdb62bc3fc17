// The centre lines of fittings. One element can hold several.
#pragma once

#include "TovelDB/Document/Element.h"

class GCurve;

class CenterLine : public Element {
    A_CLASS(CenterLine)
public:
    virtual void getCurves(const Element& /*fitting*/, OwnerArr<GCurve>* /*curves*/) const {}

protected:
    using Element::Element;
};
