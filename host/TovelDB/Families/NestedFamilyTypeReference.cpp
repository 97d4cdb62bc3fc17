/*
 * Stores a reference to a type of a nested family as a category, a family name, a type name and a
 * foreign element reference. The setters call preTouch before changing a field, and new ones must
 * do the same.
 */
#include "TovelDB/Families/NestedFamilyTypeReference.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(NestedFamilyTypeReference, Element, A_CREATE)
A_FIELDS(NestedFamilyTypeReference, 0, A_F(m_catId), A_F(m_famName), A_F(m_symName), A_F(m_type))

void NestedFamilyTypeReference::setCatId(ElementId categoryId) {
    preTouch();
    m_catId = categoryId;
}
void NestedFamilyTypeReference::setFamName(const AString& name) {
    preTouch();
    m_famName = name;
}
void NestedFamilyTypeReference::setSymName(const AString& name) {
    preTouch();
    m_symName = name;
}
void NestedFamilyTypeReference::setForeignElemRef(const ForeignElemRef& type) {
    preTouch();
    m_type = type;
}

// The element goes by its type name, not the family name.
const AString& NestedFamilyTypeReference::getName(AString* name) const {
    *name = m_symName;
    return *name;
}
