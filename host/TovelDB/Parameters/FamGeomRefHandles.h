// The offsets by which faces of an in-place family's content were dragged, one per geometry reference. References use
// member indices in the form of negative ids (~index), so that they are valid for every copy of the family.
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
    bool getHandle(const GeomRef& ref, double* offset) const;  // false if there is none
    void setHandle(const GeomRef& ref, double offset);
    const kvo::Map<GeomRef, double>& getHandles() const { return m_offsets; }

    // Whether the references are the same and the offsets equal within kVecTolerance.
    bool isEqual(const FamGeomRefHandles& other) const;

    // The direction in which the handle moves, as a unit vector: the normal of the plane it refers to.
    static Err evalGeomRefHandle(const ADocument* doc, const GeomRef& ref, XYZ* direction);

    // If `parents` is given, adds the elements referred to by positive ids. If `isDeleted` is given, returns whether
    // one of them is deleted.
    bool addDeletionParentsOrCheck(kvo::Set<ElementId>* parents, const kvo::Closure1<ElementId, bool>* isDeleted) const;
    void updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);
    // Removes the handles of deleted members.
    void cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex);
    // For handles from old files, which refer to members by id or by -index.
    void replaceElementIds(const kvo::Closure1<ElementId, ElementId>& newId);

    void dump(ADumpContext& out) const;

private:
    kvo::Map<GeomRef, double> m_offsets;
};

// Iterates over the handles in the order of their references.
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
