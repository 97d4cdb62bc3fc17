// The type of the places where views are shown on sheets: which label stands beside them.
#pragma once

#include "TovelDB/Document/ElementType.h"

class ViewportAttributes : public ElementType {
    A_CLASS(ViewportAttributes)
public:
    ViewportAttributes(ADocument* doc, const AString& name, ElementId labelTypeId);
    ElementId getLabelTypeId() const { return m_labelTypeId; }  // a family type; -1 for no label

protected:
    ViewportAttributes() = default;

private:
    ElementId m_labelTypeId;
};
