// The categories, styles and patterns of a document.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Enumerations.h"

class ADocument;
class CategoryElem;
class FamilyBase;
class FillPatternElement;
class LinePatternElement;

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

    const CategoryInfo* getCategoryInfo(ElementId categoryId) const;  // null for an unknown one
    AString getCategoryName(ElementId categoryId) const;
    ElementId findCategory(const AString& name, ElementId parentId = ElementId()) const;
    Arr<ElementId> getSubcategories(ElementId parentId) const;
    // The style of a category for a style type (GStyleType); -1 without one.
    ElementId getGStyleId(ElementId categoryId, int styleType) const;
    ElementId getCategoryOfGStyle(ElementId styleId) const;

    // All built-in rows; the same for every document.
    static const kvo::Map<ElementId, CategoryInfo>& getBuiltInCategories();

private:
    const ADocument* m_doc;
    mutable CategoryInfo m_elementRow;  // the row of the subcategory that was asked for last
};

class FillPatternTable {
public:
    explicit FillPatternTable(const ADocument* doc) : m_doc(doc) {}
    const FillPatternElement* getPattern(ElementId patternId) const;
    ElementId getSolidFillId() const;
    ElementId findByName(const AString& name) const;

private:
    const ADocument* m_doc;
};

// The tile patterns that a document offers besides its elements: there are none.
class TilePatternTableInterface {
public:
    void getPatternIds(kvo::Set<ElementId>* ids) const { ids->clear(); }
};

class StyleSettings {
public:
    explicit StyleSettings(const ADocument* doc) : m_categories(doc), m_fillPatterns(doc) {}
    CategoryTableInterface* getCategoryTable() { return &m_categories; }
    const CategoryTableInterface* getCategoryTable() const { return &m_categories; }
    FillPatternTable* getFillPatternTable() { return &m_fillPatterns; }
    const FillPatternTable* getFillPatternTable() const { return &m_fillPatterns; }
    const TilePatternTableInterface* getTilePatternTable() const { return &m_tilePatterns; }

private:
    CategoryTableInterface m_categories;
    FillPatternTable m_fillPatterns;
    TilePatternTableInterface m_tilePatterns;
};

// Gives a new document its styles, solid patterns and units.
void initStyleSettings(ADocument* doc, UnitSystem::Enum units, bool = true);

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
