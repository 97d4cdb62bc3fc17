/*
 * Walks the stored fields of an object and offers the matching values to a visitor. The free
 * functions settle the class and document and start a FieldVisit; object() goes through the class
 * levels, levels() hands fields to value(), and value() passes the visit on to the field type for
 * nested content. Whether something changed travels back up the same path.
 */
#include "Ostrel/ObjectVisitor.h"

bool visitModelInMemory(void* object, const ARuntimeClass* itsClass, StructureVisitor& visitor,
                        const StructureVisitingOptions& options) {
    AObject* document = itsClass->isObject() ? static_cast<AObject*>(object)->getDocumentObject_() : nullptr;
    return FieldVisit(visitor, options, document).object(object, itsClass);
}

bool visitModelInMemory(AObject& object, StructureVisitor& visitor, const StructureVisitingOptions& options) {
    return visitModelInMemory(&object, ADDImpl::checkedClass(object), visitor, options);
}

void visitModelInMemory(const AObject& object, StructureVisitor& visitor) {
    visitModelInMemory(const_cast<AObject&>(object), visitor, {.readOnly = true});
}

bool FieldVisit::value(void* value, const FieldType& type) {
    // A value of the wanted type goes to the visitor whole; nothing inside it is visited.
    if (m_wanted && (&type == m_wanted || type.isSameAs(*m_wanted)))
        return m_visitor.visitField(value, type);
    // With no wanted type, the visitor sees a container before its contents. visitInside stands
    // first in the || so that the contents are visited even if the visitor has already reported a
    // change.
    const bool isChanged = !m_wanted && m_visitor.visitField(value, type);
    return type.visitInside(value, *this) || isChanged;
}

bool FieldVisit::concerns(const ARuntimeClass* itsClass) const {
    for (; itsClass; itsClass = itsClass->getBaseClass())
        if (const ADDTable* table = itsClass->getFields(); table && !table->getEntriesHolding(m_wanted).empty())
            return true;
    return false;
}

bool FieldVisit::object(void* object, const ARuntimeClass* itsClass) {
    if (++m_depth > Enclosing::kMaxDepth)
        ADDImpl::failNestedTooDeep();
    const bool isChanged = levels(object, itsClass);
    // Comes after all class levels, so an object with several changed fields is notified once.
    if (isChanged && itsClass->isObject())
        static_cast<AObject*>(object)->fieldsReplaced_();
    --m_depth;
    return isChanged;
}

bool FieldVisit::levels(void* object, const ARuntimeClass* level) {
    if (!level)
        return false;
    bool isChanged = levels(object, level->getBaseClass());
    if (const ADDTable* table = level->getFields())
        for (const ADDEntry* entry : table->getEntriesHolding(m_wanted))
            isChanged |= value(static_cast<char*>(object) + entry->offset, *entry->type);
    return isChanged;
}
