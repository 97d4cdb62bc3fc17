// Elements among which a number or a name is given once: those of a category, or their types.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

class ADocument;

class NameEquivalenceClass {
public:
    NameEquivalenceClass(ElementId categoryId, int elementKind)
        : m_categoryId(categoryId), m_elementKind(elementKind) {}
    ElementId getCategoryId() const { return m_categoryId; }
    int getElementKind() const { return m_elementKind; }  // 0: elements; an ElemOrSymbol otherwise

private:
    ElementId m_categoryId;
    int m_elementKind;
};

// The next number given by itself follows this one. Not built yet: nothing is remembered.
void setLastItemNumber(ADocument* doc, const NameEquivalenceClass& among, ElementId paramId, const AString& number);
