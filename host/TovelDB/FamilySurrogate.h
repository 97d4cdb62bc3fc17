// Surrogates stand for elements that may be out of reach: they carry what lists show of them. Here everything is in
// reach, and a surrogate exists only where one was asked for.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Element.h"

class Surrogate : public Element {
    A_CLASS(Surrogate)
public:
    ElementId getElementIdOfKing() const { return m_elementId; }  // the element that it stands for
    void setElementIdOfKing(ElementId id);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Surrogate() = default;
    Surrogate(ADocument* doc, ElementId elementId) : Element(doc), m_elementId(elementId) {}

private:
    ElementId m_elementId;
};

class FamilySurrogateBase : public Surrogate {
    A_CLASS(FamilySurrogateBase)
public:
    using Element::getName;
    const AString& getName() const { return m_name; }
    const AString& getName(AString* name) const override;
    void setName(const AString& name);
    ElementId getFamilyCategoryId() const { return m_familyCategoryId; }
    void setFamilyCategoryId(ElementId categoryId);

protected:
    FamilySurrogateBase() = default;
    FamilySurrogateBase(ADocument* doc, ElementId elementId, const AString& name) : Surrogate(doc, elementId), m_name(name) {}

private:
    AString m_name;
    ElementId m_familyCategoryId;
};

class FamilySurrogate : public FamilySurrogateBase {
    A_CLASS(FamilySurrogate)
public:
    FamilySurrogate(ADocument* doc, ElementId familyId, const AString& name, bool isAdaptive, const GUIDvalue& partition)
        : FamilySurrogateBase(doc, familyId, name), m_isAdaptive(isAdaptive), m_partitionGUID(partition) {}
    bool isAdaptive() const { return m_isAdaptive; }
    const GUIDvalue& getPartitionGUID() const { return m_partitionGUID; }
    void setPartitionGUID(const GUIDvalue& guid);
    bool isPartitionLoaded() const { return true; }
    Err loadPartition(ADocument*) { return Err_Success; }

protected:
    FamilySurrogate() = default;

private:
    bool m_isAdaptive = false;
    GUIDvalue m_partitionGUID;
};

// Stands for a type, and names the surrogate of its family.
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
