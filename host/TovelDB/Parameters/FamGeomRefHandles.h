// How far the faces of an in-place family's content may be pulled: one offset for each geometry reference. The content
// is named by member index, as the negative id ~index, so that the handles fit every copy of the family.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class ADumpContext;
class ElementId;
class XYZ;

class FamGeomRefHandles : public AObject {
    A_CLASS(FamGeomRefHandles)
public:
    bool isEmpty() const { return m_offsets.empty(); }
    void clear() { m_offsets.clear(); }
    bool getHandle(const GeomRef& ref, double* offset) const;  // false when there is none
    void setHandle(const GeomRef& ref, double offset);
    const kvo::Map<GeomRef, double>& getHandles() const { return m_offsets; }

    // Same references, offsets within kVecTolerance.
    bool isEqual(const FamGeomRefHandles& other) const;

    // The unit direction in which the handle moves: the normal of the plane that it refers to.
    static Err evalGeomRefHandle(const ADocument* doc, const GeomRef& ref, XYZ* direction);

    // With a set: adds the elements named by positive ids. With the predicate: whether one of them is deleted.
    bool addDeletionParentsOrCheck(kvo::Set<ElementId>* parents, const kvo::Closure1<ElementId, bool>* isDeleted) const;
    void updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);
    // Drops the handles of members that are gone.
    void cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex);
    // For handles of old files, which name members by id or by -index.
    void replaceElementIds(const kvo::Closure1<ElementId, ElementId>& newId);

    void dump(ADumpContext& out) const;

private:
    kvo::Map<GeomRef, double> m_offsets;
};

// Walks the handles in order of their references.
class FamGeomRefHandlesConstIter {
public:
    explicit FamGeomRefHandlesConstIter(const FamGeomRefHandles& handles)
        : m_it(handles.getHandles().begin()), m_end(handles.getHandles().end()) {}
    bool atEnd() const { return m_it == m_end; }
    void next() { ++m_it; }
    const GeomRef& getGeomRef() const { return m_it->first; }
    double getOffset() const { return m_it->second; }

private:
    kvo::Map<GeomRef, double>::const_iterator m_it;
    kvo::Map<GeomRef, double>::const_iterator m_end;
};
