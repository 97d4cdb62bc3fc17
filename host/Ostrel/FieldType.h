// Defines how values of a C++ type are stored, copied, swapped and visited. There is one constant FieldType for each
// type that a stored field can have. fieldTypeOf<T>() finds it and causes a compiler error for types that can't be
// stored.
//
// A value class that stores itself specialises FieldSerialiser next to its declaration.
#pragma once

#include "Ostrel/AObject.h"

#include <cstddef>

class FieldVisit;
class ObjectReader;
class ObjectWriter;

// The objects that contain a value, from the innermost outwards, and finally the document.
class Enclosing {
public:
    // For an object that isn't part of another one: its document, or null.
    explicit Enclosing(AObject* document);
    // Throws InternalException if objects are nested too deeply, which happens in cycles.
    Enclosing(const Enclosing& outer, void* object, const ARuntimeClass* itsClass);

    // The nearest object of the class; null if there is none.
    void* find(const ARuntimeClass* wanted) const;
    bool isInDocument() const { return m_isInDocument; }

    static constexpr int kMaxDepth = 2000;

private:
    const Enclosing* m_outer = nullptr;
    void* m_object;
    const ARuntimeClass* m_class;
    int m_depth = 0;
    bool m_isInDocument;
};

class FieldType {
public:
    // As reported to observers of field properties: data type, kind of pointer and kind of collection.
    enum DataType : int { Bool = 1, Int = 4, Double = 7, Object = 14 };
    enum PointerType : int { NoPointer = 0, Owned = 1, Outward = 3 };
    enum CollectionType : int { NoCollection = 0, FixedSize = 1, Collection = 5 };
    struct Codes {
        int data = Object;
        int pointer = NoPointer;
        int collection = NoCollection;
    };

    constexpr explicit FieldType(Codes codes) : m_codes(codes) {}
    FieldType(const FieldType&) = delete;
    const Codes& getCodes() const { return m_codes; }
    // The class of the value or of the object that it points to; null for simple values.
    virtual const ARuntimeClass* getValueClass() const { return nullptr; }
    // Outward pointers are not written, because they follow from the position of the object.
    bool isWritten() const { return m_codes.pointer != Outward; }

    virtual void write(const void* value, ObjectWriter& out) const = 0;
    virtual void read(void* value, ObjectReader& in) const = 0;
    virtual void copy(void* to, const void* from, const Enclosing& around) const = 0;
    virtual void swap(void* a, void* b) const = 0;
    // Restores outward pointers and notifies contained objects that their fields were replaced, inner ones first.
    virtual void settle(void* /*value*/, const Enclosing& /*around*/) const {}
    virtual bool needsSettling() const { return false; }
    // Visits the values inside this one. Returns whether anything was changed.
    virtual bool visitInside(void* /*value*/, FieldVisit& /*visit*/) const { return false; }
    // Whether it can contain a value of the other type; true if that depends on the actual object.
    virtual bool mayHold(const FieldType& /*inner*/) const { return false; }
    bool isSameAs(const FieldType& other) const;
    // Whether the classes of contained values match their definition in the source that stores them
    // (VerifyFieldProperties.h).
    virtual bool verify() const { return true; }

private:
    Codes m_codes;
};

// Operations on whole objects, level by level. Shared by field types and object operations.
namespace ADDImpl {
// The class of an object. Throws InternalException if it belongs to a subclass without A_CLASS.
const ARuntimeClass* checkedClass(const AObject& object);
// A new object of the same class with the same fields; null for an abstract class.
void* copyOf(const AObject& object);
void* copyOf(const void* object, const ARuntimeClass* itsClass, const Enclosing& around);
void copyFields(void* to, const void* from, const ARuntimeClass* itsClass, const Enclosing& around);
void exchangeFields(void* a, void* b, const ARuntimeClass* itsClass);
void settle(void* object, const ARuntimeClass* itsClass, const Enclosing& around);
[[noreturn]] void failNestedTooDeep();
}  // namespace ADDImpl
