// The types of grids, levels and sections say which annotations stand at the ends of their lines. No view draws these yet;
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

// What older documents had. An upgrade finds it among the notes of the document, by the ids of the types.
struct OldDatumBubble {
    double m_bubbleRadius = 0;      // 0: none
    ElementId m_bubbleCategoryId;  // of grids: the bubble's own category
};
struct OldSectionTail {
    double m_tailWidth = 0;
    double m_tailLength = 0;
};
template <class Old>
struct OldMarks {
    kvo::Map<ElementId, Old> byType;
};
