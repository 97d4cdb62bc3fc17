// The categories of a document: names, styles and common parameters of each kind of element. Built-in categories are in
// a fixed table; subcategories are elements (CategoryElem).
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

// Describes a built-in category or a subcategory.
struct CategoryInfo {
    ElementId m_id;
    AString m_name;
    CategoryType::Enum m_type = CategoryType::Model;
    ElementId m_parentId;       // -1 for a top-level category
    ElementId m_tagCategoryId;  // for tags of its elements
    bool m_isRemovable = false;
    bool m_isCuttable = false;  // has a cut style in addition to the projection style
    int m_filter = 0;           // bits that control where the category is listed
};

class CategoryTableInterface {
public:
    explicit CategoryTableInterface(const ADocument* doc) : m_doc(doc) {}

    // Null for an unknown category. Data of subcategories is as of the last call.
    const CategoryInfo* getCategoryInfo(ElementId categoryId) const;
    AString getCategoryName(ElementId categoryId) const;
    ElementId findCategory(const AString& name, ElementId parentId = ElementId()) const;
    Arr<ElementId> getSubcategories(ElementId parentId) const;
    // The category's style of the given type (GStyleType); -1 if there is none.
    ElementId getGStyleId(ElementId categoryId, int styleType) const;
    ElementId getCategoryOfGStyle(ElementId styleId) const;

    // The built-in categories, which are the same for every document.
    static const kvo::Map<ElementId, CategoryInfo>& getBuiltInCategories();

private:
    const CategoryInfo* findBuiltInAncestor(const CategoryElem* element) const;

    const ADocument* m_doc;
    mutable kvo::Map<ElementId, CategoryInfo> m_subcategories;             // those requested so far
    mutable kvo::Map<std::pair<ElementId, int>, ElementId> m_foundStyles;  // verified on each use
};

bool isTagCategory(ElementId categoryId);
bool isFreeModelTagCategory(ElementId categoryId);  // for tags of model elements
ElementId getCategoryForTag(ElementId tagCategoryId);
ElementId getTagForCategory(ElementId categoryId);
const CategoryInfo* getCategoryInfo(const ADocument* doc, ElementId categoryId);

// The built-in parameters that a category defines for its instances (elementKind 0) or its types (ElemOrSymbol).
Arr<ElementId> getCategoryParams(ElementId categoryId, int elementKind);
Arr<ElementId> getCategoryParamsForFamily(const FamilyBase* family, int selector, int elementKind = 0);
bool isCategoryParamForFamily(ElementId paramId, const FamilyBase* family, int selector, int elementKind);
bool isBuiltInParamEligibleForRemovalOnCategoryChange(int elementKind, ElementId paramId);
