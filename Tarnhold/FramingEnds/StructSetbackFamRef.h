// The ends of structural framing. The geometry of a member runs between two planes of its family. How long a member is,
// how far its ends are set back, and along which curve it bends is the instance's own: it is carried into a hidden
// type, whose regeneration moves the planes.
#pragma once

#include "Family/FamRef.h"
#include "Ostrel/VecOps.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class ClassUpgradeContext;
class RefPlane;

// One end of a placed member: what it is set back from.
class StructSetbackFamRef : public FamilyRef {
    A_CLASS(StructSetbackFamRef)
public:
    StructSetbackFamRef(ElementId endStructId, int end) : m_endStructId(endStructId), m_endIdx(end) {}

    ElementId getRefId() const override { return m_endStructId; }
    int getEnd() const { return m_endIdx; }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;
    // From the start plane to the end plane of the family, along X.
    Err getDefaultStretchLine(const Family* family, GLine* line) const override;

private:
    StructSetbackFamRef() = default;

    ElementId m_endStructId;
    int m_endIdx = -1;
};

// The same end as the type keeps it.
class StructSetbackSymFamRef : public FamilyRef {
    A_CLASS(StructSetbackSymFamRef)
public:
    StructSetbackSymFamRef();
    ~StructSetbackSymFamRef() override;
    void dump(ADumpContext& out) const override;

    void updateRef(Family* family, int index) const override;
    ElementId getRefId() const override { return ElementId(); }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    // Without the gap at the end and most of a bend: who searches by it looks at all equal ones.
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}
    Err getBendingData(GLine* line, const GCurve** curve, Trf* trf) const override;
    Err getStretchLine(GLine* line) const override;
    bool isStretchEquivalent(const FamilyRef* other) const override;

    double getLength() const { return m_Length; }
    double getCut(const Family& family) const;  // how much of it is missing at this end

    // Members of concrete have no gap at joins, and those of wood none of their own.
    void initJoinCutbackForMaterial(StructuralMaterialType::Enum material);
    static void initAddCutback(StructSetbackSymFamRef& end, const ClassUpgradeContext& context);  // of older documents

private:
    friend class StructSetbackFamRef;

    bool hasStickSetBack() const { return m_version != 0 && m_StickSetBack >= -kVecTolerance; }
    double getStickSetBack() const { return hasStickSetBack() ? m_StickSetBack : -1.0; }
    bool isSameBut(const StructSetbackSymFamRef& other, bool compareLength) const;
    bool isBentAlike(const StructSetbackSymFamRef& other) const;

    Owner<GCurve> m_oBendCurve;  // in the frame of the member; only end 0 has it, and only of bent members
    Owner<XYZ> m_oBendDir;       // a unit vector square to X
    double m_SetBack = 0.0;
    double m_Length = 0.0;
    double m_StickSetBack = -1.0;  // of the single line that stands for the member in coarse views; -1: none
    int m_endIdx = -1;
    int m_version = 0;  // 1; 2 for wood, which is cut without a gap; 0: the stick set-back does not count
    bool m_bUseJoinCutback;
    double m_JoinCutback;
    double m_Extension = 0.0;
    bool m_bAddCutback = false;
};

// 0 and 1 the planes at start and end, 2 and 3 those of the member, 4 and 5 those of the stick symbol; -1 for all
// others.
int getStructEndRefPlaneIndex(const RefPlane* plane);
// The same for planes of old documents that are known by their names alone.
int getStructEndRefPlaneIndexByName(const RefPlane* plane);
