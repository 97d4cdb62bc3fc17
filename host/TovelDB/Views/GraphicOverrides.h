// What a view draws differently from the document's styles: how it fills what it cuts of a category, and which
// categories it leaves without their fill.
#pragma once

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

struct CutFill {
    A_RECORD(CutFill)
public:
    ElementId m_patternId;   // without one, that of the material
    int m_color = 0;         // of the pattern, 0x00BBGGRR
    ElementId m_materialId;  // without one, what the element is made of

    bool isEmpty() const { return !m_patternId.isValid() && !m_materialId.isValid(); }
};

class GraphicOverrides {
    A_RECORD(GraphicOverrides)
public:
    // styleType: a GStyleType.
    bool isFillHidden(ElementId categoryId, int styleType) const;
    void setFillHidden(ElementId categoryId, int styleType, bool hidden);
    const CutFill* getCutFill(ElementId categoryId) const;       // null: as the materials say
    void setCutFill(ElementId categoryId, const CutFill& fill);  // an empty one takes it away

    // For the view that they belong to.
    void addReferenced(kvo::Set<ElementId>* ids) const;
    void updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);

private:
    kvo::Map<ElementId, int> m_hiddenFills;   // a bit for each style type
    kvo::Map<ElementId, CutFill> m_cutFills;  // by category
};
