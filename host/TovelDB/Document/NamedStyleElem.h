// An element with a stored name and no geometry, such as a category, material or pattern.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/Element.h"

class NamedStyleElem : public Element {
    A_CLASS(NamedStyleElem)
public:
    using Element::getName;
    const AString& getName() const { return m_name; }
    const AString& getName(AString* name) const override;
    void setName(const AString& name);

protected:
    NamedStyleElem() = default;
    NamedStyleElem(ADocument* doc, const AString& name) : Element(doc), m_name(name) {}

private:
    AString m_name;
};
