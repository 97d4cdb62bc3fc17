// The centre lines of a duct or a pipe. They are not built here: no element has one.
#pragma once

#include "TovelDB/Document/Element.h"

class CenterLine : public Element {
    A_CLASS(CenterLine)
public:
    virtual void getCurves(Arr<const GCurve*>*) const {}

protected:
    using Element::Element;
};
