// Stores the master type of every instance that uses a slave; there is one such element per document. Its step follows
// all changes of instances and types, and touches the trackers concerned.
#pragma once

#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"

class FamilySlaveTrackerGlobal : public UniqueElement {
    A_CLASS(FamilySlaveTrackerGlobal)
public:
    // Also succeeds if there already is one.
    static Err createFamilySlaveTrackerGlobal(ADocument* doc);
    static FamilySlaveTrackerGlobal* getFamilySlaveTrackerGlobal(const ADocument* doc);  // null if there is none
    static void clear(ADocument* doc);
    // Adds instances that use slaves of the master.
    static void rebuildForMaster(ADocument* doc, ElementId masterId, const kvo::Set<ElementId>& instances);

    // Its atom; that of the invalid id if the document has none.
    static Atom getFamilySlaveTrackerGlobalAtom(const ADocument* doc);
    Atom getAtom() const;
    const kvo::Map<ElementId, ElementId>& getInstanceToMasterMap() const { return m_instanceToMasterMap; }
    void setMasterOfInstance(ElementId instanceId, ElementId masterId);  // -1: doesn't use a slave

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

// Changes in the current regeneration, by the id of the tracker concerned.
class FamilySlaveTrackerRegenTempData : public RegenTempDataEntry {
    A_CLASS(FamilySlaveTrackerRegenTempData)
public:
    FamilySlaveTrackerRegenTempData() : RegenTempDataEntry(true) {}
    static const FamilySlaveTrackerRegenTempData* find(const ADocument* doc);  // null if nothing has changed

    void addInstances(ElementId trackerId, kvo::Set<ElementId>* ids) const;
    void addSlaves(ElementId trackerId, kvo::Set<ElementId>* ids) const;

    kvo::Map<ElementId, kvo::Set<ElementId>> m_instances, m_slaves;
};

// Slaves created by steps in the current regeneration, by master.
class UnprocessedSlavesRegenTempData : public WildcardRegenTempDataEntry {
    A_CLASS(UnprocessedSlavesRegenTempData)
public:
    explicit UnprocessedSlavesRegenTempData(const Atom& wildcard) : WildcardRegenTempDataEntry(wildcard, true) {}
    void addSlaves(ElementId masterId, kvo::Set<ElementId>* ids) const;

    kvo::Map<ElementId, kvo::Set<ElementId>> m_slaves;
};

// Atoms of the steps that create slaves.
const Arr<Atom>& getNewSlaveAtoms();
