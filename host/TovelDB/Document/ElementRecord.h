// The data that filters can read without accessing the element itself.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class ARuntimeClass;
class Element;

class ElementRecord {
public:
    ElementRecord(const ADocument* doc, const Element* element) : m_doc(doc), m_element(element) {}

    ElementId getId() const;
    ElementId getCategoryId() const;
    ElementId getFamilyId() const;
    bool isOfType(const ARuntimeClass* elementClass) const;
    // Whether it is in a family other than the document's owner family.
    bool isFromNonOwnerFamily_() const;
    bool isCurveDriven() const;

    const ADocument* getDocument() const { return m_doc; }
    const Element* getElement() const { return m_element; }

private:
    const ADocument* m_doc;
    const Element* m_element;
};
