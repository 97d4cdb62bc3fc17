// The types of grids, levels, sections and interior elevations say which annotations mark them. No view draws these;
// the types come with older documents, which had sizes in place of annotations.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/ElementType.h"

class GridAttributes : public ElementType {
    A_CLASS(GridAttributes)
public:
    using ElementType::ElementType;
    ElementId getFamilyTagId() const { return m_familyTagId; }
    void setFamilyTagId(ElementId id);

protected:
    GridAttributes() = default;

private:
    ElementId m_familyTagId;
};

class LevelAttributes : public ElementType {
    A_CLASS(LevelAttributes)
public:
    using ElementType::ElementType;
    ElementId getFamilyTagId() const { return m_familyTagId; }
    void setFamilyTagId(ElementId id);

protected:
    LevelAttributes() = default;

private:
    ElementId m_familyTagId;
};

class SectionAttributes : public ElementType {
    A_CLASS(SectionAttributes)
public:
    using ElementType::ElementType;
    ElementId getSectionTailFamilyTagId() const { return m_sectionTailFamilyTagId; }
    void setSectionTailFamilyTagId(ElementId id);

protected:
    SectionAttributes() = default;

private:
    ElementId m_sectionTailFamilyTagId;
};

class InteriorElevAttributes : public ElementType {
    A_CLASS(InteriorElevAttributes)
public:
    using ElementType::ElementType;
    ElementId getElevationSymbolId() const { return m_elevationSymbolId; }
    void setElevationSymbolId(ElementId id);

protected:
    InteriorElevAttributes() = default;

private:
    ElementId m_elevationSymbolId;
};

// What older documents had. An upgrade finds it among the notes of the document, by the ids of the types.
struct OldDatumBubble {
    double m_bubbleRadius = 0;     // 0: none
    ElementId m_bubbleCategoryId;  // of grids: the bubble's own category
};
struct OldSectionTail {
    double m_tailWidth = 0;
    double m_tailLength = 0;
};
struct OldElevationMark {
    int m_pointerShape = 0;  // 0: square, else a circle
    double m_width = 0;
    double m_arrowAngle = 0;
    bool m_isFilled = false;
    bool m_showsViewName = false;
    // 0 to 2: outside, from left to right; 3: inside
    int m_textPosition = 0;
    int m_viewNamePosition = 0;
    int m_referenceLabelPosition = 0;
};
template <class Old>
struct OldMarks {
    kvo::Map<ElementId, Old> byType;
};
