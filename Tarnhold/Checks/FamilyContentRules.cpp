/*
 * Holds four independent rules that look for leftover or loose content: unused nested families and
 * groups, unused parameters, elements on unattached work planes, and an unsuitable character in
 * the title. Each execute returns true if nothing was found; otherwise it passes a message to
 * setWarningInfo and returns false. Without a document they return false and give no message. A
 * missing family passes the nested family and work plane rules but fails the parameter rule, and
 * the name rule doesn't look at it.
 */
#include "Checks/FamilyContentRules.h"

#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Module/ModuleStatics.h"
#include "Parameters/FamilyParamUtil.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Project/PurgeUnusedUtility.h"

A_SINGLETON(FamilyUnplaceRule, s_moduleStatics)
A_SINGLETON(FamilyUserDefinedParameterRule, s_moduleStatics)
A_SINGLETON(FamilyWorkPlaneRule, s_moduleStatics)
A_SINGLETON(FamilyNameRule, s_moduleStatics)

// ---- Nested families and groups ------------------------------------------------------------------------------------

AString FamilyUnplaceRule::getName() const { return AString::loadStr({"String_Family_UnplaceRule", 6402}); }
AString FamilyUnplaceRule::getDescription() const {
    return AString::loadStr({"String_Family_UnplaceRuleDescription", 6403});
}

// The families of nested components that any type of the family selects, not just the current one.
static kvo::Set<ElementId> getSelectedFamilies(const ADocument& doc, const Family& family) {
    // Goes through the parameters of every type and keeps those whose value is an element type
    // with a family. The parameter must also have at least one counted use; a value that nothing
    // reads doesn't keep its family. A family chosen only by the third of three types is thus
    // found even while the first is current. An empty type table selects nothing.
    kvo::Set<ElementId> selected;
    const FamilyTypeTable& types = *family.getFamilyTypeTable();
    for (int row = 0; row < types.size(); ++row)
        for (int i = 0; i < types[row].m_params.getNumNamedParams(); ++i) {
            ParamStorage value;
            const ElementId id = types[row].m_params.getNamedParam(&doc, i, &value);
            const auto* type = value.getStorageType() == StorageTypeEnum::STU_ELEMENTID
                                   ? doc.getElementAs<ElementType>(value.getElemId())
                                   : nullptr;
            if (type && type->getSymbolFamilyBase() && PEP::countFamParamUses(&family, id, ElementId(), nullptr) > 0)
                selected.insert(type->getSymbolFamilyBase()->getId());
        }
    return selected;
}

bool FamilyUnplaceRule::execute() {
    const ADocument* doc = getADocument();
    if (!doc)
        return false;
    if (!getFamily())
        return true;
    const PurgeUnusedUtility unused(doc);
    kvo::Set<ElementId> families = unused.getUnusedFamilies(), groups, categories;
    // Of the unused symbols only group types matter here, since unused families have their own
    // list.
    for (ElementId id : unused.getUnusedSymbols())
        if (DLLAccess_Gathra::getInstance().isGroupType(doc->getElement(id)))
            groups.insert(id);
    if (m_bExcludeFamTypeParamCategories)
        getCategoriesOfFamilyTypeParams(&categories);
    const kvo::Set<ElementId> selected = getSelectedFamilies(*doc, *getFamily());
    // Removes families that some type selects or whose category is exempt. If the option is off,
    // categories stays empty and only the selection counts.
    std::erase_if(families, [&](ElementId id) {
        return selected.count(id) || categories.count(doc->getElementAs<FamilyBase>(id)->getFamilyCategoryId());
    });
    if (!families.empty())
        setWarningInfo(AString::formatRes({"String_Family_UnusedFamilyMsg", 6404}, AString::fromInt(families.size())),
                       families);
    if (!groups.empty())
        setWarningInfo(AString::formatRes({"String_Family_UnplaceGroupMsg", 6405}, AString::fromInt(groups.size())),
                       groups);
    // Families and groups are reported separately, so one run can give two messages; either is
    // enough to fail the rule.
    return families.empty() && groups.empty();
}

// Takes the category of the element each instance parameter currently holds as the category it can
// choose from. If one holds a type of category 7, unused families of category 7 are no longer
// reported. Type parameters are skipped, and a parameter without a chosen element contributes
// nothing.
void FamilyUnplaceRule::getCategoriesOfFamilyTypeParams(kvo::Set<ElementId>* categories) const {
    const ADocument* doc = getADocument();
    const Family* family = getFamily();
    for (int i = 0; family && i < family->getDefaultParams()->getNumNamedParams(); ++i) {
        ParamStorage value;
        bool isInstance = false;
        family->getDefaultParams()->getNamedParam(doc, i, &value, &isInstance);
        if (!isInstance || value.getStorageType() != StorageTypeEnum::STU_ELEMENTID)
            continue;
        if (const Element* chosen = doc->getElement(value.getElemId()))
            categories->insert(chosen->getCategoryId());
    }
}

// ---- Parameters ----------------------------------------------------------------------------------------------------

AString FamilyUserDefinedParameterRule::getName() const {
    return AString::loadStr({"String_Family_UserDefinedParameterRuleName", 6440});
}
AString FamilyUserDefinedParameterRule::getDescription() const {
    return AString::loadStr({"String_Family_UserDefinedParameterRuleDescription", 6442});
}

bool FamilyUserDefinedParameterRule::execute() {
    const ADocument* doc = getADocument();
    const Family* family = getFamily();
    if (!doc || !family)
        return false;
    kvo::Set<ElementId> unused;
    computeTrivialParamIds(family, &unused);
    const FamilyTypeTable& types = *family->getFamilyTypeTable();
    // Prefers the second type if there are several, takes the only one otherwise, and falls back
    // to the default parameters if there are no types. The row affects the values and formula
    // checks below.
    const FamilyParams& params =
        types.isEmpty() ? *family->getDefaultParams() : types[types.size() > 1 ? 1 : 0].m_params;
    AString names;
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = params.getNamedParam(doc, i, &value);
        // An unused parameter is still spared if it has a negative id, takes part in reporting or
        // formulas, holds text or is external. Only what passes all these tests is listed.
        if (id.getInt() < 0 || !unused.count(id) || params.isReportingParam(id) || params.isReportingParamRelated(id) ||
            params.isUsedInFormulas(id) || params.isParamDeterminedByFormula(doc, id) ||  // used in schedules
            value.getStorageType() == StorageTypeEnum::STU_STRING || doc->getElementAs<ParamElemExternal>(id))
            continue;
        // A parameter without a definition has no name to show and is left out. If that applies to
        // all of them, names stays empty and the rule passes.
        if (const ParamDef* definition = getParamDef(doc, id))
            names += (names.isEmpty() ? AString() : AString("/")) + definition->getName();
    }
    if (names.isEmpty())
        return true;
    setWarningInfo(AString::formatRes({"String_Family_UserDefinedParameterRuleMsg", 6443}, names));
    return false;
}

// ---- Work planes ---------------------------------------------------------------------------------------------------

AString FamilyWorkPlaneRule::getName() const { return AString::loadStr({"String_Family_WorkPlaneRuleName", 6413}); }
AString FamilyWorkPlaneRule::getDescription() const {
    return AString::loadStr({"String_Family_WorkPlaneRuleDescription", 6414});
}

bool FamilyWorkPlaneRule::execute() {
    const ADocument* doc = getADocument();
    if (!doc)
        return false;
    const Family* family = getFamily();
    if (!family)
        return true;
    kvo::Set<ElementId> loose;
    // Collects members that have a work plane parameter but no attached plane. That is the case if
    // planeId doesn't lead to a SketchPlane, or if the plane refers to no valid element.
    // hasWorkPlaneParam fills planeId, so it must run before the lookup.
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = doc->getElement(id);
        ElementId planeId;
        if (!element || !WorkPlaneInterface::hasWorkPlaneParam(element, &planeId) ||
            DLLAccess_Replico::getInstance().isCopyInArray(element))  // it follows its original
            continue;
        const auto* plane = doc->getElementAs<SketchPlane>(planeId);
        if (!plane || !plane->getRefElemId_().isValid())
            loose.insert(id);
    }
    if (loose.empty())
        return true;
    setWarningInfo(AString::formatRes({"String_Family_WorkPlaneMsg", 6415}, AString::fromInt(loose.size())), loose);
    return false;
}

// ---- The name ------------------------------------------------------------------------------------------------------

AString FamilyNameRule::getName() const { return AString::loadStr({"String_Family_NameRuleName", 6364}); }
AString FamilyNameRule::getDescription() const { return AString::loadStr({"String_Family_NameRuleDescription", 6365}); }

bool FamilyNameRule::execute() {
    const ADocument* doc = getADocument();
    if (!doc)
        return false;
    // Tests the document's title rather than a name stored in the family. A single "&" anywhere is
    // enough, so "Door & Frame" fails.
    if (!doc->getTitle().contains("&"))
        return true;
    setWarningInfo(AString::loadStr({"String_Family_NameMsg", 6355}));
    return false;
}
