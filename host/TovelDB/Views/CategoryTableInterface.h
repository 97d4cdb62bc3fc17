// The categories of a document: what each kind of element is called, how it is drawn, what its types have in common.
// Built-in categories have fixed rows; subcategories are elements (CategoryElem).
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Views/ViewEnumerations.h"

#include <utility>

class ADocument;
class CategoryElem;
class FamilyBase;

// One category: built in, with a fixed row, or a subcategory, which is an element.
struct CategoryInfo {
    ElementId m_id;
    AString m_name;
    CategoryType::Enum m_type = CategoryType::Model;
    ElementId m_parentId;       // -1 for a top-level category
    ElementId m_tagCategoryId;  // the category of tags for its elements
    bool m_isRemovable = false;
    bool m_isCuttable = false;  // has a cut style besides the projection style
    int m_filter = 0;           // where the category is offered
};

class CategoryTableInterface {
public:
    explicit CategoryTableInterface(const ADocument* doc) : m_doc(doc) {}

    // Null for an unknown one. The row of a subcategory holds what was true when it was last asked for.
    const CategoryInfo* getCategoryInfo(ElementId categoryId) const;
    AString getCategoryName(ElementId categoryId) const;
    ElementId findCategory(const AString& name, ElementId parentId = ElementId()) const;
    Arr<ElementId> getSubcategories(ElementId parentId) const;
    // The style of a category for a style type (GStyleType); -1 without one.
    ElementId getGStyleId(ElementId categoryId, int styleType) const;
    ElementId getCategoryOfGStyle(ElementId styleId) const;

    // All built-in rows; the same for every document.
    static const kvo::Map<ElementId, CategoryInfo>& getBuiltInCategories();

private:
    const CategoryInfo* findBuiltInAncestor(const CategoryElem* element) const;

    const ADocument* m_doc;
    mutable kvo::Map<ElementId, CategoryInfo> m_subcategories;             // the rows that were asked for
    mutable kvo::Map<std::pair<ElementId, int>, ElementId> m_foundStyles;  // looked at again when asked for
};

bool isTagCategory(ElementId categoryId);
bool isFreeModelTagCategory(ElementId categoryId);  // of tags for elements of the model
ElementId getCategoryForTag(ElementId tagCategoryId);
ElementId getTagForCategory(ElementId categoryId);
const CategoryInfo* getCategoryInfo(const ADocument* doc, ElementId categoryId);

// The built-in parameters that a category gives to its elements (elementKind 0), or to its types (ElemOrSymbol).
Arr<ElementId> getCategoryParams(ElementId categoryId, int elementKind);
Arr<ElementId> getCategoryParamsForFamily(const FamilyBase* family, int selector, int elementKind = 0);
bool isCategoryParamForFamily(ElementId paramId, const FamilyBase* family, int selector, int elementKind);
bool isBuiltInParamEligibleForRemovalOnCategoryChange(int elementKind, ElementId paramId);
