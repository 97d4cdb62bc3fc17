// A tracker answers all queries like its master. A copied tracker starts empty.
#define A_SOURCE "Elem\\FamilySlaveTracker"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"

namespace {

// Makes the tracker follow its master in all questions of partitions. The base class answers only
// where the master can't be found, or in addition to it.
class FamilySlaveTrackerElemPartitionHelper : public PartitionHelper {
public:
    explicit FamilySlaveTrackerElemPartitionHelper(FamilySlaveTrackerElem* tracker)
        : PartitionHelper(tracker), m_tracker(tracker) {}

    bool goesToSystemPartition(bool isAskedForOwn, PartitionType::Enum* type, PartitionId* partition,
                               TransferProjectStandardsOptions* options) const override {
        if (const FamilySymbol* master = m_tracker->getMaster())
            return master->getPartitionHelper()->goesToSystemPartition(isAskedForOwn, type, partition, options);
        A_WARN("Invalid master id in FamilySlaveTrackerElemPartitionHelper");
        return PartitionHelper::goesToSystemPartition(isAskedForOwn, type, partition, options);
    }
    // Only the id of the master is needed here, so the element itself isn't looked up. The base
    // class is asked as well and may propose another owner, the one with the higher priority being
    // kept.
    bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
        if (m_tracker->getMasterId().isValid())
            owner->assignOwnerIfHigherPriority(m_tracker->getMasterId(), PartitionMembershipPriority::SlaveTracker,
                                               ReportDirective::Kind1);
        else
            A_WARN("Invalid master id in FamilySlaveTrackerElemPartitionHelper");
        return PartitionHelper::goesToPartitionOfOtherElement(owner);
    }
    // The merge changes ids, and an order that was sorted by the old ones no longer holds. The
    // cell is only told so here; the maps aren't used.
    void remapIdsInSafeMerge(const MergeIdMaps&) override {
        if (auto* cell = m_tracker->getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>())
            cell->invalidateComplexSortOrder_();
        else
            A_WARN("No SlaveTrackerCell");
    }
    bool elementNeverInDesignOption(FailureDefinitionId*) const override { return true; }

private:
    // Not owned. The tracker creates this helper for itself and passes its own address.
    FamilySlaveTrackerElem* m_tracker;
};

class FamilySlaveTrackerElemPasteHelper : public PasteHelper {
public:
    explicit FamilySlaveTrackerElemPasteHelper(FamilySlaveTrackerElem* tracker)
        : PasteHelper(tracker), m_tracker(tracker) {}

    // The tracker of the type that matches the master.
    ElementId getMatchingElementInOtherDocument(const ADocument* other, ElementId* id,
                                                MatchType::Enum* match) const override {
        // Set first, so that the caller gets a defined value even if the master is gone and its
        // helper is never asked.
        if (match)
            *match = MatchType::None;
        const FamilySymbol* master = m_tracker->getMaster();
        // Takes the way through the master: if tracker 11 belongs to master 10, and 10 matches
        // type 70 in the other document, the result is the tracker of type 70. It is invalid if
        // there is no master, no match or no tracker there.
        const ElementId found =
            master ? master->getPasteHelper()->getMatchingElementInOtherDocument(other, id, match) : ElementId();
        const auto* type = other->getElementAs<FamilySymbol>(found);
        return type ? type->getSlaveTrackerId() : ElementId();
    }
    Err updateAfterPasteInto(ADocument*, const kvo::Set<ElementId>&, const kvo::Set<ElementId>& pasted,
                             UpdateAfterPasteArgs*) override {
        // Only a tracker that was itself pasted is emptied; one that was in the document before
        // keeps its lists.
        if (pasted.contains(m_tracker->getId()))
            m_tracker->clear();
        return Err_Success;
    }
    bool shouldRebuildCorruptedContainerImpl(const void*, const AString&,
                                             Owner<CorruptedContainerCleanupCB>*) const override {
        // Rebuilding loses nothing, as the lists can be regained from the document with
        // rebuildTrackerFromScratch.
        return true;
    }

protected:
    bool retainAsParentInCuttingImpl() const override { return true; }  // it is copied with its master

private:
    FamilySlaveTrackerElem* m_tracker;
};

class FamilySlaveTrackerElemFamilyHelper : public FamilyHelper {
public:
    explicit FamilySlaveTrackerElemFamilyHelper(FamilySlaveTrackerElem* tracker) : m_tracker(tracker) {}

    bool dontActivateParentSymbols() const override { return true; }
    bool contributesToFamSym() const override { return false; }
    // Slaves and instances are not saved with the family.
    void addDeletionParentsToIgnoreForFamSave(kvo::Set<ElementId>* ids) const override {
        // The cell puts its real parents into this local set, which is thrown away, so they still
        // count when the family is saved. Only the ids it merely references reach the caller's set
        // and are ignored.
        kvo::Set<ElementId> parents;
        if (const auto* cell = m_tracker->getCells().getUniqueCell<SlaveTrackerCell>())
            cell->addDeletionParents(m_tracker, nullptr, &parents, nullptr, ids);
        else
            A_WARN("No SlaveTrackerCell");
    }
    // Fits the method above: what was ignored for the save is missing in the copy, so the lists
    // must not go on naming it.
    void updateAfterCopyForFamSave(bool) override { m_tracker->clear(); }
    bool isSharedFamilyRelated() const override {
        const FamilySymbol* master = getMaster();
        const FamilyHelper* helper = master ? master->getFamilyHelper() : nullptr;
        // A tracker without a master counts as not shared.
        return helper && helper->isSharedFamilyRelated();
    }
    bool skipMyParentInFamilySort(ElementId) const override {
        // Called only for its warning about a missing master; the result isn't used.
        getMaster();
        return false;  // never needed for a family
    }

private:
    const FamilySymbol* getMaster() const {
        const FamilySymbol* master = m_tracker->getMaster();
        if (!master)
            A_WARN("No family symbol in FamilySlaveTrackerElemFamilyHelper");
        return master;
    }
    FamilySlaveTrackerElem* m_tracker;
};

class FamilySlaveTrackerElemRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
    bool wildcardDependencyIsValid(const Element*) const override { return true; }
};

// Made for a class and not for a single element, unlike the helper above, which each tracker
// creates for itself.
struct TrackerInDelayedPropagation : RegenHelperDetached {
    using RegenHelperDetached::RegenHelperDetached;
    bool isAlwaysInDelayedPropagation() const override { return true; }
    bool canBePropagatedToInDP() const override { return true; }
};
struct GlobalTrackerInDelayedPropagation : TrackerInDelayedPropagation {
    using TrackerInDelayedPropagation::TrackerInDelayedPropagation;
    // The map of the global element must follow every instance, so a change of FamilyInstance or a
    // class derived from it always reaches it. For other classes this override returns false.
    bool shouldAlwaysBePropagatedToInDP(const ARuntimeClass* changed) const override {
        return changed->isDerivedFrom(FamilyInstance::s_GetARunTimeClass());
    }
};
// Nothing refers to these two constants by name. Their use lies in being constructed with the
// class they apply to, so they must not be removed as unused.
const TrackerInDelayedPropagation kTrackers(FamilySlaveTrackerElem::s_GetARunTimeClass());
const GlobalTrackerInDelayedPropagation kGlobal(FamilySlaveTrackerGlobal::s_GetARunTimeClass());

}  // namespace

// This and the next three create the helper on the first call and keep it in a member, so later
// calls return the same object.
PartitionHelper* FamilySlaveTrackerElem::getPartitionHelper() {
    return makeOnce<FamilySlaveTrackerElemPartitionHelper>(m_oPartitionHelper, this);
}
PasteHelper* FamilySlaveTrackerElem::getPasteHelper() {
    return makeOnce<FamilySlaveTrackerElemPasteHelper>(m_oPasteHelper, this);
}
FamilyHelper* FamilySlaveTrackerElem::getFamilyHelper() {
    return makeOnce<FamilySlaveTrackerElemFamilyHelper>(m_familyHelper, this);
}
RegenHelper* FamilySlaveTrackerElem::getRegenHelper() {
    return makeOnce<FamilySlaveTrackerElemRegenHelper>(m_oRegenHelper, this);
}

// The const versions cast because the first call has to set that member. Without the cast, the
// call would pick this same overload again and never end.
const PartitionHelper* FamilySlaveTrackerElem::getPartitionHelper() const {
    return const_cast<FamilySlaveTrackerElem*>(this)->getPartitionHelper();
}
const PasteHelper* FamilySlaveTrackerElem::getPasteHelper() const {
    return const_cast<FamilySlaveTrackerElem*>(this)->getPasteHelper();
}
const FamilyHelper* FamilySlaveTrackerElem::getFamilyHelper() const {
    return const_cast<FamilySlaveTrackerElem*>(this)->getFamilyHelper();
}
const RegenHelper* FamilySlaveTrackerElem::getRegenHelper() const {
    return const_cast<FamilySlaveTrackerElem*>(this)->getRegenHelper();
}
