// Represents a type, and refers to the surrogate of its family.
#pragma once

#include "TovelDB/Families/FamilySurrogateBase.h"

class FamSymSurrogate : public FamilySurrogateBase {
    A_CLASS(FamSymSurrogate)
public:
    FamSymSurrogate(ADocument* doc, ElementId typeId, const AString& name) : FamilySurrogateBase(doc, typeId, name) {}
    ElementId getFamilySurrogateId() const { return m_familySurrogateId; }
    void setFamilySurrogateId(ElementId id);

protected:
    FamSymSurrogate() = default;

private:
    ElementId m_familySurrogateId;
};
