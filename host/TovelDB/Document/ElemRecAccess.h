// The record of an element: what iterators and filters can read without the element itself. All values are null or
// invalid if the element doesn't exist.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class ARuntimeClass;
class Element;
class GRep;
class Outline;

class ElemRecAccess {
public:
    ElemRecAccess(const ADocument* doc, ElementId id);
    explicit ElemRecAccess(const Element* element);

    ElementId id() const { return m_id; }
    bool isElementValid() const { return m_element != nullptr; }
    explicit operator bool() const { return isElementValid(); }
    const Element* getElement() const { return m_element; }
    Element* getElementFW() const { return m_element; }
    const ADocument* getDocument() const { return m_doc; }
    bool isElementKindOf(const ARuntimeClass* elementClass) const;

    ElementId categoryId() const;
    ElementId familyId() const;
    ElementId unplacedOwnerId() const;
    ElementId getDesignOptionId() const;
    bool isTransient() const;
    bool isSlaveSymbol() const;
    const GRep* getGRep() const;
    bool getBBox(Outline* box) const;
    bool grepObjectTypeIsModel() const;
    void getChildren(Arr<ElementId>* ids) const;  // elements that are deleted with this one, in ascending order

private:
    const ADocument* m_doc;
    ElementId m_id;
    Element* m_element;
};
