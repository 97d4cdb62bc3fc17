// Visits the stored fields of an object and of everything in it. Used for tasks that affect certain values wherever
// they are, such as collecting and remapping ids.
//
//     struct IdCollector : SpecificFieldTypeVisitor<ElementId> {
//         kvo::Set<ElementId> ids;
//         bool visitValue(ElementId& id) override { ids.insert(id); return false; }
//     };
#pragma once

#include "Ostrel/ADDTable.h"

struct StructureVisitingOptions {
    bool readOnly = false;  // the visitor changes nothing, so shared content needn't be copied
};

class StructureVisitor {
public:
    virtual ~StructureVisitor() = default;
    // The type of the values to visit; null for all.
    virtual const FieldType* getVisitedType() const { return nullptr; }
    // Returns whether the value was changed.
    virtual bool visitField(void* value, const FieldType& type) = 0;
};

// Visits values of a single type. Classes that can't contain any are skipped.
template <class T>
class SpecificFieldTypeVisitor : public StructureVisitor {
public:
    virtual bool visitValue(T& value) = 0;

    const FieldType* getVisitedType() const final { return &fieldTypeOf<T>(); }
    bool visitField(void* value, const FieldType&) final { return visitValue(*static_cast<T*>(value)); }
};

// Visits base classes first, then fields in the order of the table; sets and maps in ascending order. Returns whether
// anything was changed. If keys change, the set or map is rebuilt; if two keys of a map become equal, the entry with
// the lower old key is kept. Changed objects are notified through fieldsReplaced_.
bool visitModelInMemory(AObject& object, StructureVisitor& visitor, const StructureVisitingOptions& options = {});
bool visitModelInMemory(void* object, const ARuntimeClass* itsClass, StructureVisitor& visitor,
                        const StructureVisitingOptions& options = {});
void visitModelInMemory(const AObject& object, StructureVisitor& visitor);  // read-only

// A single traversal, passed on to the field types of contained values.
class FieldVisit {
public:
    // `document` contains the visited object, or is null. Shared content is copied for it.
    FieldVisit(StructureVisitor& visitor, const StructureVisitingOptions& options, AObject* document)
        : m_visitor(visitor), m_wanted(visitor.getVisitedType()), m_options(options), m_document(document) {}

    template <class T>
    bool value(T& value) {
        return this->value(&value, fieldTypeOf<T>());
    }
    bool value(void* value, const FieldType& type);
    bool object(void* object, const ARuntimeClass* itsClass);
    // Whether a value of the type, or an object of the class, can contain anything to visit.
    bool concerns(const FieldType& type) const {
        return !m_wanted || type.isSameAs(*m_wanted) || type.mayHold(*m_wanted);
    }
    bool concerns(const ARuntimeClass* itsClass) const;
    bool isReadOnly() const { return m_options.readOnly; }
    Enclosing getSurroundings() const { return Enclosing(m_document); }

private:
    bool levels(void* object, const ARuntimeClass* level);

    StructureVisitor& m_visitor;
    const FieldType* m_wanted;
    StructureVisitingOptions m_options;
    AObject* m_document;
    int m_depth = 0;
};
