// Common base of family and type surrogates.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Families/Surrogate.h"

class FamilySurrogateBase : public Surrogate {
    A_CLASS(FamilySurrogateBase)
public:
    using Element::getName;
    // Refers to the stored name without copying it, so the reference must not be used after the
    // surrogate is gone, and it shows later changes by setName.
    const AString& getName() const { return m_name; }
    const AString& getName(AString* name) const override;
    void setName(const AString& name);
    ElementId getFamilyCategoryId() const { return m_familyCategoryId; }
    void setFamilyCategoryId(ElementId categoryId);

protected:
    FamilySurrogateBase() = default;
    // Leaves the category id at its default; setFamilyCategoryId has to supply it.
    FamilySurrogateBase(ADocument* doc, ElementId elementId, const AString& name)
        : Surrogate(doc, elementId), m_name(name) {}

private:
    AString m_name;
    ElementId m_familyCategoryId;
};
