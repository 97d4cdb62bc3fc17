/*
 * Answers simple questions about families and works out which categories a family can be changed
 * to. Candidates come from the family's own kind or, without a family, from the given category.
 * Pruning then drops what this kind of family can't have, and a last pass drops hidden categories
 * and those that DLLAccess_Ductory doesn't accept. The category functions take a null family as
 * one without a category, while the other queries need a real one.
 */
#include "Family/FamilyUtil.h"

#include "Annora/DBViewSchedule.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Views/CategoryTableInterface.h"

#include <algorithm>

bool hasLevelRefs(const Family* family) { return family->getHostType(0) == FamHost::Level; }

double defaultColumnHeight(const Family* family) { return family->getDefaultColumnHeight(); }

bool isFamilyElemUserCreated(const Element* element) {
    const FamilyHelper* helper = element->getFamilyHelper();
    // Elements without a helper count as not created by a user.
    return helper && helper->isUserCreated();
}

bool isFamilyUserCreated(const FamilyBase* family) {
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = family->getDocument()->getElement(id);
        // Ids that give no element are skipped, and the first match ends the search.
        if (element && isFamilyElemUserCreated(element))
            return true;
    }
    return false;
}

// ---- Categories ------------------------------------------------------------------------------------------------

namespace {

// Templates of these categories are different, so families can't be moved into or out of them.
bool isClosedCategory(ElementId id) {
    static constexpr ElementId ids[] = {OST_DetailComponents, OST_ProfileFamilies, OST_DivisionProfile, OST_RebarShape};
    return isOneOf(id, ids) || (id == OST_Truss && !DebugModes::InPlaceAndTemplateTrusses);
}

// Older families are either curtain panels or not; newer ones can be used as both.
bool fitsCurtainPanels(const FamilyBase* family, ElementId id) {
    if (family && family->isCurtainPanel())
        return id == OST_CurtainWallPanels || id == OST_Windows || id == OST_Doors;
    return id != OST_CurtainWallPanels;
}

bool mayTake(const FamilyBase* family, ElementId id) {
    // A null family falls under the older rule, so it is never offered curtain wall panels.
    const bool isNewKind = family && family->isNew2010();
    if (isNewKind ? !allowCategoryForNew2010Families(family->getDocument(), id, true) : !fitsCurtainPanels(family, id))
        return false;
    if (id == OST_StairsRailingBaluster)
        return getOptions().m_offersBalusterFamilies;
    // Couplers need a self-orienting family, which also rules them out for a null one.
    return id == OST_Coupler ? family && family->isSelfOrienting() : !isClosedCategory(id);
}

bool hasSchedule(const ADocument* doc) {
    const Arr<DBView*> views = doc->getAllDBViews();
    return std::any_of(views.begin(), views.end(), [](const DBView* view) { return asKindOf<DBViewSchedule>(view); });
}

// The categories before pruning.
Arr<ElementId> getCandidates(const ADocument* doc, const FamilyBase* family, ElementId categoryId) {
    Arr<ElementId> ids;
    if (family) {
        getAcceptableFamilyCategories(doc, family->isModel(), !family->isModel(), family->isInPlace(), &ids);
        return ids;
    }
    const CategoryInfo* info = getCategoryInfo(doc, categoryId);
    const bool isModel =
        categoryId == OST_MatchModel || categoryId == OST_MatchDetail || (info && info->m_type == CategoryType::Model);
    const bool isAnnotation = categoryId == OST_MatchAnnotation || (info && info->m_type == CategoryType::Annotation);
    // At least one of the two flags is set: a model category asks for model categories only, an
    // annotation category for annotation only, and one that is neither, or has no info, for both.
    getAcceptableFamilyCategories(doc, isModel || !isAnnotation, isAnnotation || !isModel, true, &ids);
    return ids;
}

}  // namespace

void pruneCategoriesForFamily(const FamilyBase* family, Arr<ElementId>* categories) {
    if (DebugModes::TemplateCreation)
        return;
    const ElementId own = family ? family->getFamilyCategoryId() : ElementId();
    // A family in one of these categories can't leave it, so everything but its own category is
    // removed. If the list doesn't contain that one, it ends up empty.
    const bool isFixed = own == OST_Coupler || isClosedCategory(own);
    const auto isRefused = [&](ElementId id) { return isFixed ? id != own : !mayTake(family, id); };
    categories->erase(std::remove_if(categories->begin(), categories->end(), isRefused), categories->end());
}

void getAppropriateFamilyCategories(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                    Arr<ElementId>* categories, bool ownTest) {
    const ElementId own = family ? family->getFamilyCategoryId() : ElementId();
    // This returns before pruning and the filters below, so the family's own category is the only
    // one appended, whatever they would say.
    if (ownTest && (own == OST_Mass || (own == OST_TitleBlocks && hasSchedule(doc)))) {
        categories->append(own);
        return;
    }
    const bool isAlone = own == OST_StairsRailingBaluster || own == OST_MultiCategoryTags;
    Arr<ElementId> candidates = isAlone ? Arr<ElementId>{own} : getCandidates(doc, family, categoryId);
    // Pruning would drop balusters while their option is off, and such a family would lose even
    // its own category.
    if (own != OST_StairsRailingBaluster)
        pruneCategoriesForFamily(family, &candidates);
    for (const ElementId id : candidates) {
        const CategoryInfo* info = getCategoryInfo(doc, id);
        // A family's own category is listed even if its filter hides it, but it still has to pass
        // the acceptance test below.
        const bool isHidden = !ownTest && id != own && info && categoryHiddenByFilter(info->m_filter, id);
        if (!isHidden && DLLAccess_Ductory::getInstance().acceptsCategory(id))
            categories->append(id);
    }
}
