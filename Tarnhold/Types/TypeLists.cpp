// Finds the types of a document in two ways and gives categories their display names. The lists
// for one family filter the children that ElemDepFunctions reports for it. The lists by category
// and for curtain walls run through all types with appendTypes(), which leaves the choice to a
// test passed in by its caller. Nothing is cached, so each call searches again.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Types/TypeLists.h"

#include "Family/Family.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"

Arr<FamilySymbol*> getOwnTypes(const ADocument* doc, ElementId familyId) {
    Arr<FamilySymbol*> types;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, familyId)) {
        const ElemRecAccess record(doc, id);
        // An element whose record names familyId as its family lies inside that family, so it is
        // content and not one of its types. The record shows this before the element itself is
        // fetched.
        auto* type = record && record.familyId() != familyId ? asKindOf<FamilySymbol>(record.getElementFW()) : nullptr;
        // Slaves are hidden types. The last test drops children that depend on the family but are
        // types of another one.
        if (type && !type->isASlave() && type->getSymbolFamilyId() == familyId)
            types.append(type);
    }
    return types;
}

void getAllMasterFamSyms(const ADocument* doc, const FamilyBase* family, Arr<ElementId>* ids,
                         Arr<const FamilySymbol*>* types, Arr<FamilySymbol*>* typesForWrite) {
    const Arr<ElementId> children = ElemDepFunctions::getChildren(doc, family->getId());
    // Running backwards gives the reverse order.
    for (int i = children.size() - 1; i >= 0; --i) {
        auto* type = doc->getElementAs<FamilySymbol>(children[i]);
        // The type must lie in the same place as the family itself. If family 10 is nested in
        // family 20, its own types have family id 20, as it does, while types in its content have
        // 10 and are skipped.
        if (!type || type->getFamilyId() != family->getFamilyId() || type->isASlave() ||
            type->getSymbolFamilyId() != family->getId())
            continue;
        // Each array is optional on its own. Those that are passed get the same types in the same
        // order.
        if (ids)
            ids->append(type->getId());
        if (types)
            types->append(type);
        if (typesForWrite)
            typesForWrite->append(type);
    }
}

// ---- By category ------------------------------------------------------------------------------------------------

namespace {

const ElemIterTestCoverageContext kByCategory("context_FamilyUtil_2"), s_ofCurtains("context_FamilyUtil_3");

// These ids stand for several categories, so comparing them with the category of a type would miss
// their members.
bool isCategoryGroup(ElementId id) {
    return id == OST_MatchAll || id == OST_MatchModel || id == OST_MatchAnnotation || id == OST_MatchDetail ||
           id == OST_MatchProfile || id == OST_MatchSiteComponent;
}

// Only iterates over types, however many other elements the document has.
template <class Accepts>
void appendTypes(const ADocument* doc, const ElemIterTestCoverageContext& context, bool withSlaves, Arr<ElementId>* ids,
                 Accepts accepts) {
    const RestrictedElemIterTest<FamilySymbol> isType;
    const int options = withSlaves ? ElemIterOption::WholeDocumentSlaveTypes : ElemIterOption::WholeDocument;
    // Nothing checks for duplicates: a second call with the same list appends the same ids again.
    for (ElemIter iter(*doc, context, options, &isType); !iter.isDone(); iter.increment())
        if (accepts(ElemRecAccess(iter.getElement())))
            ids->append(iter.elementId());
}

}  // namespace

void getAllFamSymsOfType(const ADocument* doc, Arr<ElementId>* ids, ElementId categoryId, bool withSlaves) {
    appendTypes(doc, kByCategory, withSlaves, ids, [&](const ElemRecAccess& type) {
        // Accepts every type without looking at its category.
        if (categoryId == OST_MatchAll)
            return true;
        // OST_MatchProfile, for example, is resolved by symbolMatchesFamCategory(), while an
        // ordinary category has to be equal to that of the type.
        return isCategoryGroup(categoryId) ? symbolMatchesFamCategory(doc, categoryId, type, false)
                                           : type.categoryId() == categoryId;
    });
}

void getAllFamSymsOfCurtainStaffType(const ADocument* doc, Arr<ElementId>* ids, int kind, bool withSlaves) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    // A kind that is not in CurtainStaffKind leaves the list unchanged.
    if (kind == CurtainStaffKind::Mullions)
        appendTypes(doc, s_ofCurtains, withSlaves, ids, [&](const ElemRecAccess& type) {
            // The tests on the record come first, so the element is only fetched for mullion types
            // with a valid family. Corner mullions can pass all the other tests and are ruled out
            // last.
            return type.categoryId() == OST_CurtainWallMullions &&
                   RestrictedSymbolAccess::getSymbolFamilyId(type).isValid() &&
                   grids.isMullionType(type.getElement()) && !grids.isCornerMullionType(type.getElement());
        });
    else if (kind == CurtainStaffKind::Panels)
        appendTypes(doc, s_ofCurtains, false, ids,
                    [&](const ElemRecAccess& type) { return grids.isCurtainPanelType(type.getElement()); });
}

AString getCategoryName(const ADocument* doc, ElementId categoryId) {
    // A group has no name of its own here, so it borrows that of a typical member: OST_MatchDetail
    // is shown as OST_DetailComponents.
    static const kvo::Map<ElementId, ElementId> shownInstead = {{OST_MatchAnnotation, OST_GenericAnnotation},
                                                                {OST_MatchDetail, OST_DetailComponents},
                                                                {OST_MatchProfile, OST_ProfileFamilies},
                                                                {OST_MatchSiteComponent, OST_Site}};
    // This id and OST_MatchModel get fixed texts, whatever categories the document has.
    if (categoryId == OST_ScheduleViewParamGroup)
        return AString::loadStr("IDS_DBVIEW_FAM_SCHEDULE");
    if (categoryId == OST_MatchModel)
        return AString::loadStr("String_Family_Component");
    const ElementId* shown = kvo::find(shownInstead, categoryId);
    const CategoryInfo* info = getCategoryInfo(doc, shown ? *shown : categoryId);
    return info ? info->m_name : AString();
}

void FamilyUtil::getStairsRailingSelectionFilterPath(const ADocument* doc, ElementId categoryId,
                                                     ElementId innerCategoryId, Arr<AString>* path) {
    const CategoryInfo* outer = getCategoryInfo(doc, categoryId);
    const AString outerName =
        outer ? outer->m_name : AString();  // copied, because the next query may invalidate the row
    // From here on, outer is only tested for null, and its name comes from the copy. The row of
    // inner is used before any further query.
    const CategoryInfo* inner = getCategoryInfo(doc, innerCategoryId);
    // The path always gets exactly one entry. "Railings" and "Top Rails" give "Railings: Top
    // Rails"; if either category is missing, the entry is the text for other elements.
    if (!outer || !inner)
        A_WARN("Missing category");
    *path = {outer && inner ? outerName + ": " + inner->m_name : AString::loadStr({"IDS_OTHER", 10918})};
}
