// A subcategory. Belongs to the family that has added it, if any.
#pragma once

#include "TovelDB/Document/NamedStyleElem.h"

class CategoryElem : public NamedStyleElem {
    A_CLASS(CategoryElem)
public:
    CategoryElem(ADocument* doc, const AString& name, ElementId parentCategoryId);
    ElementId getParentCategoryId() const { return m_parentCategoryId; }

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    CategoryElem() = default;

private:
    ElementId m_parentCategoryId;
};
