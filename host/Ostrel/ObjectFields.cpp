// Copies and swaps the stored fields of objects. Afterwards, outward pointers are redirected to the new surroundings,
// and the objects are notified that their fields were replaced.
#define A_SOURCE "Ostrel\\ObjectFields"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/KnownFields.h"

#include <memory>

namespace {
// A count and not a flag, so that scopes can nest; per thread, so that a copy on one thread
// doesn't change the answer on another.
thread_local int s_numKnownFields = 0;
struct KnownFields {
    KnownFields() { ++s_numKnownFields; }
    ~KnownFields() { --s_numKnownFields; }
};
}  // namespace

bool areFieldsKnown() { return s_numKnownFields > 0; }

Enclosing::Enclosing(AObject* document)
    : m_object(document), m_class(document ? document->getRuntimeClass() : nullptr), m_isInDocument(document) {}

Enclosing::Enclosing(const Enclosing& outer, void* object, const ARuntimeClass* itsClass)
    : m_outer(&outer),
      m_object(object),
      m_class(itsClass),
      m_depth(outer.m_depth + 1),
      m_isInDocument(outer.m_isInDocument) {
    if (m_depth > kMaxDepth)
        ADDImpl::failNestedTooDeep();
}

// Searches from this object outwards, so the nearest one of the wanted class wins. Levels without
// a class, such as that of a null document, are passed over.
void* Enclosing::find(const ARuntimeClass* wanted) const {
    for (const Enclosing* at = this; at; at = at->m_outer)
        if (at->m_class && at->m_class->isDerivedFrom(wanted))
            return at->m_object;
    return nullptr;
}

namespace ADDImpl {

void failNestedTooDeep() {
    throw InternalException(A_FUNCTION_ID, "Objects are nested too deeply, or own each other in a cycle.");
}

const ARuntimeClass* checkedClass(const AObject& object) {
    const ARuntimeClass* itsClass = object.getRuntimeClass();
    // A class derived without A_CLASS inherits the descriptor of its base. Going by that would
    // handle the base's fields and lose its own. Descriptors without a type skip the comparison.
    if (const std::type_info* type = itsClass->getType(); type && *type != typeid(object))
        throw InternalException(A_FUNCTION_ID,
                                AString::format("The class %s lacks A_CLASS: its objects would be stored as %s.",
                                                typeid(object).name(), itsClass->getName()));
    return itsClass;
}

void* copyOf(const AObject& object) {
    const KnownFields scope;
    return copyOf(&object, checkedClass(object), Enclosing(object.getDocumentObject_()));
}

void* copyOf(const void* object, const ARuntimeClass* itsClass, const Enclosing& around) {
    // The holder destroys the half-filled copy if a field throws. The result is null if
    // createObject returns null.
    NewObject copy(itsClass->createObject(), DestroyObject{itsClass});
    if (copy)
        copyFields(copy.get(), object, itsClass, around);
    return copy.release();
}

// Runs from the class itself up through its bases. The fields get `inside`, whose object is the
// target, so what they look up with find belongs to the surroundings of the copy and not of the
// source. The object is notified after the last level, when its fields are complete.
void copyFields(void* to, const void* from, const ARuntimeClass* itsClass, const Enclosing& around) {
    const Enclosing inside(around, to, itsClass);
    for (const ARuntimeClass* level = itsClass; level; level = level->getBaseClass())
        if (const ADDTable* table = level->getFields())
            for (const ADDEntry& entry : table->getEntries())
                entry.type->copy(static_cast<char*>(to) + entry.offset, static_cast<const char*>(from) + entry.offset,
                                 inside);
    if (itsClass->isObject())
        static_cast<AObject*>(to)->fieldsReplaced_();
}

// Leaves outward pointers as they were, so settle has to follow for both objects.
void exchangeFields(void* a, void* b, const ARuntimeClass* itsClass) {
    for (const ARuntimeClass* level = itsClass; level; level = level->getBaseClass())
        if (const ADDTable* table = level->getFields())
            for (const ADDEntry& entry : table->getEntries())
                entry.type->swap(static_cast<char*>(a) + entry.offset, static_cast<char*>(b) + entry.offset);
}

void settle(void* object, const ARuntimeClass* itsClass, const Enclosing& around) {
    const Enclosing inside(around, object, itsClass);
    for (const ARuntimeClass* level = itsClass; level; level = level->getBaseClass())
        if (const ADDTable* table = level->getFields())
            for (const ADDEntry* entry : table->getEntriesToSettle())
                entry->type->settle(static_cast<char*>(object) + entry->offset, inside);
    if (itsClass->isObject())
        static_cast<AObject*>(object)->fieldsReplaced_();
}
}  // namespace ADDImpl

void swapFields(AObject& a, AObject& b) {
    const ARuntimeClass* itsClass = ADDImpl::checkedClass(a);
    // The offsets of one class are applied to both objects, so the classes must be identical. This
    // is checked before anything changes.
    if (itsClass != ADDImpl::checkedClass(b))
        throw InternalException(A_FUNCTION_ID, AString::format("The fields of %s and %s can't be exchanged.",
                                                               itsClass->getName(), b.getRuntimeClass()->getName()));
    AObject* documentOfA = a.getDocumentObject_();
    AObject* documentOfB = b.getDocumentObject_();
    const KnownFields scope;
    ADDImpl::exchangeFields(&a, &b, itsClass);
    // An object outside a document borrows that of the other: if a is in D and b in none, both
    // settle in D.
    ADDImpl::settle(&a, itsClass, Enclosing(documentOfA ? documentOfA : documentOfB));
    ADDImpl::settle(&b, itsClass, Enclosing(documentOfB ? documentOfB : documentOfA));
}
