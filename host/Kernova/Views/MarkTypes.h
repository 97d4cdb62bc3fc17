// The types of grids, levels, sections, views on sheets and interior elevations say which annotations mark them. Views
// draw all but the last. Older documents had sizes in place of annotations.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ElementType.h"

class DBView;
class GRep;

// Draws the annotation, turned in the view, with the values of the element in its labels. False without one. A line
// that leads there ends where it begins.
bool addMark(ElementId markId, const Element& marked, const DBView& view, double angle, GRep* graphics, XYZ* end,
             const XYZ& wayOfLine = XYZ());

// Keeps its marks in use, and stays without one when that goes.
class MarkedType : public ElementType {
public:
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    using ElementType::ElementType;
    MarkedType() = default;
    virtual Arr<ElementId*> getMarks() = 0;
};

class GridAttributes : public MarkedType {
    A_CLASS(GridAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getFamilyTagId() const { return m_familyTagId; }
    void setFamilyTagId(ElementId id);

protected:
    GridAttributes() = default;
    Arr<ElementId*> getMarks() override { return {&m_familyTagId}; }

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
    Arr<ElementId*> getMarks() override { return {&m_familyTagId}; }

private:
    ElementId m_familyTagId;
};

class SectionAttributes : public MarkedType {
    A_CLASS(SectionAttributes)
public:
    using MarkedType::MarkedType;
    // Drawn for a section that looks up the sheet. Where there is a tail, the head stands at the right end only.
    ElementId getSectionHeadFamilyTagId() const { return m_sectionHeadFamilyTagId; }
    void setSectionHeadFamilyTagId(ElementId id);
    ElementId getSectionTailFamilyTagId() const { return m_sectionTailFamilyTagId; }
    void setSectionTailFamilyTagId(ElementId id);

protected:
    SectionAttributes() = default;
    Arr<ElementId*> getMarks() override { return {&m_sectionHeadFamilyTagId, &m_sectionTailFamilyTagId}; }

private:
    ElementId m_sectionHeadFamilyTagId;
    ElementId m_sectionTailFamilyTagId;
};

// Of the places of views on sheets.
class ViewportAttributes : public MarkedType {
    A_CLASS(ViewportAttributes)
public:
    ViewportAttributes(ADocument* doc, const AString& name, ElementId labelTypeId);
    ElementId getLabelTypeId() const { return m_labelTypeId; }  // -1 for a plain title

protected:
    ViewportAttributes() = default;
    Arr<ElementId*> getMarks() override { return {&m_labelTypeId}; }

private:
    ElementId m_labelTypeId;
};

class InteriorElevAttributes : public MarkedType {
    A_CLASS(InteriorElevAttributes)
public:
    using MarkedType::MarkedType;
    ElementId getElevationSymbolId() const { return m_elevationSymbolId; }
    void setElevationSymbolId(ElementId id);

protected:
    InteriorElevAttributes() = default;
    Arr<ElementId*> getMarks() override { return {&m_elevationSymbolId}; }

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
