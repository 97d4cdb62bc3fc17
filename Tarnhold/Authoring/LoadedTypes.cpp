// Reads the types of loaded families out of a document in two forms. One function merges a
// family's live types into a copy of its stored type table, matching by name so that the stored
// order of rows survives. The other scans the document for profile types, filters them by loop
// count and usage, and sorts them by name. The two functions that return a set are built on that
// scan and keep only the ids.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Authoring/LoadedTypes.h"

#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Search/ElemIter.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

void getUpdatedFamilyTypeTable(const ADocument* doc, ElementId familyId, Owner<FamilyTypeTable>* table,
                               Arr<ElementId>* typeIds) {
    if (!table) {
        A_WARN("Bad call to getUpdatedFamilyTypeTable");
        return;
    }
    // A table that the caller already has is emptied and refilled, so pointers to it stay valid;
    // only an empty owner gets a new one.
    if (*table)
        (*table)->clear();
    else
        *table = Owner<FamilyTypeTable>(new FamilyTypeTable);
    // Starts with all live types. Those that find a row are taken out below, and the rest are
    // appended at the end in the order of this map.
    kvo::Map<AString, const FamilySymbol*> typesByName;
    for (const FamilySymbol* type : getOwnTypes(doc, familyId)) {
        AString name;
        typesByName.emplace(type->getName(&name), type);  // the first of two types with the same name wins
    }
    const auto* family = doc->getElementAs<Family>(familyId);
    if (!family) {
        if (typeIds)
            *typeIds = Arr<ElementId>(int(typesByName.size()), ElementId());
        return;
    }
    // Adds the row and its id in one step, so that both lists stay parallel.
    const auto append = [&](const AString& name, const FamilyParams& params, ElementId typeId) {
        (*table)->appendOne(FamilyTypePair(name, params));
        if (typeIds)
            typeIds->append(typeId);
    };
    const FamilyTypeTable& rows = *family->getFamilyTypeTable();
    // With stored rows A and B and live types B and C, the result is A with its stored values and
    // an invalid id, B with the values of the live type, then C.
    for (int i = 0; i < rows.size(); ++i) {
        const auto type = typesByName.find(rows[i].m_name);
        if (type == typesByName.end()) {
            append(rows[i].m_name, rows[i].m_params, ElementId());
        } else {
            append(rows[i].m_name, type->second->getParams(), type->second->getId());
            // A second row of the same name therefore finds no type, and keeps its stored values
            // with an invalid id.
            typesByName.erase(type);
        }
    }
    for (const auto& [name, type] : typesByName)
        append(name, type->getParams(), type->getId());
}

// ---- Profiles ---------------------------------------------------------------------------------------------------

namespace {

const ElemIterTestCoverageContext kProfiles("context_FamilyUtil_1");

bool servesUsage(const ADocument* doc, ElementId familyId, ProfileFamilyUsage::Enum usage) {
    if (usage == ProfileFamilyUsage::Any)
        return true;
    const auto* family = doc->getElementAs<FamilyBase>(familyId);
    return family && (family->getProfileUsage() == ProfileFamilyUsage::Any || family->getProfileUsage() == usage);
}

bool hasOneLoop(const ElemRecAccess& record) {
    const auto* type = asKindOf<const FamilySymbol>(record.getElement());
    // A type without any loop passes as well.
    return type && type->numProfileLoops() <= 1;
}

}  // namespace

void getProfileFamSymbolIds(const ADocument* doc, bool singleLoopOnly, ProfileFamilyUsage::Enum usage,
                            Arr<ElementId>* ids, Arr<AString>* texts) {
    // Families that share a name fall into one group. The inner multimap keeps their types apart
    // even if these also have the same name.
    kvo::Map<AString, kvo::Multimap<AString, ElementId>> families;
    // Skips slave types, which have the same names as their masters.
    const RestrictedElemIterTest<FamilySymbol> isType;
    for (ElemIter iter(*doc, kProfiles, ElemIterOption::WholeDocument, &isType); !iter.isDone(); iter.increment()) {
        const ElemRecAccess type(iter.getElement());
        const ElementId familyId = RestrictedSymbolAccess::getSymbolFamilyId(type);
        if (familyId.isValid() && type.categoryId() == OST_ProfileFamilies && (!singleLoopOnly || hasOneLoop(type)) &&
            servesUsage(doc, familyId, usage))
            families[RestrictedSymbolAccess::getSymbolFamilyName(type)].emplace(
                RestrictedSymbolAccess::getSymbolName(type), type.id());
    }
    ids->clear();
    if (texts)
        texts->clear();
    for (const auto& [familyName, types] : families) {
        // A family "Cap" whose single type is "Cap" is listed as "Cap". With the types "Large" and
        // "Small" it gives "Cap:Large" and "Cap:Small".
        const bool isFamilyEnough = types.size() == 1 && types.begin()->first == familyName;
        for (const auto& [typeName, id] : types) {
            ids->append(id);
            if (texts)
                texts->append(isFamilyEnough ? familyName : familyName + ":" + typeName);
        }
    }
}

kvo::Set<ElementId> FamilyUtils::getProfileSymbols_(ADocument* doc, ProfileFamilyUsage::Enum usage,
                                                    bool singleLoopOnly) {
    Arr<ElementId> ids;
    getProfileFamSymbolIds(doc, singleLoopOnly, usage, &ids, nullptr);
    // The set orders by id, so the order by names is lost here.
    return kvo::Set<ElementId>(ids.begin(), ids.end());
}

kvo::Set<ElementId> FamilyUtils::getProfileSymbols(ADocument* document, ProfileFamilyUsage::Enum profileFamilyUsage,
                                                   bool singleLoopOnly) {
    static constexpr EntryPoint ep{
        "gensrc\\FamilyUtils.gen",
        "class kvo::Set<class ElementId,struct std::less<class ElementId>,class tnallc<class ElementId> > __cdecl "
        "FamilyUtils::getProfileSymbols(class ADocument *,enum ProfileFamilyUsage::Enum,bool)"};
    ep.notNull(__LINE__, document, "document");
    ep.named(__LINE__, profileFamilyUsage, "profileFamilyUsage");
    return ep.translate([&] { return getProfileSymbols_(document, profileFamilyUsage, singleLoopOnly); });
}
