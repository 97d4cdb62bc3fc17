// How values of one C++ type are stored, copied, exchanged and visited. There is one constant FieldType for each type
// that a stored field can have; fieldTypeOf<T>() finds it, and refuses at compile time what cannot be stored.
//
// A value class that knows better how to store itself specialises FieldSerialiser, beside its declaration.
#pragma once

#include "Ostrel/AObject.h"

#include <cstddef>

class FieldVisit;
class ObjectReader;
class ObjectWriter;

// Where a value is: the objects around it, from the nearest outwards, and last the document.
class Enclosing {
public:
    // The document, or nothing, around an object that is no part of another.
    explicit Enclosing(AObject* document);
    // Throws InternalException when objects nest too deep, as they do in a cycle.
    Enclosing(const Enclosing& outer, void* object, const ARuntimeClass* itsClass);

    // The nearest object of the class; null when there is none.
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
    // As the observers of field properties know them: data type, kind of pointer and kind of collection.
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
    // The class of the value or of what it points at; null for simple values.
    virtual const ARuntimeClass* getValueClass() const { return nullptr; }
    // Pointers outwards are not written: they follow from where the object is.
    bool isWritten() const { return m_codes.pointer != Outward; }

    virtual void write(const void* value, ObjectWriter& out) const = 0;
    virtual void read(void* value, ObjectReader& in) const = 0;
    virtual void copy(void* to, const void* from, const Enclosing& around) const = 0;
    virtual void swap(void* a, void* b) const = 0;
    // Sets outward pointers again and tells the objects inside that their fields were replaced, inner ones first.
    virtual void settle(void* /*value*/, const Enclosing& /*around*/) const {}
    virtual bool needsSettling() const { return false; }
    // Visits what is inside a value, and returns whether anything changed.
    virtual bool visitInside(void* /*value*/, FieldVisit& /*visit*/) const { return false; }
    // Whether a value of the other type can be inside; true when only the object at hand can tell.
    virtual bool mayHold(const FieldType& /*inner*/) const { return false; }
    bool isSameAs(const FieldType& other) const;
    // Whether the classes of the values inside are as the source that stores them sees them (VerifyFieldProperties.h).
    virtual bool verify() const { return true; }

private:
    Codes m_codes;
};

// The work on whole objects, level by level, that field types and object operations share.
namespace ADDImpl {
// The class of an object; throws InternalException when the object belongs to a subclass that lacks A_CLASS.
const ARuntimeClass* checkedClass(const AObject& object);
// A new object of the same class with the same fields; null for an abstract class.
void* copyOf(const AObject& object);
void* copyOf(const void* object, const ARuntimeClass* itsClass, const Enclosing& around);
void copyFields(void* to, const void* from, const ARuntimeClass* itsClass, const Enclosing& around);
void exchangeFields(void* a, void* b, const ARuntimeClass* itsClass);
void settle(void* object, const ARuntimeClass* itsClass, const Enclosing& around);
[[noreturn]] void failNestedTooDeep();
}  // namespace ADDImpl
