// The line style of a category, either in projection or where it is cut.
#pragma once

#include "TovelDB/Document/NamedStyleElem.h"

// The category and the style type are fixed by the public constructor and have no setters here,
// while material, line pattern, colour and weight can be changed later.
class GStyleElem : public NamedStyleElem {
    A_CLASS(GStyleElem)
public:
    GStyleElem(ADocument* doc, ElementId styledCategoryId, int styleType);
    ElementId getStyledCategoryId() const { return m_styledCategoryId; }
    int getStyleType() const { return m_styleType; }  // GStyleType
    ElementId getMaterialId() const { return m_materialId; }
    void setMaterialId(ElementId id);
    void setLinePatternId(ElementId id);
    int getColor() const { return m_color; }
    void setColor(int color);
    int getLineWeight() const { return m_lineWeight; }
    void setLineWeight(int weight);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    // Leaves the style type at 1, the colour at 0 and the weight at 1. It is protected, so outside
    // code has to name a category and a style type.
    GStyleElem() = default;

private:
    ElementId m_styledCategoryId;
    int m_styleType = 1;
    ElementId m_materialId;
    ElementId m_linePatternId;
    int m_color = 0;
    int m_lineWeight = 1;
};
