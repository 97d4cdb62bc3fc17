// Predicates that limit an iteration over a document's elements to one family or one group.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Search/ElemRecIterTest.h"

class ADocument;
class ElemRecAccess;
class FamilyBase;
template <class T>
class Arr;

// Accepts the family, its content, and everything that determines the shape of its nested instances.
class FamTestFn : public ElemRecIterTest {
public:
    explicit FamTestFn(const FamilyBase* family);
    bool operator()(const ElemRecAccess* record) const override;

private:
    ElementId m_familyId;
    kvo::Set<ElementId> m_otherIds;
};

// Accepts elements of the group, at any depth.
class GroupTestFn : public ElemRecIterTest {
public:
    GroupTestFn(ElementId groupId, const ADocument* doc) : m_groupId(groupId), m_doc(doc) {}
    bool operator()(const ElemRecAccess* record) const override;

private:
    ElementId m_groupId;
    const ADocument* m_doc;
};

// Returns the group of an element as its parent.
class GroupParentFn : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    explicit GroupParentFn(const ADocument* doc) : m_doc(doc) {}
    Err operator()(ElementId id, Arr<ElementId>* parents) const override;

private:
    const ADocument* m_doc;
};
