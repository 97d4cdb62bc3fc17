// Maintains two sets of ids, slaves and their instances, and answers lookups by key from a sorted
// list derived from the first set. During regeneration SlaveTrackerStep finds the cell and calls
// update(), which asks the derived class what changed and hands complete new sets to
// updateTracker_. Deletion takes the same path through updateForDeletion, so the added and removed
// hooks run for both. clear_ bypasses these hooks. A change of the slave set has to invalidate the
// sort order, because findSlave relies on it.
#define A_SOURCE "Family\\SlaveTrackerCell"
#include "TovelDB/Families/SlaveTrackerCell.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>

// The sorted list isn't among the fields, so fieldsReplaced_ invalidates it whenever the sets are
// replaced from outside.
A_CLASS_DEF(SlaveKey, AObject, A_ABSTRACT)
A_FIELDS(SlaveKey, 0)
A_CLASS_DEF(SlaveTrackerCell, Cell, A_ABSTRACT)
A_FIELDS(SlaveTrackerCell, 0, A_F(m_slaveIds), A_F(m_instanceIds), A_F(m_deferredDeletedSlaveIds))

namespace {

class SlaveTrackerStep : public RegenStep {
public:
    explicit SlaveTrackerStep(ElementId element) : RegenStep(AtomType::SlaveTracker, element) {}
    // Serves two purposes: with `parents` it reports the atoms that the step depends on and
    // changes nothing, without it the update runs. An element or cell that no longer exists counts
    // as success, since there is nothing left to update.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* element = doc->getElement(getElementId());
        const SlaveTrackerCell* cell = element ? element->getCells().getUniqueCell<SlaveTrackerCell>() : nullptr;
        if (!cell)
            return Err_Success;
        if (parents) {
            cell->addTrackerParentAtoms(parents);
            return Err_Success;
        }
        return const_cast<SlaveTrackerCell*>(cell)->update(doc);
    }
};

}  // namespace

SlaveKey::~SlaveKey() = default;
SlaveTrackerCell::~SlaveTrackerCell() = default;

// ---- The two sets ----------------------------------------------------------------------------------------------

void SlaveTrackerCell::clear_() {
    // Comes before the first change, as in updateTracker_. onSlaveRemoved isn't called for the ids
    // dropped here.
    preTouchElement();
    m_slaveIds.clear();
    m_instanceIds.clear();
    m_deferredDeletedSlaveIds.clear();
    invalidateComplexSortOrder_();
    // A cell that isn't attached to an element has nothing to mark.
    if (getElement_())
        getElement_()->markAtomTouched(AtomType::SlaveTrackerReset);
}

void SlaveTrackerCell::updateTracker_(const kvo::Set<ElementId>& slaves, const kvo::Set<ElementId>& instances,
                                      bool replace) {
    // Works on copies because the sets passed in are const and the old ids may have to be merged
    // in.
    kvo::Set<ElementId> newSlaves = slaves;
    kvo::Set<ElementId> newInstances = instances;
    if (!replace) {
        newSlaves.insert(m_slaveIds.begin(), m_slaveIds.end());
        newInstances.insert(m_instanceIds.begin(), m_instanceIds.end());
    }
    // Without a difference the element isn't touched, no hook runs and the sort order stays as it
    // is.
    if (newSlaves == m_slaveIds && newInstances == m_instanceIds)
        return;
    preTouchElement();
    // The hooks run before the swap, so getSlaveIds() still returns the old set inside them. Going
    // from {5, 7} to {7, 9} calls onSlaveAdded(9), then onSlaveRemoved(5).
    for (ElementId id : newSlaves)
        if (!m_slaveIds.count(id))
            onSlaveAdded(id);
    for (ElementId id : m_slaveIds)
        if (!newSlaves.count(id))
            onSlaveRemoved(id);
    m_slaveIds.swap(newSlaves);
    m_instanceIds.swap(newInstances);
    invalidateComplexSortOrder_();
}

// Checks only what has changed. A slave that has lost its last instance stays.
Err SlaveTrackerCell::update(ADocument* doc) {
    // Changed and unprocessed ids go into the same set, so an id reported by both is checked once.
    kvo::Set<ElementId> changedSlaves;
    kvo::Set<ElementId> changedInstances;
    getChangedSlaveIds(nullptr, &changedSlaves);
    getUnprocessedSlaveIds_(&changedSlaves);
    getChangedInstanceIds(nullptr, &changedInstances);
    getUnprocessedInstanceIds_(&changedInstances);

    kvo::Set<ElementId> slaves = m_slaveIds;
    kvo::Set<ElementId> instances = m_instanceIds;
    // Slaves are settled before instances, because the loop below looks up the slave of an
    // instance in this set.
    for (ElementId id : changedSlaves) {
        if (doc->isElementValid(id) && isSlaveOfMaster(id))
            slaves.insert(id);
        else
            slaves.erase(id);
    }
    // An instance can bring in its slave. If instance 31 switches from slave 20 to a new slave 24,
    // 24 is added, 31 stays listed and 20 remains although nothing may use it now. An instance
    // that is gone or has no valid slave is dropped.
    for (ElementId id : changedInstances) {
        const ElementId slaveId = doc->isElementValid(id) ? getSlaveIdOfInstance(id) : ElementId();
        if (slaveId.isValid() && (slaves.count(slaveId) || isSlaveOfMaster(slaveId))) {
            instances.insert(id);
            slaves.insert(slaveId);
        } else {
            instances.erase(id);
        }
    }
    // The local sets started as copies of the current ones, so they are complete. Merging instead
    // of replacing would bring back the ids erased above.
    updateTracker_(slaves, instances, true);
    const SlaveTrackerUpdateContext context{!doc->isContentDocument()};
    // Runs even if the sets came out unchanged.
    checkAfterUpdate(&context);
    return Err_Success;
}

ElementId SlaveTrackerCell::findSlave(const SlaveKey& key) const {
    if (!m_isSorted) {
        std::vector<std::pair<Owner<SlaveKey>, ElementId>> slaves;
        // Slaves for which no key can be created are left out of the sorted list and can't be
        // found.
        for (ElementId id : m_slaveIds)
            if (Owner<SlaveKey> slaveKey = createSlaveKey(id))
                slaves.emplace_back(std::move(slaveKey), id);
        // Each key is created once for sorting, not once per comparison. A stable sort keeps
        // slaves with equal keys in the order of the set, which decides which of them is found.
        std::stable_sort(slaves.begin(), slaves.end(),
                         [](const auto& a, const auto& b) { return a.first->isLessThan(b.first.get()); });
        m_sortedSlaveIds.clear();
        for (const auto& [slaveKey, id] : slaves)
            m_sortedSlaveIds.append(id);
        m_isSorted = true;
    }
    // Just the ids are kept, so the binary search creates keys again for the few slaves that it
    // visits, about 7 of 100.
    auto found = std::lower_bound(m_sortedSlaveIds.begin(), m_sortedSlaveIds.end(), key,
                                  [this](ElementId id, const SlaveKey& wanted) {
                                      const Owner<SlaveKey> slaveKey = createSlaveKey(id);
                                      return slaveKey && slaveKey->isLessThan(&wanted);
                                  });
    if (found == m_sortedSlaveIds.end())
        return ElementId();
    // lower_bound yields the first slave that isn't less than the key, which may be a greater one,
    // hence the test for equality. isLessThan and isEqualTo have to agree for this to work.
    const Owner<SlaveKey> slaveKey = createSlaveKey(*found);
    return slaveKey && slaveKey->isEqualTo(&key) ? *found : ElementId();
}

void SlaveTrackerCell::checkConsistency_() const {
    const ADocument* doc = getDocument_();
    // Without a document each id is reported.
    for (ElementId id : m_slaveIds)
        if (!doc || !doc->isElementValid(id) || !isSlaveOfMaster(id))
            A_WARN(AString::format("%d is listed as a slave but isn't one", id.getInt()));
    for (ElementId id : m_instanceIds)
        if (!doc || !doc->isElementValid(id) || !m_slaveIds.count(getSlaveIdOfInstance(id)))
            A_WARN(AString::format("Instance %d is listed, but its slave isn't", id.getInt()));
}

void SlaveTrackerCell::dump(ADumpContext& out) const {
    out.printf("%d slaves:", static_cast<int>(m_slaveIds.size()));
    for (ElementId id : m_slaveIds)
        out.printf(" %d", id.getInt());
    out.printf("\n%d instances:", static_cast<int>(m_instanceIds.size()));
    for (ElementId id : m_instanceIds)
        out.printf(" %d", id.getInt());
    out.printf("\n");
}

// ---- Cell ------------------------------------------------------------------------------------------------------

void SlaveTrackerCell::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    steps->append(new SlaveTrackerStep(element->getId()));
}

// SlaveTracker stands for the result of the step, SlaveTrackerReset is what clear_ marks as
// touched.
void SlaveTrackerCell::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::SlaveTracker, element->getId()));
    atoms->append(Atom(AtomType::SlaveTrackerReset, element->getId()));
}

// The ids go into `referenced` and not into `parents`, so the tracked elements are reported as
// mentioned by this cell, not as its deletion parents.
void SlaveTrackerCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                          kvo::Set<ElementId>* referenced) const {
    if (!referenced)
        return;
    referenced->insert(m_slaveIds.begin(), m_slaveIds.end());
    referenced->insert(m_instanceIds.begin(), m_instanceIds.end());
}

bool SlaveTrackerCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                         const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // Filters copies and lets updateTracker_ compare them with the members, so onSlaveRemoved also
    // runs for slaves that are being deleted and must cope with that.
    kvo::Set<ElementId> slaves = m_slaveIds;
    kvo::Set<ElementId> instances = m_instanceIds;
    const auto isGone = [&](ElementId id) { return isDeleted(id); };  // copying the closure would slice it
    std::erase_if(slaves, isGone);
    std::erase_if(instances, isGone);
    updateTracker_(slaves, instances, true);
    return false;
}
