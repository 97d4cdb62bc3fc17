// Keeps track of the slave types created from a master type and the instances that use them, to avoid searching for
// them. Derived classes define what a slave is. The cell's regeneration step keeps both sets up to date.
#pragma once

#include "TovelDB/Document/CellInterface.h"

// Identifies a slave among those of the same master by the values it was created for.
class SlaveKey : public AObject {
    A_CLASS(SlaveKey)
public:
    ~SlaveKey() override;
    virtual bool isLessThan(const SlaveKey* other) const = 0;
    virtual bool isEqualTo(const SlaveKey* other) const = 0;
};

// The circumstances of a tracker update.
struct SlaveTrackerUpdateContext {
    bool m_isHostDocument = false;
};

class SlaveTrackerCell : public Cell {
    A_CLASS(SlaveTrackerCell)
public:
    ~SlaveTrackerCell() override;
    static const ARuntimeClass* getUniqueCellClassStatic() { return s_GetARunTimeClass(); }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return getUniqueCellClassStatic(); }

    const kvo::Set<ElementId>& getSlaveIds() const { return m_slaveIds; }
    const kvo::Set<ElementId>& getInstanceIds() const { return m_instanceIds; }
    const kvo::Set<ElementId>& getDeferredDeletedSlaveIds_() const { return m_deferredDeletedSlaveIds; }
    // The first slave with the key, or -1.
    ElementId findSlave(const SlaveKey& key) const;

    void clear_();
    // Adds the ids, or, with `replace`, sets exactly these.
    void updateTracker_(const kvo::Set<ElementId>& slaves, const kvo::Set<ElementId>& instances, bool replace);
    void invalidateComplexSortOrder_() { m_isSorted = false; }
    // Reports ids whose elements are missing or no longer belong in the list. Repairs nothing.
    void checkConsistency_() const;
    void dump(ADumpContext& out) const override;
    Err update(ADocument* doc);  // called by the regeneration step

    // ---- Cell ---------------------------------------------------------------------------------------------------
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

    // ---- Implemented by derived classes -------------------------------------------------------------------------
    virtual Owner<SlaveKey> createSlaveKey(ElementId) const { return Owner<SlaveKey>(); }
    virtual ElementId getSlaveIdOfInstance(ElementId) const { return ElementId(); }  // -1 if not a slave of this master
    virtual bool isSlaveOfMaster(ElementId) const { return false; }
    virtual void onSlaveAdded(ElementId) {}
    virtual void addTrackerParentAtoms(Arr<Atom>*) const {}
    virtual void getChangedInstanceIds(const void*, kvo::Set<ElementId>*) const {}
    virtual void getChangedSlaveIds(const void*, kvo::Set<ElementId>*) const {}
    virtual void getUnprocessedInstanceIds_(kvo::Set<ElementId>*) const {}
    virtual void getUnprocessedSlaveIds_(kvo::Set<ElementId>*) const {}
    virtual void onSlaveRemoved(ElementId) {}
    virtual bool isAffectedByAtoms(const kvo::Set<Atom>&) const { return false; }
    virtual void checkAfterUpdate(const SlaveTrackerUpdateContext*) const {}

protected:
    SlaveTrackerCell() = default;
    void fieldsReplaced_() override { invalidateComplexSortOrder_(); }

private:
    kvo::Set<ElementId> m_slaveIds;
    kvo::Set<ElementId> m_instanceIds;
    kvo::Set<ElementId> m_deferredDeletedSlaveIds;  // deleted at the next commit

    // Not stored: the slaves, sorted by key.
    mutable bool m_isSorted = false;
    mutable Arr<ElementId> m_sortedSlaveIds;
};
