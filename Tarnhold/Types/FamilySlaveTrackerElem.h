// Tracks the slaves of a master type and the instances that use them, so that nobody has to search for them. The host's
// cell maintains both lists; this file contains the parts specific to families.
#pragma once

#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/SlaveTrackerCell.h"

class FamilySymbol;

// All slaves of a family are equivalent; an instance is matched by their values only.
class FamilySlaveKey : public SlaveKey {
    A_CLASS(FamilySlaveKey)
public:
    bool isLessThan(const SlaveKey* other) const override;
    bool isEqualTo(const SlaveKey* other) const override;
};

class FamilySlaveTrackerCell : public SlaveTrackerCell {
    A_CLASS(FamilySlaveTrackerCell)
public:
    explicit FamilySlaveTrackerCell(ElementId masterId) : m_masterId(masterId) {}
    ElementId getMasterId() const { return m_masterId; }
    void setMasterId(ElementId masterId) { m_masterId = masterId; }  // called by the element, which has the same master
    void rebuildFromScratch();                                       // from the contents of the document

    // ---- SlaveTrackerCell ---------------------------------------------------------------------------------------
    Owner<SlaveKey> createSlaveKey(ElementId typeId) const override;
    ElementId getSlaveIdOfInstance(ElementId instanceId) const override;
    bool isSlaveOfMaster(ElementId typeId) const override;
    void addTrackerParentAtoms(Arr<Atom>* atoms) const override;
    void getChangedInstanceIds(const void*, kvo::Set<ElementId>* ids) const override;
    void getChangedSlaveIds(const void*, kvo::Set<ElementId>* ids) const override;
    void getUnprocessedSlaveIds_(kvo::Set<ElementId>* ids) const override;
    bool isAffectedByAtoms(const kvo::Set<Atom>& atoms) const override;
    void checkAfterUpdate(const SlaveTrackerUpdateContext* context) const override;

private:
    FamilySlaveTrackerCell() = default;
    void dumpIfEnabled(const char* occasion) const;

    ElementId m_masterId;
};

class FamilySlaveTrackerElem : public Element {
    A_CLASS(FamilySlaveTrackerElem)
public:
    // Creates a tracker that isn't added to the document yet.
    static FamilySlaveTrackerElem* createFamilySlaveTrackerElem(ADocument* doc, ElementId masterId);
    ElementId getMasterId() const { return m_masterId; }
    void setMasterId(ElementId masterId);   // old data remains until the tracker is rebuilt
    const FamilySymbol* getMaster() const;  // null if it was deleted
    void clear();
    void rebuildTrackerFromScratch();
    // Call this from a step that has created a slave. The tracker, whose own step runs later, then registers it.
    static void registerNewSlaveInRegeneration(ADocument* doc, ElementId masterId, ElementId slaveId, const Atom& atom);

    // ---- Element ------------------------------------------------------------------------------------------------
    int getDebugInternalFamilyHelperState() const override { return m_familyHelper ? 1 : 0; }
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void dumpElem(ADumpContext& out, bool full) const override;
    bool canRefViolateDesignOptionRules(const Element* referring) const override;

private:
    FamilySlaveTrackerElem();
    FamilySlaveTrackerElem(ADocument* doc, ElementId masterId);

    ElementId m_masterId;
    Owner<FamilyHelper> m_familyHelper;
};

// Searches the document for the slaves of a master and their instances. Each set may be null.
void collectSlavesAndInstancesOfMaster(const ADocument* doc, ElementId masterId, kvo::Set<ElementId>* slaves,
                                       kvo::Set<ElementId>* instances);
