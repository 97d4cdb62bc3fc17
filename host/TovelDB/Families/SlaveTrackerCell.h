// Keeps, for one master type, the slave types made from it and the instances that use them, so that nobody has to look
// for them. The class that derives from it says what a slave is; the cell's own regeneration step keeps the two sets
// current.
#pragma once

#include "TovelDB/Document/CellInterface.h"

// Tells slaves of one master apart by what they were made for.
class SlaveKey : public AObject {
    A_CLASS(SlaveKey)
public:
    ~SlaveKey() override;
    virtual bool isLessThan(const SlaveKey* other) const = 0;
    virtual bool isEqualTo(const SlaveKey* other) const = 0;
};

// Under what circumstances a tracker was updated.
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
    // The first slave with the key; -1 when there is none.
    ElementId findSlave(const SlaveKey& key) const;

    void clear_();
    // Adds the ids; with the flag the sets become exactly these.
    void updateTracker_(const kvo::Set<ElementId>& slaves, const kvo::Set<ElementId>& instances, bool replace);
    void invalidateComplexSortOrder_() { m_isSorted = false; }
    // Reports ids that name no element, or no longer what they are listed as. Repairs nothing.
    void checkConsistency_() const;
    void dump(ADumpContext& out) const override;
    Err update(ADocument* doc);  // what the step does

    // ---- Cell ---------------------------------------------------------------------------------------------------
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

    // ---- What the derived class knows ---------------------------------------------------------------------------
    virtual Owner<SlaveKey> createSlaveKey(ElementId) const { return Owner<SlaveKey>(); }
    virtual ElementId getSlaveIdOfInstance(ElementId) const { return ElementId(); }  // -1: no slave of this master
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
    kvo::Set<ElementId> m_deferredDeletedSlaveIds;  // go at the next commit

    // Not stored: the slaves in the order of their keys.
    mutable bool m_isSorted = false;
    mutable Arr<ElementId> m_sortedSlaveIds;
};
