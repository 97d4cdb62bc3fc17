/*
 * Picks, for one element, a helper that tells whether a family owns it although the project shows
 * it, and which ids go with it. createHelper chooses by class: categories and graphic styles share
 * one helper that works from a category id, and text types get a simpler one. Both helpers keep a
 * plain pointer to the element, so they must not outlive it.
 */
#include "TovelDB/Families/FamilyOwnedButExposedHelper.h"

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/StyleSettings.h"

namespace {

class SubcategoryHelper : public FamilyOwnedButExposedHelper {
public:
    SubcategoryHelper(const Element* element, ElementId categoryId) : m_element(element), m_categoryId(categoryId) {}

    bool isFamilyOwnedButExposed() const override {
        return m_element->getFamilyId().getInt() >= 0 && m_categoryId.getInt() >= 0;
    }
    // Inserts the element first, so it is there even without a document or a valid category. For
    // category 50 with styles 51 and 52, asking style 51 inserts 51, 50, 51 and 52, and the set
    // drops the repeat.
    void getExposedIds(kvo::Set<ElementId>* ids) const override {
        ids->insert(m_element->getId());
        const ADocument* doc = m_element->getDocument();
        if (!doc || m_categoryId.getInt() < 0)
            return;
        ids->insert(m_categoryId);
        for (int styleType : {GStyleType::Projection, GStyleType::Cut})
            if (ElementId id = doc->getStyleSettings()->getCategoryTable()->getGStyleId(m_categoryId, styleType);
                id.isValid())
                ids->insert(id);
    }

private:
    const Element* m_element;
    ElementId m_categoryId;
};

// Text types are exposed because the texts in the family's types refer to them.
class TextTypeHelper : public FamilyOwnedButExposedHelper {
public:
    explicit TextTypeHelper(const Element* element) : m_element(element) {}
    bool isFamilyOwnedButExposed() const override { return m_element->getFamilyId().getInt() >= 0; }
    void getExposedIds(kvo::Set<ElementId>* ids) const override { ids->insert(m_element->getId()); }

private:
    const Element* m_element;
};

}  // namespace

Owner<FamilyOwnedButExposedHelper> FamilyOwnedButExposedHelper::createHelper(const Element* element) {
    if (asKindOf<const CategoryElem>(element))
        return Owner<FamilyOwnedButExposedHelper>(new SubcategoryHelper(element, element->getId()));
    if (auto* style = asKindOf<const GStyleElem>(element))
        return Owner<FamilyOwnedButExposedHelper>(new SubcategoryHelper(element, style->getStyledCategoryId()));
    // The class is looked up by name at run time; if the lookup gives null, text types get no
    // helper.
    const ARuntimeClass* textType = ARuntimeClass::findClassByPersistentName("TextNoteAttributes");
    if (element && textType && element->isKindOf(textType))
        return Owner<FamilyOwnedButExposedHelper>(new TextTypeHelper(element));
    return Owner<FamilyOwnedButExposedHelper>();
}
