// Walks through the stored fields of an object and everything in it, for all work that concerns values wherever they
// stand: collecting and remapping ids, pointing at another document.
//
//     struct IdCollector : SpecificFieldTypeVisitor<ElementId> {
//         kvo::Set<ElementId> ids;
//         bool visitValue(ElementId& id) override { ids.insert(id); return false; }
//     };
#pragma once

#include "Ostrel/ADDTable.h"

struct StructureVisitingOptions {
    bool readOnly = false;  // the visitor changes nothing, so shared content need not be copied for it
};

class StructureVisitor {
public:
    virtual ~StructureVisitor() = default;
    // The type of the values to visit; null for all.
    virtual const FieldType* getVisitedType() const { return nullptr; }
    // Returns whether it changed the value.
    virtual bool visitField(void* value, const FieldType& type) = 0;
};

// Visits the values of one type only. Classes that cannot hold any are passed over.
template <class T>
class SpecificFieldTypeVisitor : public StructureVisitor {
public:
    virtual bool visitValue(T& value) = 0;

    const FieldType* getVisitedType() const final { return &fieldTypeOf<T>(); }
    bool visitField(void* value, const FieldType&) final { return visitValue(*static_cast<T*>(value)); }
};

// Base fields first, then in the order of the table, collections ascending. Returns whether anything changed. When keys
// change, their set or map is built again; if two keys of a map become equal, the entry of the lower old key stays.
// Objects in which something changed are notified by fieldsReplaced_.
bool visitModelInMemory(AObject& object, StructureVisitor& visitor, const StructureVisitingOptions& options = {});
bool visitModelInMemory(void* object, const ARuntimeClass* itsClass, StructureVisitor& visitor,
                        const StructureVisitingOptions& options = {});
void visitModelInMemory(const AObject& object, StructureVisitor& visitor);  // only reading

// One walk; field types hand what they hold to it.
class FieldVisit {
public:
    // The document is the one that holds the visited object, if any: shared content is copied for it.
    FieldVisit(StructureVisitor& visitor, const StructureVisitingOptions& options, AObject* document)
        : m_visitor(visitor), m_wanted(visitor.getVisitedType()), m_options(options), m_document(document) {}

    template <class T>
    bool value(T& value) {
        return this->value(&value, fieldTypeOf<T>());
    }
    bool value(void* value, const FieldType& type);
    bool object(void* object, const ARuntimeClass* itsClass);
    // Whether something in a value of the type, or in an object of the class, is to be visited.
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
