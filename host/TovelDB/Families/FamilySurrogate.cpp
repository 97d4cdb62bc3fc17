/*
 * Implements the surrogate elements that stand for families and family types, and registers their
 * classes and fields. The setters call preTouch before they write, so that the element is
 * announced as changing while it still has its old value; a new setter has to keep that order.
 * Each surrogate refers to its element by id only.
 */
#include "TovelDB/Families/FamilySurrogate.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Families/FamSymSurrogate.h"

A_CLASS_DEF(Surrogate, Element, A_ABSTRACT)
A_FIELDS(Surrogate, 0, A_F(m_elementId))
A_CLASS_DEF(FamilySurrogateBase, Surrogate, A_ABSTRACT)
A_FIELDS(FamilySurrogateBase, 0, A_F(m_name), A_F(m_familyCategoryId))
A_CLASS_DEF(FamilySurrogate, FamilySurrogateBase, A_CREATE)
A_FIELDS(FamilySurrogate, 0, A_F(m_isAdaptive), A_F(m_partitionGUID))
A_CLASS_DEF(FamSymSurrogate, FamilySurrogateBase, A_CREATE)
A_FIELDS(FamSymSurrogate, 0, A_F(m_familySurrogateId))

void Surrogate::setElementIdOfKing(ElementId id) {
    preTouch();
    m_elementId = id;
}

// Adds the represented element to the deletion parents that the base class reports. A negative id
// names no such element and is left out.
void Surrogate::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (m_elementId.getInt() >= 0)
        parents->insert(m_elementId);
}

// The returned reference is to the caller's string, not to the member.
const AString& FamilySurrogateBase::getName(AString* name) const {
    *name = m_name;
    return *name;
}

void FamilySurrogateBase::setName(const AString& name) {
    preTouch();
    m_name = name;
}

void FamilySurrogateBase::setFamilyCategoryId(ElementId categoryId) {
    preTouch();
    m_familyCategoryId = categoryId;
}

void FamilySurrogate::setPartitionGUID(const GUIDvalue& guid) {
    preTouch();
    m_partitionGUID = guid;
}

void FamSymSurrogate::setFamilySurrogateId(ElementId id) {
    preTouch();
    m_familySurrogateId = id;
}
