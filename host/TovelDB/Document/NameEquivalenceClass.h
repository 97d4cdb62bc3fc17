// Elements among which a number or name must be unique: those of a category, or their types.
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

// The next automatic number will follow this one. `paramId` is the parameter that holds the number; -1 for the name.
void setLastItemNumber(ADocument* doc, const NameEquivalenceClass& among, ElementId paramId, const AString& number);
// The first free number after the last one, or starting with `first`: "Level 2" is followed by "Level 3", "A" by "B".
AString getNewItemNumber(ADocument* doc, const NameEquivalenceClass& among, const AString& first,
                         ElementId paramId = ElementId());
