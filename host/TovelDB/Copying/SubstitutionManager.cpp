/*
 * Replaces references to elements by letting the elements that depend on them update themselves.
 * Dependants come from the document's dependency records and are updated one after another through
 * their partition helpers. A single old element is replaced in one pass over its dependants. With
 * several, the pairs are first grouped by dependant, and each group is then put into an order in
 * which no replacement disturbs another. The first error ends the work, and updates made before it
 * are not undone here.
 */
#include "TovelDB/Copying/SubstitutionManager.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>
#include <utility>

A_CLASS_DEF(SubstitutionManager, AppInfo, A_CREATE)
A_FIELDS(SubstitutionManager, 1)

namespace {

// Elements that refer to the given one, including families whose own documents hold a copy of it.
kvo::Set<ElementId> findDependants(const ADocument& doc, ElementId id) {
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(&doc);
    // A set, so that an element found in several of the three lists is updated only once.
    kvo::Set<ElementId> dependants;
    for (ElementId child : dependencies.getTotalChildren(id))
        dependants.insert(child);
    for (ElementId child : dependencies.getPartialChildren(id))
        dependants.insert(child);
    for (ElementId child : dependencies.getWeightedChildren(id))
        dependants.insert(child);
    dependants.erase(id);
    return dependants;
}

}  // namespace

SubstitutionData& SubstitutionManager::getSubstitutionDataForEditor(int strategy, int nodeType) {
    // Each call overwrites the same member, so a reference from an earlier call shows the new
    // values, too.
    m_editorData = SubstitutionData(static_cast<SubstitutionStrategy::Enum>(strategy),
                                    static_cast<SubstitutionNodeType::Enum>(nodeType));
    return m_editorData;
}

Err SubstitutionManager::updateForSubstitution(const kvo::Set<ElementId>& dependants, ElementId oldId,
                                               const Arr<ElementId>& newIds, SubstitutionData* data) {
    for (ElementId id : dependants) {
        Element* element = getADocument()->getElement(id);
        // Missing elements and those without a helper count as successful.
        PartitionHelper* helper = element ? element->getPartitionHelper() : nullptr;
        const Err result = helper ? helper->updateForSubstitution(getADocument(), oldId, newIds, data) : Err_Success;
        if (result != Err_Success)
            return result;
    }
    return Err_Success;
}

// Updates a dependant that refers to several of the old elements. Chains are processed from their end; a cycle is
// broken with a temporary id.
Err SubstitutionManager::updateForPairs(ElementId dependantId, kvo::Map<ElementId, ElementId> pairs,
                                        SubstitutionData* data) {
    while (!pairs.empty()) {
        // A pair can be processed once its new id is no longer waiting to be replaced. With 1 to 2
        // and 2 to 3, the second pair goes first; otherwise references to 1 would become 2 and
        // then 3.
        const auto isLast = [&](const auto& pair) { return !pairs.count(pair.second); };
        auto next = std::ranges::find_if(pairs, isLast);
        if (next == pairs.end()) {
            // For a swap of 1 and 2 with the temporary id T, the pair 1 to 2 becomes 1 to T, and T
            // to 2 is added. The replacements are then 1 to T, 2 to 1 and T to 2, so the
            // references to 1 and 2 are never mixed up.
            next = pairs.begin();
            const ElementId standIn = getADocument()->reserveSequentialIds(1);
            pairs.emplace(standIn, std::exchange(next->second, standIn));
        }
        const auto [oldId, newId] = *next;
        pairs.erase(next);
        if (const Err result = updateForSubstitution({dependantId}, oldId, {newId}, data))
            return result;
    }
    return Err_Success;
}

// One old element may be replaced by several new ones; several old ones are replaced one to one.
Err SubstitutionManager::substituteAtRuntime(const Arr<ElementId>& oldIds, const Arr<ElementId>& newIds,
                                             const kvo::Map<GeomRef, GeomRef>*, SubstitutionData* data, int) {
    // An empty list of old ids passes this check and ends successfully without updating anything.
    if (oldIds.size() > 1 && oldIds.size() != newIds.size())
        return Err_InvalidInput;
    SubstitutionData ownData;
    if (!data)
        data = &ownData;
    Err result = Err_Success;
    if (oldIds.size() == 1) {
        kvo::Set<ElementId> dependants = findDependants(*getADocument(), oldIds[0]);
        // A new element may itself refer to the old one. It keeps that reference, or it would end
        // up referring to itself.
        for (ElementId id : newIds)
            dependants.erase(id);
        result = updateForSubstitution(dependants, oldIds[0], newIds, data);
    } else {
        // Collected completely before the first update, because updates change the references that
        // the search relies on. An element that refers to both 1 and 2 gets one map with both
        // pairs.
        kvo::Map<ElementId, kvo::Map<ElementId, ElementId>> pairsByDependant;
        // If an old id is listed twice, its first pair counts.
        for (int i = 0; i < oldIds.size(); ++i)
            for (ElementId id : findDependants(*getADocument(), oldIds[i]))
                if (id != newIds[i] && oldIds[i] != newIds[i])
                    pairsByDependant[id].emplace(oldIds[i], newIds[i]);
        for (auto it = pairsByDependant.begin(); it != pairsByDependant.end() && result == Err_Success; ++it)
            result = updateForPairs(it->first, it->second, data);
    }
    return result;
}
