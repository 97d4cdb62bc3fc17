// Describes an instance so that identical members of assemblies can be recognised. Compares the type chosen by the
// user, the instance's own values and its hosts; if that isn't enough, also its solids.
#pragma once

#include "Family/FamRef.h"
#include "Formex/GeometryData.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"
#include "TovelDB/Parameters/FamilyParams.h"

class FamilyInstance;

class FamInstAssemblyComponentDescriptor : public AssemblyComponentDescriptor {
    A_CLASS(FamInstAssemblyComponentDescriptor)
public:
    explicit FamInstAssemblyComponentDescriptor(const FamilyInstance& instance);
    ~FamInstAssemblyComponentDescriptor() override;

    // Whether the instance has its own geometry because it is cut or joined.
    static bool useInstanceGeometryInMatching(const FamilyInstance* instance);

    ElementId getCategoryId() const { return m_categoryId; }
    ElementId getFamId() const { return m_famId; }  // -1 for in-place families, as is the type
    ElementId getMasterTypeId() const { return m_masterTypeId; }
    ElementId getSymId() const { return m_symId; }
    const OwnerArr<FamilyRef>& getFamRefs() const { return m_famRefs; }
    const OwnerArr<GeometryData>& getGeometryDatas() const { return m_geometryDatas; }
    const Trf& getInstTrf() const { return m_instTrf; }
    const FamilyParams& getParams() const { return m_params; }
    bool getMatchInstTrfs() const { return m_matchInstTrfs; }  // without solids, only the position distinguishes them
    bool getMirrored() const { return m_mirrored; }
    bool getNeedsGeomComparison() const { return m_needsGeomComparison; }
    bool getUseSymbolGeometry() const { return m_useSymbolGeometry; }
    void clearFamRefs();
    void clearParams();

    void dump(ADumpContext& out) const override;

protected:
    // These touch the owning element if the value changes.
    void setCategoryId(ElementId id) { store(&FamInstAssemblyComponentDescriptor::m_categoryId, id); }
    void setFamId(ElementId id) { store(&FamInstAssemblyComponentDescriptor::m_famId, id); }
    void setMasterTypeId(ElementId id) { store(&FamInstAssemblyComponentDescriptor::m_masterTypeId, id); }

    bool compareAndShrinkTrfRange_(const AssemblyComponentDescriptor& other, TrfRange& range, bool byData,
                                   bool byGeometry, bool* onlyPlaceDiffers,
                                   Owner<AssemblyMemberDifference>* difference) const override;
    AssemblyComponentDescriptorType::Enum getType_() const override {
        return AssemblyComponentDescriptorType::FamilyInstance;
    }
    // Not transitive if mirrored members can count as equal, so don't sort with it.
    bool isLessForCompatibilityOrdering_(const AssemblyComponentDescriptor& other,
                                         Owner<AssemblyMemberDifference>* difference) const override;
    void addDeletionParents_(kvo::Set<ElementId>* parents) const override;
    Err updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) override;

private:
    FamInstAssemblyComponentDescriptor() = default;
    void setSymId(ElementId id) { store(&FamInstAssemblyComponentDescriptor::m_symId, id); }
    void store(ElementId FamInstAssemblyComponentDescriptor::*field, ElementId id);
    void takeParams(const FamilyInstance& instance);
    void takeGeometry(const FamilyInstance& instance);
    bool hasSameRefs(const FamInstAssemblyComponentDescriptor& other) const;
    bool compareData(const FamInstAssemblyComponentDescriptor& other,
                     Owner<AssemblyMemberDifference>* difference) const;
    bool findMoves(const FamInstAssemblyComponentDescriptor& other, TrfRange* moves) const;

    ADocument* m_cda = nullptr;
    OwnerArr<FamilyRef> m_famRefs;
    OwnerArr<GeometryData> m_geometryDatas;
    FamilyParams m_params;
    Trf m_instTrf;
    ElementId m_categoryId;
    ElementId m_famId;
    ElementId m_masterTypeId;
    ElementId m_symId;
    bool m_matchInstTrfs = false;
    bool m_mirrored = false;
    bool m_needsGeomComparison = false;
    bool m_useSymbolGeometry = false;
};
