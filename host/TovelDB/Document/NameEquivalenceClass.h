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
    int getElementKind() const { return m_elementKind; }  // 1: elements, 2: types

private:
    ElementId m_categoryId;
    int m_elementKind;
};

// The next number given by itself follows this one. The parameter holds it; -1 stands for the name.
void setLastItemNumber(ADocument* doc, const NameEquivalenceClass& among, ElementId paramId, const AString& number);
// The first free one after the last, or from the given one on: behind "Level 2" comes "Level 3", behind "A" comes "B".
AString getNewItemNumber(ADocument* doc, const NameEquivalenceClass& among, const AString& first,
                         ElementId paramId = ElementId());
