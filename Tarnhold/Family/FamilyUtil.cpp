#define A_SOURCE "Elem\\FamilyUtil"
#include "Family/FamilyUtil.h"

#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewEnumerations.h"

#include <algorithm>
#include <iterator>

bool hasLevelRefs(const Family* family) { return family->getHostType(0) == FamHost::Level; }

double defaultColumnHeight(const Family* family) { return family->getDefaultColumnHeight(); }

bool isFamilyElemUserCreated(const Element* element) {
    const FamilyHelper* helper = element->getFamilyHelper();
    return helper && helper->isUserCreated();
}

bool isFamilyUserCreated(const FamilyBase* family) {
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = family->getADocument()->getElement(id);
        if (element && isFamilyElemUserCreated(element))
            return true;
    }
    return false;
}

// ---- Categories ------------------------------------------------------------------------------------------------

namespace {

constexpr ElementId kOnlyThemselves[] = {OST_DetailComponents, OST_ProfileFamilies, OST_DivisionProfile, OST_RebarShape,
                                         OST_Coupler, OST_Truss};

template <class Range>
bool holds(const Range& range, ElementId id) {
    return std::find(std::begin(range), std::end(range), id) != std::end(range);
}

Arr<ElementId> getTopCategories(CategoryType::Enum type) {
    Arr<ElementId> categories;
    for (const auto& [id, info] : CategoryTableInterface::getBuiltInCategories())
        if (info.m_type == type && !info.m_parentId.isValid())
            categories.append(id);
    return categories;
}

// Families of the older kind are either curtain panels or not; the newer kind fits both.
bool fitsCurtainPanels(const FamilyBase* family, ElementId id) {
    if (family && family->isNew2010())
        return true;
    if (family && family->isCurtainPanel())
        return id == OST_CurtainWallPanels || id == OST_Windows || id == OST_Doors;
    return id != OST_CurtainWallPanels;
}

bool mayTake(const FamilyBase* family, ElementId id) {
    if (!fitsCurtainPanels(family, id) || id == OST_StairsRailingBaluster)
        return false;
    return id == OST_Coupler ? family && family->isSelfOrienting() : !holds(kOnlyThemselves, id);
}

}  // namespace

void getAppropriateFamilyCategories(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                    Arr<ElementId>* categories, bool ownTest) {
    const ElementId own = family ? family->getFamilyCategoryId() : ElementId();
    const bool isFixed = own == OST_StairsRailingBaluster || own == OST_MultiCategoryTags ||
                         (ownTest && (own == OST_Mass || own == OST_TitleBlocks));
    if (isFixed || (family && holds(kOnlyThemselves, own))) {
        categories->append(own);
        return;
    }
    const CategoryInfo* info = getCategoryInfo(doc, categoryId);
    const bool isModel = family ? family->isModel() : !info || info->m_type == CategoryType::Model;
    for (ElementId id : getTopCategories(isModel ? CategoryType::Model : CategoryType::Annotation))
        if (mayTake(family, id))
            categories->append(id);
}
