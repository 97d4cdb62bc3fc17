/*
 * Answers which categories a family, a type or a selection fits, using the built-in category table
 * and a few constant id lists. getFamilyBasedCategories filters the table's rows through
 * isFamilyBased, and getAcceptableFamilyCategories splits the resulting set by annotation and
 * other types. symbolMatchesFamCategory goes from a type's record to its family and then compares
 * the type's own category with a category or a group. The remaining functions test single
 * categories, gather the types a selection can switch to, and check a family against a document.
 * Nothing is remembered between calls.
 */
#include "TovelDB/Families/FamilyCategories.h"

#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/CommonTypePredicate.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Views/CategoryTableInterface.h"

namespace {

// Elements that are drawn in the building, never placed from a loadable family.
constexpr ElementId kBuiltInPlace[] = {OST_Walls, OST_Floors, OST_Roofs, OST_Ceilings, OST_Stairs, OST_Ramps};
// Elements created by the program, although users see their categories.
constexpr ElementId kSystem[] = {OST_BuildingPad,
                                 OST_DividedSurface,
                                 OST_DuctLinings,
                                 OST_FabricationContainment,
                                 OST_FabricationDuctwork,
                                 OST_FabricationHangers,
                                 OST_FabricationPipework,
                                 OST_Levels,
                                 OST_MatchAnnotation,
                                 OST_MatchDetail,
                                 OST_MatchModel,
                                 OST_Parts,
                                 OST_Rebar,
                                 OST_StairsRailing,
                                 OST_StairsRailingRail};
constexpr ElementId kProfiles[] = {OST_ProfileFamilies, OST_DivisionProfile};
constexpr ElementId kSite[] = {OST_Site, OST_Planting, OST_Entourage};
// Elements that need a host, follow a curve, or are flat.
constexpr ElementId kNotFree[] = {OST_Doors,
                                  OST_Windows,
                                  OST_Columns,
                                  OST_StructuralColumns,
                                  OST_StructuralFraming,
                                  OST_Truss,
                                  OST_CurtainWallMullions,
                                  OST_DetailComponents,
                                  OST_ProfileFamilies,
                                  OST_DivisionProfile,
                                  OST_RebarShape,
                                  OST_Coupler,
                                  OST_StairsRailingBaluster};

// Gives null for an id that the built-in table lacks, so symbolMatchesFamCategory and
// allowCategoryForNew2010Families test the pointer before they read m_type.
const CategoryInfo* getBuiltInCategory(ElementId categoryId) {
    return kvo::find(CategoryTableInterface::getBuiltInCategories(), categoryId);
}

bool isFamilyBased(const BuiltInCategory& row, bool inPlace) {
    // These rows are out in both modes. A row with a valid parent is a subcategory, and its
    // elements are counted under the parent.
    if (row.type == BuiltInCategory::Other || row.parent.isValid() || isOneOf(row.id, kSystem))
        return false;
    // The two modes overlap but neither contains the other. OST_Walls passes for in-place families
    // if its row is of type Model, and fails for loadable ones because it is in kBuiltInPlace. An
    // annotation row is the reverse: it fails the in-place test and can pass the loadable one.
    return inPlace ? row.type == BuiltInCategory::Model : !isOneOf(row.id, kBuiltInPlace);
}

}  // namespace

bool symbolMatchesFamCategory(const ControlledConstDocAccess&, ElementId categoryId, const ElemRecAccess& record,
                              bool ignoreAdaptive) {
    // A type without a family has no valid family id. It is rejected here, before any group is
    // looked at, so it doesn't match even OST_MatchAll.
    const ElementId familyId = RestrictedSymbolAccess::getSymbolFamilyId(record);
    const auto* family = familyId.isValid() ? record.getDocument()->getElementAs<FamilyBase>(familyId) : nullptr;
    if (!family || (ignoreAdaptive && family->isAdaptiveComponent(nullptr)))
        return false;
    const ElementId own = record.categoryId();
    // The info is null if the type's category isn't built in. Such a type can't match the
    // annotation or model group, but it still matches OST_MatchAll and its own id.
    const CategoryInfo* info = getBuiltInCategory(own);
    if (categoryId == OST_MatchAll)
        return true;
    if (categoryId == OST_MatchAnnotation)
        return info && info->m_type == CategoryType::Annotation;
    if (categoryId == OST_MatchDetail)
        return own == OST_DetailComponents;
    if (categoryId == OST_MatchProfile)
        return isOneOf(own, kProfiles);
    if (categoryId == OST_MatchSiteComponent)
        return isSiteCategory(own);
    // Detail components and profiles have groups of their own, so they are taken out of the model
    // group whatever their type. Site categories aren't taken out: a planting type of model type
    // matches both OST_MatchSiteComponent and OST_MatchModel.
    if (categoryId == OST_MatchModel)
        return info && info->m_type == CategoryType::Model && own != OST_DetailComponents && !isOneOf(own, kProfiles);
    return own == categoryId ||
           (categoryId == OST_CurtainWallPanels && family->isCurtainPanel());  // doors can be used as panels
}

void getAcceptableFamilyCategories(const ADocument*, bool model, bool annotation, bool inPlace, Arr<ElementId>* ids) {
    kvo::Set<ElementId> all;
    // The loadable categories are collected for in-place families too, and the second pass adds to
    // them. The set merges both passes, so a category that passes in both modes is listed once.
    getFamilyBasedCategories(&all, false);
    if (inPlace)
        getFamilyBasedCategories(&all, true);
    // Each category is governed by one flag: annotation categories by `annotation`, all others by
    // `model`. The ids are appended, so entries already in the output stay.
    for (const ElementId id : all)
        if (getBuiltInCategory(id)->m_type == CategoryType::Annotation ? annotation : model)
            ids->push_back(id);
}

void getFamilyBasedCategories(kvo::Set<ElementId>* ids, bool inPlace) {
    // The table ends with a row whose name is null. The set isn't cleared first, which
    // getAcceptableFamilyCategories relies on when it calls this twice.
    for (const BuiltInCategory* row = builtInCategories(); row->name; ++row)
        if (isFamilyBased(*row, inPlace))
            ids->insert(row->id);
}

// Each bit is a discipline. With filter 6 and hidden disciplines 2, 6 & ~2 leaves 4, so the
// category stays visible; with 6 or 7 hidden nothing is left and it is hidden. A filter of 0 names
// no discipline and is never hidden.
bool categoryHiddenByFilter(int filter, ElementId) { return filter && !(filter & ~getOptions().m_hiddenDisciplines); }

bool isSiteCategory(ElementId categoryId) { return isOneOf(categoryId, kSite); }

bool allowCategoryForNew2010Families(const ControlledConstDocAccess&, ElementId categoryId, bool) {
    const CategoryInfo* info = getBuiltInCategory(categoryId);
    // All three lists are needed: OST_Walls, for example, isn't in kNotFree and is stopped by
    // kBuiltInPlace.
    return info && info->m_type == CategoryType::Model && !isOneOf(categoryId, kNotFree) &&
           !isOneOf(categoryId, kBuiltInPlace) && !isOneOf(categoryId, kSystem);
}

bool getSymbolData(const ControlledConstDocAccess& doc, const Arr<ElementId>& selected, Arr<ElementId>* ids,
                   Owner<SymbolPredicate>* predicate) {
    Arr<ElementId> withType;
    for (const ElementId id : selected) {
        // Ids without an element and elements without a type are passed over, so they don't narrow
        // the result for the rest of the selection.
        const Element* element = doc->getElement(id);
        if (element && element->getTypeId().isValid())
            withType.push_back(id);
    }
    // Both outputs are left untouched in this case.
    if (withType.empty())
        return false;
    Owner<SymbolPredicate> accepts(new CommonTypePredicate(withType));
    // The ids have to be gathered before the predicate is moved to the caller, because `accepts`
    // no longer owns it afterwards. Collecting into a set first means that this call appends each
    // type once.
    if (ids) {
        kvo::Set<ElementId> types;
        accepts->getAllSymbols(*doc.getDocument(), &types);
        ids->append(types.begin(), types.end());
    }
    if (predicate)
        *predicate = std::move(accepts);
    return true;
}

bool isFamilyCompatibleWithDoc(const ADocument* doc, const FamilyBase* family, ResourceId* reason) {
    const FamilyBase* owner = doc->getOwnerFamilyBase();
    ResourceId found;
    // A document that isn't a family has no owner, so the category check is the sole one for it.
    // In a flat family, a model family must be flat as well.
    if (!getCategoryInfo(doc, family->getCategoryId()))
        found = ResourceId("IDS_FAMILY_CATEGORY_UNKNOWN", 60240);
    else if (owner && owner->is2d() && family->isModel() && !family->is2d())
        found = ResourceId("IDS_FAMILY_NOT_FLAT", 60241);
    else
        return true;
    if (reason)
        *reason = found;
    return false;
}
