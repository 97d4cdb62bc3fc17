// Differences between a view and the document's styles: the fill of cut elements, and categories without any fill.
#pragma once

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

struct CutFill {
    A_RECORD(CutFill)
public:
    ElementId m_patternId;     // if invalid, the pattern of the material is used
    int m_color = 0;           // of the pattern, 0x00BBGGRR
    ElementId m_materialId{};  // if invalid, the element's material is used

    bool isEmpty() const { return !m_patternId.isValid() && !m_materialId.isValid(); }
};

class GraphicOverrides {
    A_RECORD(GraphicOverrides)
public:
    // styleType: a GStyleType.
    bool isFillHidden(ElementId categoryId, int styleType) const;
    void setFillHidden(ElementId categoryId, int styleType, bool hidden);
    const CutFill* getCutFill(ElementId categoryId) const;       // null if there is no override
    void setCutFill(ElementId categoryId, const CutFill& fill);  // an empty one removes the override

    // Called by the view that owns the overrides.
    void addReferenced(kvo::Set<ElementId>* ids) const;
    void updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);

private:
    kvo::Map<ElementId, int> m_hiddenFills;   // one bit per style type
    kvo::Map<ElementId, CutFill> m_cutFills;  // by category
};
