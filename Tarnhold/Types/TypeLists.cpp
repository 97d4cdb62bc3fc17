#define A_SOURCE "Elem\\FamilyUtil"
#include "Types/TypeLists.h"

#include "Family/Family.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"

#include <memory>

Arr<FamilySymbol*> getOwnTypes(const ADocument* doc, ElementId familyId) {
    Arr<FamilySymbol*> types;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, familyId)) {
        const ElemRecAccess record(doc, id);
        auto* type = record && record.familyId() != familyId ? asKindOf<FamilySymbol>(record.getElementFW()) : nullptr;
        if (type && !type->isASlave() && type->getSymbolFamilyId() == familyId)
            types.append(type);
    }
    return types;
}

void getAllMasterFamSyms(const ADocument* doc, const FamilyBase* family, Arr<ElementId>* ids,
                         Arr<const FamilySymbol*>* types, Arr<FamilySymbol*>* typesForWrite) {
    const Arr<ElementId> children = ElemDepFunctions::getChildren(doc, family->getId());
    for (int i = children.size() - 1; i >= 0; --i) {
        auto* type = doc->getElementAs<FamilySymbol>(children[i]);
        if (!type || type->getFamilyId() != family->getFamilyId() || type->isASlave() ||
            type->getSymbolFamilyId() != family->getId())
            continue;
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

const ElemIterTestCoverageContext s_byCategory("context_FamilyUtil_2"), s_ofCurtains("context_FamilyUtil_3");

bool isCategoryGroup(ElementId id) {
    return id == OST_MatchAll || id == OST_MatchModel || id == OST_MatchAnnotation || id == OST_MatchDetail ||
           id == OST_MatchProfile || id == OST_MatchSiteComponent;
}

// Only types are looked at, however many other elements the document has.
template <class Accepts>
void appendTypes(const ADocument* doc, const ElemIterTestCoverageContext& context, bool withSlaves, Arr<ElementId>* ids,
                 Accepts accepts) {
    const RestrictedElemIterTest<FamilySymbol> isType;
    const int options = withSlaves ? ElemIterOption::WholeDocumentSlaveTypes : ElemIterOption::WholeDocument;
    for (ElemIter iter(*doc, context, options, &isType); !iter.isDone(); iter.increment())
        if (accepts(ElemRecAccess(iter.getElement())))
            ids->append(iter.elementId());
}

}  // namespace

void getAllFamSymsOfType(const ADocument* doc, Arr<ElementId>* ids, ElementId categoryId, bool withSlaves) {
    appendTypes(doc, s_byCategory, withSlaves, ids, [&](const ElemRecAccess& type) {
        if (categoryId == OST_MatchAll)
            return true;
        return isCategoryGroup(categoryId) ? symbolMatchesFamCategory(doc, categoryId, type, false)
                                           : type.categoryId() == categoryId;
    });
}

void getAllFamSymsOfCurtainStaffType(const ADocument* doc, Arr<ElementId>* ids, int kind, bool withSlaves) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    if (kind == CurtainStaffKind::Mullions)
        appendTypes(doc, s_ofCurtains, withSlaves, ids, [&](const ElemRecAccess& type) {
            return type.categoryId() == OST_CurtainWallMullions &&
                   RestrictedSymbolAccess::getSymbolFamilyId(type).isValid() &&
                   grids.isMullionType(type.getElement()) && !grids.isCornerMullionType(type.getElement());
        });
    else if (kind == CurtainStaffKind::Panels)
        appendTypes(doc, s_ofCurtains, false, ids,
                    [&](const ElemRecAccess& type) { return grids.isCurtainPanelType(type.getElement()); });
}

AString getCategoryName(const ADocument* doc, ElementId categoryId) {
    static const kvo::Map<ElementId, ElementId> shownInstead = {{OST_MatchAnnotation, OST_GenericAnnotation},
                                                                {OST_MatchDetail, OST_DetailComponents},
                                                                {OST_MatchProfile, OST_ProfileFamilies},
                                                                {OST_MatchSiteComponent, OST_Site}};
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
        outer ? outer->m_name : AString();  // the row of a subcategory may change with the next question
    const CategoryInfo* inner = getCategoryInfo(doc, innerCategoryId);
    if (!outer || !inner)
        A_WARN("Missing category");
    *path = {outer && inner ? outerName + ": " + inner->m_name : AString::loadStr({"IDS_OTHER", 10918})};
}

// ---- The dump ---------------------------------------------------------------------------------------------------

namespace {

class NumLoadedFamiliesJournalData : public JournalDataAttribute {
public:
    NumLoadedFamiliesJournalData() = default;
    explicit NumLoadedFamiliesJournalData(int count)
        : JournalDataAttribute(AString::format("Number of loaded families: %d", count)) {}
    const JournalDataClass* getClass() const override { return &s_class; }
    bool matchFromFile() override { return s_current && s_current->getText() == getText(); }

private:
    static void create() { s_current = std::make_unique<NumLoadedFamiliesJournalData>(); }
    static inline std::unique_ptr<NumLoadedFamiliesJournalData> s_current;  // what was read from the journal
    static const JournalDataClass s_class;
};
const JournalDataClass NumLoadedFamiliesJournalData::s_class(&create, "NumLoadedFamilies", "0.0", true, false, true);

class LoadedFamiliesDump {
public:
    int run(const ADocument* doc) {
        m_out.printf("======== Loaded families and types ========\n");
        dumpFamilies(doc);
        m_out.printf("======== end of loaded families and types: %d families ========\n", m_count);
        m_out.Flush();
        return m_count;
    }

private:
    void dumpFamilies(const ADocument* doc) {
        FilteredElementCollector families(doc);
        families.ofClass(Family::s_GetARunTimeClass())
            .allowElementsFromNonOwnerFamily_()
            .allowSlaveSymbols_()
            .allowUniqueElements_()
            .allowUnplacedGroupMembers_();
        for (const Element* element : families.getElements())
            dumpFamily(doc, static_cast<const Family&>(*element));
    }
    void dumpFamily(const ADocument* doc, const Family& family) {
        ++m_count;
        m_out.printf("%8d: %s : %s", family.getId().getInt(),
                     getCategoryName(doc, family.getFamilyCategoryId()).c_str(), family.getName().c_str());
        if (family.getFamilyId().isValid())
            m_out.printf("; nested in %d\n", family.getFamilyId().getInt());
        else
            m_out.printf("\n");
        {
            const auto indent = m_out.addIndent(6);
            family.getDefaultParams()->dump(m_out, doc);
        }
        m_out.printf("      ==== Family types\n");
        for (const FamilySymbol* type : getOwnTypes(doc, family.getId())) {
            AString name;
            m_out.printf("%12d: %s\n", type->getId().getInt(), type->getName(&name).c_str());
        }
        if (isOwnerFamilyBase(&family))
            m_out.printf("The above one is an owner family!\n");
        else if (const FamilyDocument* own = family.getFamilyDocument())
            dumpContent(doc, *own);
    }
    // A damaged file may nest a family in itself.
    void dumpContent(const ADocument* doc, const FamilyDocument& own) {
        const auto accessor = own.getSmallDocConstAccessor(doc);
        const ADocument* content = accessor ? accessor->getContentDoc() : nullptr;
        if (!content || !m_open.insert(content).second)
            return;
        const int before = m_count, ownerId = content->getOwnerFamilyId().getInt();
        m_out.printf("================ Loaded families and types in Loaded Family %d \n", ownerId);
        dumpFamilies(content);
        --m_count;  // the owner family was counted outside already
        m_out.printf("================ end of loaded family %d and types: %d families \n", ownerId, m_count - before);
        m_open.erase(content);
    }

    ADumpContext& m_out = dbgOut();
    int m_count = 0;
    kvo::Set<const ADocument*> m_open;
};

}  // namespace

void FamilyUtil::dumpLoadedFamilies(const ADocument* doc) {
    NumLoadedFamiliesJournalData count(LoadedFamiliesDump().run(doc));
    if (count.lookAhead(4) && !count.matchFromFile())
        JournalData::matchFailure("Number of loaded families is different; see list of families in dump file");
}
