// Represents a type that exists only in the content document of a loaded family, so that the family's parameters can
// refer to it in the project.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ForeignElemRef.h"
#include "TovelDB/Document/Element.h"

class NestedFamilyTypeReference : public Element {
    A_CLASS(NestedFamilyTypeReference)
public:
    explicit NestedFamilyTypeReference(ADocument* doc) : Element(doc) {}
    ElementId getCatId() const { return m_catId; }
    void setCatId(ElementId categoryId);
    const AString& getFamName() const { return m_famName; }
    void setFamName(const AString& name);
    const AString& getSymName() const { return m_symName; }
    void setSymName(const AString& name);
    const ForeignElemRef& getForeignElemRef() const { return m_type; }  // the type in the family's content document
    void setForeignElemRef(const ForeignElemRef& type);

    using Element::getName;
    const AString& getName(AString* name) const override;
    AString getFamilyName() const override { return m_famName; }

protected:
    NestedFamilyTypeReference() = default;

private:
    ElementId m_catId;
    AString m_famName;
    AString m_symName;
    ForeignElemRef m_type;
};
