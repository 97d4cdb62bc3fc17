// Turns the shared families that arrived inside a loaded family into independent families of the
// host, or merges them with host families of the same name. The constructor of the merging class
// collects the arrivals, indexes the older families by name and sorts the arrivals by dependency;
// exec then merges them one at a time. For each arrival, a map leads from arriving ids to the
// existing ones that take their place. References are remapped with it before anything replaced is
// deleted. A refusal ends the run, and nothing here undoes the merges that came before it.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/NestedSharedFamilies.h"

#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Loading/FamilyFit.h"
#include "Loading/FamilyLoadFailures.h"
#include "Loading/FamilyMerge.h"
#include "Loading/FamilyReload.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/TopoSort.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/RemapElemsFamilyUtils.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Search/ElementDeletionParentTest.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

AString getTypeName(const ADocument* doc, ElementId typeId) {
    AString name;
    return doc->getElement(typeId)->getName(&name);
}

// The families that a family requires, and those copied in its separate document.
class SharedFamilyParents : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    SharedFamilyParents(const ADocument* doc, const kvo::Set<ElementId>& among)
        : m_doc(doc), m_among(among), m_admits(doc), m_needs(doc, &among, &m_admits) {}
    Err operator()(ElementId id, Arr<ElementId>* parents) const override {
        const auto* family = m_doc->getElementAs<FamilyBase>(id);
        // The keys of this map are ids in the host, so a family found there has a copy in the
        // separate document and must be merged first. The family itself is skipped, as it would
        // otherwise be its own parent and form a cycle.
        if (const FamilyDocument* record = family ? family->getFamilyDocument() : nullptr)
            for (ElementId other : m_among)
                if (other != id && record->getBig2SmallMap().count(other))
                    parents->append(other);
        return m_needs(id, parents);
    }

private:
    const ADocument* m_doc;
    // Held by reference, so the set must outlive this object.
    const kvo::Set<ElementId>& m_among;
    // Must be declared before m_needs, which receives its address during construction.
    const FamilyHelperBasedParentAdmissibilityTest m_admits;
    const ElementDeletionParentTest m_needs;
};

// Sorts each family after those that it requires.
void sortSharedFamiliesByDependency(const ADocument* doc, Arr<ElementId>* ids) {
    const kvo::Set<ElementId> all(ids->begin(), ids->end());
    Arr<ElementId> sorted, cycle;
    if (topoSortElementIds(all, SharedFamilyParents(doc, all), &sorted, &cycle) == Err_Success) {
        *ids = sorted;
        return;
    }
    // In a cycle no order suits every family. The ids then keep the order they came in, and the
    // load goes on.
    A_WARN("Failed to sort Shared Families during Family Load. See journal for more info.");
    FYI::fyiComment("FamilySorter: cycle:");
    for (ElementId id : cycle)
        FYI::fyiComment("FamilySorter: " + getFamDbgStr(doc, id, true));
}

// If the host is itself a family document, its elements may belong to its owner family. That
// doesn't count as being inside a family.
bool isInside(const ADocument* doc, const Element* element) {
    return element->isInAFamily() && element->getFamilyId() != doc->getOwnerFamilyId();
}

// A shared family and its types don't belong to another family.
void releaseFromHoldingFamily(ADocument* doc, Element* element) {
    if (!isInside(doc, element))
        return;
    A_WARN("Element should not be in a family");
    if (auto* holder = doc->getElementAs<FamilyBase>(element->getFamilyId()))
        holder->releaseIntoHostADoc(element->getId());
    else
        A_WARN("Family gone");
}

class NestedMerge {
public:
    NestedMerge(ADocument* doc, Family* loaded, int numElements, LoadFamAuxData* options)
        : m_doc(doc), m_loaded(loaded), m_options(options) {
        // The loaded family has the first id, so the search starts one after it. With id 5000 and
        // 4 elements, ids 5001 to 5003 are examined.
        for (int offset = 1; offset < numElements; ++offset) {
            const auto* family = doc->getElementAs<Family>(ElementId(loaded->getId().getInt() + offset));
            if (family && family->isShared())
                m_arrivals.append(family->getId());
        }
        // Without arrivals, neither names nor an order are needed, and exec succeeds without doing
        // anything.
        if (m_arrivals.empty())
            return;
        nameExistingFamilies();
        sortSharedFamiliesByDependency(doc, &m_arrivals);
    }
    Err exec(Arr<ElementId>* remaining) {
        for (ElementId id : m_arrivals) {
            // Looked up again by id, because merging an earlier arrival deletes elements. One that
            // has disappeared is skipped and doesn't fail the load.
            auto* arrival = m_doc->getElementAs<Family>(id);
            if (!arrival) {
                A_WARN("Shared family is gone!");
                continue;
            }
            if (isInside(m_doc, arrival))
                A_WARN("Nested shared family");
            if (!merge(arrival, remaining))
                return Err_Failure;
        }
        return Err_Success;
    }

private:
    void nameExistingFamilies();
    Family* findExisting(const Family* arrival) const;
    bool refuseForDrawnInPlace(const Family* arrival) const;
    bool chooseWinner(Family* existing, Family* arrival, bool* newWins);
    bool merge(Family* arrival, Arr<ElementId>* remaining);
    void mergeWithExisting(Family* existing, Family* arrival, bool newWins, const Arr<ElementId>& newTypes);
    void matchTypesByName(const Arr<ElementId>& newTypes, const Arr<ElementId>& oldTypes);
    void moveUnmatchedTypes(Family* winner, const Arr<ElementId>& newTypes);

    ADocument* m_doc;
    Family* m_loaded;
    LoadFamAuxData* m_options;
    Arr<ElementId> m_arrivals;
    kvo::Map<AString, ElementId> m_existing;  // independent families; names ignore case

    // For the arriving family being merged
    IdMap m_newToOld;
    // Only collected during the merge, and deleted once references have been remapped and
    // unmatched types moved.
    Arr<ElementId> m_toDelete;
};

// Nested families are ignored: they are unrelated to a shared family with the same name.
void NestedMerge::nameExistingFamilies() {
    for (ElementId id : m_doc->getElementTable().getIds(Family::s_GetARunTimeClass())) {
        const auto* family = m_doc->getElementAs<Family>(id);
        // Transplanted elements have ids from the loaded family's upwards, so stopping here keeps
        // arrivals out of the index. This relies on getIds returning ascending ids: with a loaded
        // family 5000, families 812 and 4100 are indexed, but 5002 is not.
        if (id >= m_loaded->getId())
            break;
        // If two names differ only in case, the first family stays in the index and the second
        // causes a warning.
        if (!isInside(m_doc, family) && id != m_doc->getOwnerFamilyId() &&
            !m_existing.emplace(AString(family->getName().foldCase()), id).second)
            A_WARN_SEVERITY(5, "Duplicate family name: " + family->getName());
    }
}

// The name must be folded just as in nameExistingFamilies, or the lookup fails. If the indexed
// family has since been deleted, the result is null, and the arrival is treated as new.
Family* NestedMerge::findExisting(const Family* arrival) const {
    const ElementId* id = kvo::find(m_existing, AString(arrival->getName().foldCase()));
    auto* existing = id ? m_doc->getElementAs<Family>(*id) : nullptr;
    if (id && !existing)
        A_WARN("Family gone!");
    return existing;
}

// The result is false in any case, so that chooseWinner can return it directly.
bool NestedMerge::refuseForDrawnInPlace(const Family* arrival) const {
    Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::NestedDoesNotFit));
    failure->setMessageStrings(arrival->getName(), m_loaded->getName(),
                               AString::loadStr(ResourceId("IDS_LOAD_PART_DRAWN_IN_PLACE")));
    m_doc->postFailure(std::move(failure));
    return false;
}

// If both are the same version, the user isn't asked. False if the load must stop.
bool NestedMerge::chooseWinner(Family* existing, Family* arrival, bool* newWins) {
    *newWins = !existing;
    if (existing && (existing->isInPlace() || existing->isAdHoc()))
        return refuseForDrawnInPlace(arrival);
    // A new name makes the arrival the winner, while equal versions keep the existing family.
    // Invalid GUIDs don't count as equal, or two families without a version would pass for the
    // same one.
    if (!existing || (existing->getFamDocGUID().isValid() && existing->getFamDocGUID() == arrival->getFamDocGUID()))
        return true;
    // The answer is read only after this call. The arrival wins if there are no options or if
    // reloadAnswer is unset; otherwise the existing family stays.
    if (!canReloadFamily(m_doc, existing, isFamInUse(m_doc, existing), arrival, m_options, m_loaded))
        return false;
    *newWins = !m_options || !m_options->reloadAnswer;
    return true;
}

bool NestedMerge::merge(Family* arrival, Arr<ElementId>* remaining) {
    // Both are left over from the previous arrival, whose ids must not be remapped or deleted
    // again.
    m_newToOld.clear();
    m_toDelete.clear();
    Family* existing = findExisting(arrival);
    bool newWins = false;
    // Both checks come before the first edit, so a refusal doesn't leave this family half merged.
    if (!checkFamilyCompatibleForLoad(arrival, m_doc, m_loaded, nullptr) || !chooseWinner(existing, arrival, &newWins))
        return false;
    renameDuplicateFamParams(arrival, false);
    Arr<ElementId> newTypes, slaves;
    // Only master types are matched and moved below, so the arrival's slaves are deleted
    // beforehand.
    arrival->collectExistingMasterIds(&newTypes, &slaves, nullptr);
    m_doc->deleteElementsAndChildren(slaves);
    if (newWins)
        releaseFromHoldingFamily(m_doc, arrival);
    Family* winner = newWins ? arrival : existing;
    const bool isOtherCategory = existing && existing->getFamilyCategoryId() != arrival->getFamilyCategoryId();
    if (existing)
        mergeWithExisting(existing, arrival, newWins, newTypes);
    // Needs the map that mergeWithExisting fills. Without an existing family the map is empty, so
    // all types stay with the arrival and none is deleted.
    moveUnmatchedTypes(winner, newTypes);
    // The tracking must hear of the replaced types while they still exist, so this comes before
    // the deletion.
    if (auto* tracking = asKindOf<ElementTracking>(AppInfo::getAppInfoFW(m_doc, AppInfoType::ElementTracking));
        tracking && isOtherCategory)
        for (ElementId id : m_toDelete)
            if (m_doc->getElementAs<FamilySymbol>(id))
                tracking->onElementChangeCategory(id);
    m_doc->deleteElementsAndChildren(m_toDelete);
    if (newWins) {
        getOrCreateFamilyMgr(m_doc)->addLoadedFamily(arrival->getId());
        arrival->computeFamSymDepObjs();
        arrival->markAtomTouched(AtomType::Finish);
    } else if (m_loaded->getFamilyDocument()) {
        m_loaded->markAtomTouched(AtomType::FamilyDocument);
        winner->markAtomTouched(AtomType::FamilyDocument);  // its copy in that document is still the arriving one
    }
    remaining->append(winner->getId());
    return true;
}

void NestedMerge::mergeWithExisting(Family* existing, Family* arrival, bool newWins, const Arr<ElementId>& newTypes) {
    Family *winner = newWins ? arrival : existing, *loser = newWins ? existing : arrival;
    renameDuplicateFamParams(existing, false);
    Arr<ElementId> oldTypes;
    existing->collectExistingMasterIds(&oldTypes, nullptr, nullptr);
    FamilyTypeTable winnerTypes;
    constructEffectiveFamTypeTable(m_doc, winner, &winnerTypes);
    // The types passed are those of the losing family: the existing ones if the arrival wins,
    // otherwise the arriving ones. The winner's table serves as both table arguments.
    mergeFamilyTypesAndParams({m_doc, arrival, existing, newWins ? oldTypes : newTypes, &winnerTypes, &winnerTypes,
                               newWins, s_bOverwriteValuesOfNestedFamilies, &m_toDelete},
                              &m_newToOld);
    // Completes the map, which both remapping calls below rely on.
    matchTypesByName(newTypes, oldTypes);
    RemapElemsFamilyUtils::remapAllFamElems(m_doc, m_loaded, m_newToOld, true, true, true);
    // Arrivals that are still waiting for their own merge may refer to types of this one.
    RemapElemsFamilyUtils::remapOtherFamElems(m_doc, m_arrivals, arrival->getId(), m_newToOld);
    substituteFamilyAtRuntime(m_doc, winner, loser);
    // Only queued here: moveUnmatchedTypes still has to take the unmatched types out of a losing
    // arrival, and deleting it now could take them along.
    m_toDelete.append(loser->getId());
}

// If the arriving type is active, its existing counterpart is activated, too.
void NestedMerge::matchTypesByName(const Arr<ElementId>& newTypes, const Arr<ElementId>& oldTypes) {
    // Unlike family names, type names are compared as they stand, without folding case.
    kvo::Map<AString, ElementId> newByName;
    for (ElementId id : newTypes)
        newByName.emplace(getTypeName(m_doc, id), id);
    for (ElementId oldId : oldTypes) {
        const ElementId* newId = kvo::find(newByName, getTypeName(m_doc, oldId));
        // The emplace fails if the arriving type already has a counterpart, from the parameter
        // merge or from an earlier type of the same name. The first pairing stays.
        if (!newId || !m_newToOld.emplace(*newId, oldId).second)
            continue;
        auto* old = m_doc->getElementAs<FamilySymbol>(oldId);
        // The arriving type will be deleted, so its active state has to be carried over. An
        // existing type is never deactivated here.
        if (old->isActive() || !m_doc->getElementAs<FamilySymbol>(*newId)->isActive())
            continue;
        old->setActive(true, nullptr);
        old->markTouchedAfterParamChange();
    }
}

void NestedMerge::moveUnmatchedTypes(Family* winner, const Arr<ElementId>& newTypes) {
    for (ElementId id : newTypes) {
        // A matched type survives as the existing element even if the arriving family wins, so its
        // id in the host stays the same.
        if (m_newToOld.count(id)) {
            m_toDelete.append(id);
            continue;
        }
        auto* type = m_doc->getElementAs<FamilySymbol>(id);
        releaseFromHoldingFamily(m_doc, type);
        type->setFamily(winner->getId());
        // A type that moves may still refer to arriving ids that were replaced in the merge.
        RemapElemsFamilyUtils::remapElemAndGRep(m_doc, type, m_newToOld);
    }
}

}  // namespace

// If a later family fails, those merged before it have already been appended to the result.
Err mergeNestedSharedFamilies(ADocument* doc, Family* loadedFamily, int numElements, LoadFamAuxData* options,
                              Arr<ElementId>* remaining) {
    return NestedMerge(doc, loadedFamily, numElements, options).exec(remaining);
}
