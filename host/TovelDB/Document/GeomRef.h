// Names a face, an edge, a curve or an end of one on an element, or the element as a whole. It holds ids only, so it
// can be stored. A negative element id is a family member: its index with all bits turned.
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
    bool isInSymbol() const { return m_inSymbol; }  // the tag is one of the instance's type
    void setInSymbol(bool inSymbol) { m_inSymbol = inSymbol; }
    bool isWholeElement() const { return m_geomTag == -1; }

    // Tags on the way to the geometry, such as that of its solid. Not needed to find it.
    const Arr<int>& getIntermediateTags() const { return m_intermediateTags; }
    void setIntermediateTags(const Arr<int>& tags) { m_intermediateTags = tags; }

    // In a linked document: the link's own reference comes first, and the next one names an element there.
    const GeomRef* getNextRef() const { return m_next.empty() ? nullptr : &m_next[0]; }
    void setNextGRef(const GeomRef* next);
    ElementId getForeignElementId() const { return ElementId(m_foreignId); }
    void setForeignElementId(ElementId id) { m_foreignId = id.getInt(); }

    int compare(const GeomRef& other) const;  // a total order, the element first
    friend bool operator==(const GeomRef& a, const GeomRef& b) { return a.compare(b) == 0; }
    friend bool operator<(const GeomRef& a, const GeomRef& b) { return a.compare(b) < 0; }

private:
    ElementId m_elementId;
    int m_geomTag = -1;
    int m_subTag = -1;
    bool m_inSymbol = false;
    Arr<int> m_intermediateTags;
    Arr<GeomRef> m_next;   // none or one
    int m_foreignId = -1;  // a plain number: ids of another document are never remapped here
};

// The face, edge or curve that a reference to the element names; null when it is gone. What an instance shows of its
// type is in the type's coordinates, and the transform leads from there to the model's; otherwise it is the
// identity.
const GNode* getGNodeFromGeomRef(const Element* element, const GeomRef& ref, Trf* trf = nullptr, bool* hasTrf = nullptr,
                                 Err* err = nullptr, bool = false);
