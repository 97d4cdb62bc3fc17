// The one element of a document that knows the master type of every instance that is built from a slave. Its step
// follows all changes of instances and types, finds the trackers that they concern, and wakes those.
#pragma once

#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"

class FamilySlaveTrackerGlobal : public UniqueElement {
    A_CLASS(FamilySlaveTrackerGlobal)
public:
    // Succeeds as well when there is one.
    static Err createFamilySlaveTrackerGlobal(ADocument* doc);
    static FamilySlaveTrackerGlobal* getFamilySlaveTrackerGlobal(const ADocument* doc);  // null when there is none
    static void clear(ADocument* doc);
    // Adds instances that are built from slaves of the master.
    static void rebuildForMaster(ADocument* doc, ElementId masterId, const kvo::Set<ElementId>& instances);

    // Its atom; that of the invalid id when the document has none.
    static Atom getFamilySlaveTrackerGlobalAtom(const ADocument* doc);
    Atom getAtom() const;
    const kvo::Map<ElementId, ElementId>& getInstanceToMasterMap() const { return m_instanceToMasterMap; }
    void setMasterOfInstance(ElementId instanceId, ElementId masterId);  // -1: built from no slave

    // ---- Element ------------------------------------------------------------------------------------------------
    int getUniqueElementKey() const override;
    int getPartitionTypeForGoesToSystemPartition() const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    bool canRefViolateDesignOptionRules(const Element* referring) const override;

private:
    FamilySlaveTrackerGlobal() = default;
    explicit FamilySlaveTrackerGlobal(ADocument* doc) : UniqueElement(doc) {}

    kvo::Map<ElementId, ElementId> m_instanceToMasterMap;
};

// What changed in this regeneration, by the id of the tracker that it concerns.
class FamilySlaveTrackerRegenTempData : public RegenTempDataEntry {
    A_CLASS(FamilySlaveTrackerRegenTempData)
public:
    FamilySlaveTrackerRegenTempData() : RegenTempDataEntry(true) {}
    static const FamilySlaveTrackerRegenTempData* find(const ADocument* doc);  // null when nothing changed

    void addInstances(ElementId trackerId, kvo::Set<ElementId>* ids) const;
    void addSlaves(ElementId trackerId, kvo::Set<ElementId>* ids) const;

    kvo::Map<ElementId, kvo::Set<ElementId>> m_instances, m_slaves;
};

// Slaves that steps have made in this regeneration, by their master.
class UnprocessedSlavesRegenTempData : public WildcardRegenTempDataEntry {
    A_CLASS(UnprocessedSlavesRegenTempData)
public:
    explicit UnprocessedSlavesRegenTempData(const Atom& wildcard) : WildcardRegenTempDataEntry(wildcard, true) {}
    void addSlaves(ElementId masterId, kvo::Set<ElementId>* ids) const;

    kvo::Map<ElementId, kvo::Set<ElementId>> m_slaves;
};

// Of the steps that make slaves.
const Arr<Atom>& getNewSlaveAtoms();
