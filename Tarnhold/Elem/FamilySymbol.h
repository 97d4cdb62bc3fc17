// A type of a family: its parameter values, and what regenerating the family with them has made. Users see master types;
// a slave type is a hidden variant of its master for instances whose references need other geometry.
#pragma once

#include "Elem/FamRef.h"
#include "Kernova/InsertableObj.h"

class Family;
class FamilyParams;

class FamilySymbol : public InsertableObj {
    A_CLASS(FamilySymbol)
public:
    // Not yet in any document. The master's id for a slave type, else -1.
    FamilySymbol(const Family* family, ElementId masterId, bool mirrored, bool hostLayersFlippedY);
    ~FamilySymbol() override;

    // ---- The type and its family --------------------------------------------------------------------------------
    ElementId getCategoryId() const override;
    Family* getSymbolFamily();
    const Family* getSymbolFamily() const;
    FamilyBase* getSymbolFamilyBase() override;
    const FamilyBase* getSymbolFamilyBase() const override;
    ElementId getSymbolFamilyId() const override { return m_familyId; }
    bool isInplaceFamSym() const override;
    bool isASlave() const override { return m_masterId.isValid(); }
    ElementId getMasterId() const { return m_masterId; }
    bool isMirrored() const { return m_mirrored; }
    bool isActive() const { return m_active; }  // inactive types keep their last geometry
    void setActive(bool active, ADocument* doc);
    ElementId getOwnerInstanceId() const { return m_ownerInstanceId; }  // of an in-place family's type
    void setOwnerInstanceId(ElementId id);
    ElementId getSlaveTrackerId_() const { return m_slaveTrackerId; }
    ElementId getPartitionSurrogateId() const { return m_partitionSurrogateId; }
    void setPartitionSurrogateId(ElementId id);
    // The id of the tracker made for the type; -1 when none was needed.
    ElementId attachFamilySlaveTrackerIfNeeded(ADocument* doc);

    // ---- Parameters ---------------------------------------------------------------------------------------------
    const FamilyParams& getParams() const { return *m_pParams; }
    FamilyParams* getParamsForWrite();
    void markTouchedAfterParamChange();  // the type regenerates

    // ---- References, parallel to the family's dummy references --------------------------------------------------
    int getNumRefs() const { return m_refs.size(); }
    FamilyRef* getFamilyRef(int index) const;  // null past the end
    OwnerArr<FamilyRef>* getRefsForWrite();
    void clearFamilyRefs();

    // ---- Element ------------------------------------------------------------------------------------------------
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    FamilySymbol();  // when a document is read

private:
    template <class T>
    void store(T FamilySymbol::*member, const T& value) {
        if (this->*member == value)
            return;
        preTouch();
        this->*member = value;
    }

    Owner<FamilyParams> m_pParams;  // never null
    OwnerArr<FamilyRef> m_refs;
    ElementId m_familyId;
    ElementId m_masterId;
    ElementId m_slaveTrackerId;
    ElementId m_partitionSurrogateId;
    ElementId m_ownerInstanceId;
    bool m_mirrored = false;
    bool m_bHostLayersFlippedY = false;
    bool m_active = true;
};
