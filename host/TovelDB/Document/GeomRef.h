// Refers to a face, edge, curve or curve end of an element, or to the whole element. It contains only ids, so it can be
// stored. A negative element id is a family member: the bitwise complement of its index.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class GNode;
class Trf;

class GeomRef {
    A_RECORD(GeomRef)
public:
    GeomRef() = default;
    explicit GeomRef(ElementId element, int geomTag = -1, bool inSymbol = false, int subTag = -1)
        : m_elementId(element), m_geomTag(geomTag), m_subTag(subTag), m_inSymbol(inSymbol) {}
    GeomRef(ElementId element, int geomTag, int subTag) : GeomRef(element, geomTag, false, subTag) {}

    ElementId getElementId() const { return m_elementId; }
    ElementId getElementIdIgnoreProtection() const { return m_elementId; }
    void setElementId(ElementId id) { m_elementId = id; }
    int getGeomTag() const { return m_geomTag; }  // -1: the whole element
    void setGeomTag(int tag) { m_geomTag = tag; }
    int getSubTag() const { return m_subTag; }  // 0 or 1: an end of the edge or curve; -1: all of it
    void setSubTag(int tag) { m_subTag = tag; }
    bool isInSymbol() const { return m_inSymbol; }  // the tag belongs to the instance's type
    void setInSymbol(bool inSymbol) { m_inSymbol = inSymbol; }
    bool isWholeElement() const { return m_geomTag == -1; }

    // Tags on the path to the geometry, such as that of its solid. Not needed to find it.
    const Arr<int>& getIntermediateTags() const { return m_intermediateTags; }
    void setIntermediateTags(const Arr<int>& tags) { m_intermediateTags = tags; }

    // For a linked document: this reference is the link itself, and the next one refers to an element in it.
    const GeomRef* getNextRef() const { return m_next.empty() ? nullptr : &m_next[0]; }
    void setNextGRef(const GeomRef* next);
    ElementId getForeignElementId() const { return ElementId(m_foreignId); }
    void setForeignElementId(ElementId id) { m_foreignId = id.getInt(); }

    int compare(const GeomRef& other) const;  // total order, by element first
    friend bool operator==(const GeomRef& a, const GeomRef& b) { return a.compare(b) == 0; }
    friend bool operator<(const GeomRef& a, const GeomRef& b) { return a.compare(b) < 0; }

private:
    ElementId m_elementId;
    int m_geomTag = -1;
    int m_subTag = -1;
    bool m_inSymbol = false;
    Arr<int> m_intermediateTags;
    Arr<GeomRef> m_next;   // zero or one
    int m_foreignId = -1;  // a plain number, because ids of other documents must not be remapped
};

// The referenced face, edge or curve of the element; null if it no longer exists. Geometry that an instance displays
// from its type is in the type's coordinates, and `trf` maps it to the model; otherwise `trf` is the identity.
const GNode* getGNodeFromGeomRef(const Element* element, const GeomRef& ref, Trf* trf = nullptr, bool* hasTrf = nullptr,
                                 Err* err = nullptr, bool = false);
