// The ends of structural framing. The geometry of a member extends between two planes of its family. The length, the
// set-backs and the bend curve belong to the instance; they are passed to a slave, which moves the planes when it
// regenerates.
#pragma once

#include "Family/FamRef.h"
#include "Ostrel/VecOps.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class ClassUpgradeContext;
class RefPlane;

// One end of a placed member, with the element that it is set back from.
class StructSetbackFamRef : public FamilyRef {
    A_CLASS(StructSetbackFamRef)
public:
    StructSetbackFamRef(ElementId endStructId, int end) : m_endStructId(endStructId), m_endIdx(end) {}

    ElementId getRefId() const override { return m_endStructId; }
    int getEnd() const { return m_endIdx; }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;
    // From the start plane to the end plane of the family, parallel to X.
    Err getDefaultStretchLine(const Family* family, GLine* line) const override;

private:
    StructSetbackFamRef() = default;

    ElementId m_endStructId;
    int m_endIdx = -1;
};

// The same end as stored in the type.
class StructSetbackSymFamRef : public FamilyRef {
    A_CLASS(StructSetbackSymFamRef)
public:
    StructSetbackSymFamRef();
    ~StructSetbackSymFamRef() override;
    void dump(ADumpContext& out) const override;

    void updateRef(Family* family, int index) const override;
    ElementId getRefId() const override { return ElementId(); }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    // Ignores the gap at the end and most of the bend, so a search must compare all entries that sort as equal.
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}
    Err getBendingData(GLine* line, const GCurve** curve, Trf* trf) const override;
    Err getStretchLine(GLine* line) const override;
    bool isStretchEquivalent(const FamilyRef* other) const override;

    double getLength() const { return m_Length; }
    double getCut(const Family& family) const;  // how much of the member is missing at this end

    // Concrete members have no gap at joins, and wooden ones no additional gap.
    void initJoinCutbackForMaterial(StructuralMaterialType::Enum material);
    static void initAddCutback(StructSetbackSymFamRef& end, const ClassUpgradeContext& context);  // for older documents

private:
    friend class StructSetbackFamRef;

    bool hasStickSetBack() const { return m_version != 0 && m_StickSetBack >= -kVecTolerance; }
    double getStickSetBack() const { return hasStickSetBack() ? m_StickSetBack : -1.0; }
    bool isSameBut(const StructSetbackSymFamRef& other, bool compareLength) const;
    bool isBentAlike(const StructSetbackSymFamRef& other) const;

    Owner<GCurve> m_oBendCurve;  // in the member's coordinates; only set for end 0 of bent members
    Owner<XYZ> m_oBendDir;       // a unit vector perpendicular to X
    double m_SetBack = 0.0;
    double m_Length = 0.0;
    double m_StickSetBack = -1.0;  // for the single line that represents the member in coarse views; -1: none
    int m_endIdx = -1;
    int m_version = 0;  // 1; 2 for wood, which is cut without a gap; 0: the stick set-back is ignored
    bool m_bUseJoinCutback;
    double m_JoinCutback;
    double m_Extension = 0.0;
    bool m_bAddCutback = false;
};

// 0 and 1 are the planes at the start and end, 2 and 3 those of the member, 4 and 5 those of the stick symbol; -1 for
// all others.
int getStructEndRefPlaneIndex(const RefPlane* plane);
// The same for planes in old documents, which can only be identified by name.
int getStructEndRefPlaneIndexByName(const RefPlane* plane);
