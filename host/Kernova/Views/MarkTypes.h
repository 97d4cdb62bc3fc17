// The types of grids, levels, sections and interior elevations say which annotations mark them. Views draw those of
// grids and levels. Older documents had sizes in place of annotations.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/ElementType.h"

// Keeps its mark in use, and stays without one when that goes.
class MarkedType : public ElementType {
public:
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    using ElementType::ElementType;
    MarkedType() = default;
    virtual ElementId& getMark() = 0;
};

class GridAttributes : public MarkedType {
    A_CLASS(GridAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getFamilyTagId() const { return m_familyTagId; }
    void setFamilyTagId(ElementId id);

protected:
    GridAttributes() = default;
    ElementId& getMark() override { return m_familyTagId; }

private:
    ElementId m_familyTagId;
};

class LevelAttributes : public MarkedType {
    A_CLASS(LevelAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getFamilyTagId() const { return m_familyTagId; }
    void setFamilyTagId(ElementId id);

protected:
    LevelAttributes() = default;
    ElementId& getMark() override { return m_familyTagId; }

private:
    ElementId m_familyTagId;
};

class SectionAttributes : public MarkedType {
    A_CLASS(SectionAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getSectionTailFamilyTagId() const { return m_sectionTailFamilyTagId; }
    void setSectionTailFamilyTagId(ElementId id);

protected:
    SectionAttributes() = default;
    ElementId& getMark() override { return m_sectionTailFamilyTagId; }

private:
    ElementId m_sectionTailFamilyTagId;
};

class InteriorElevAttributes : public MarkedType {
    A_CLASS(InteriorElevAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getElevationSymbolId() const { return m_elevationSymbolId; }
    void setElevationSymbolId(ElementId id);

protected:
    InteriorElevAttributes() = default;
    ElementId& getMark() override { return m_elevationSymbolId; }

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
