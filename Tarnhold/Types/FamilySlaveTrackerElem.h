// Knows the slaves of one master type and the instances that are built from them, so that nobody has to look for them.
// The host's cell keeps the two lists; here is what it asks about families.
#pragma once

#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/SlaveTrackerCell.h"

class FamilySymbol;

// All slaves of a family are equal: only their values tell which one an instance needs.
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
    void setMasterId(ElementId masterId) { m_masterId = masterId; }  // by its element, which has the same one
    void rebuildFromScratch();                                       // from what the document holds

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
    void dumpWhenAsked(const char* occasion) const;

    ElementId m_masterId;
};

class FamilySlaveTrackerElem : public Element {
    A_CLASS(FamilySlaveTrackerElem)
public:
    // Not yet in the document.
    static FamilySlaveTrackerElem* createFamilySlaveTrackerElem(ADocument* doc, ElementId masterId);
    ElementId getMasterId() const { return m_masterId; }
    void setMasterId(ElementId masterId);   // what it knows of the former one stays until it is rebuilt
    const FamilySymbol* getMaster() const;  // null when it is gone
    void clear();
    void rebuildTrackerFromScratch();
    // For a step that has made a slave. The tracker, whose own step comes later, takes it in.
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

// What the document holds for a master. Each set may be null.
void collectSlavesAndInstancesOfMaster(const ADocument* doc, ElementId masterId, kvo::Set<ElementId>* slaves,
                                       kvo::Set<ElementId>* instances);
