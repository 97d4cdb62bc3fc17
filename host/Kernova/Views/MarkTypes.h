// The types of grids, levels, sections, viewports and interior elevations define which annotations mark them. Views
// draw all of these except the last. Older documents stored sizes instead of annotations.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ElementType.h"

class DBView;
class GRep;

// Draws the annotation, aligned to the view, with the element's values in its labels. False if there is none. A line
// that leads to the mark ends at its edge.
bool addMark(ElementId markId, const Element& marked, const DBView& view, double angle, GRep* graphics, XYZ* end,
             const XYZ& wayOfLine = XYZ());

// Keeps its marks from being purged. If a mark is deleted, the type simply has none.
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
    // For a section that looks up the sheet. If there is a tail, the head is only drawn at the right end.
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

// The type of viewports on sheets.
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

// Data of older documents. The upgrade finds it in the document's upgrade notes, by type id.
struct OldDatumBubble {
    double m_bubbleRadius = 0;     // 0: none
    ElementId m_bubbleCategoryId;  // the category of a grid's bubble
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
