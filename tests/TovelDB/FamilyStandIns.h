// A minimal family module for testing the host: families with types, slave types and inserts, which can be loaded,
// saved and substituted. The host does the work; these classes only call it.
#pragma once

#include "Ostrel/ADDTable.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"

// A type of a loaded family, or, with a master, one of its slave types.
class TypeStandIn : public ElementType {
    A_CLASS(TypeStandIn)
public:
    TypeStandIn(ADocument* doc, ElementId familyId, const AString& name, const FamilyParams& params = {},
                ElementId masterId = ElementId());
    ElementId getSymbolFamilyId() const override { return m_familyOfType; }
    bool isASlave() const override { return m_masterId.isValid(); }
    const FamilyParams& getParams() const { return m_params; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

private:
    TypeStandIn() = default;
    ElementId m_familyOfType;
    ElementId m_masterId;
    FamilyParams m_params;
};

// An instance of a master type. It can use a slave type for its appearance.
class InsertStandIn : public Element {
    A_CLASS(InsertStandIn)
public:
    InsertStandIn(ADocument* doc, ElementId typeId, ElementId slaveId = ElementId());
    ElementId getSlaveId() const { return m_slaveId; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

private:
    InsertStandIn() = default;
    ElementId m_slaveId;
};

// Substituting a nested family also updates the copy in the family's content document.
class FamilyStandIn : public FamilyBase {
    A_CLASS(FamilyStandIn)
public:
    explicit FamilyStandIn(ADocument* doc) : FamilyBase(doc) {}
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override {
        return const_cast<FamilyStandIn*>(this)->getPartitionHelper();
    }

private:
    class Partition;
    FamilyStandIn() = default;
    Owner<PartitionHelper> m_oPartition;
};

class FamilyModuleStandIn : public DLLAccess_FamilySaveUtil {
public:
    bool refuses = false;  // refuses at the end of each load

    // The family gets a content document; its parameters and types are added to the project.
    Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                               ElementId* newFamilyId, LoadFamAuxData* data, bool import) override;
    Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId previewViewId,
                           ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap, bool fullDocument) override;
    Err copyFamilyIntoDocument(ADocument*, FamilyBase*, ADocument*, const kvo::Map<ElementId, ElementId>&) override {
        return Err_Success;
    }
};
