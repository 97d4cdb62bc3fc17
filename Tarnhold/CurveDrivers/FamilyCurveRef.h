// References of line-based families. An instance refers to its own driving curve; its type stores a copy of that curve
// with two set-backs, so all instances of the same length share a type.
#pragma once

#include "Family/FamRef.h"

class FamilyCurveRef : public FamilyElemRef {
    A_CLASS(FamilyCurveRef)
public:
    explicit FamilyCurveRef(ElementId curveId) : FamilyElemRef(curveId) {}  // -1: the owner's own curve

    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isFrozenInFamRegen() const override { return false; }
    Err getDefaultStretchLine(const Family* family, GLine* line) const override;

private:
    FamilyCurveRef() = default;
};

class FamilySymCurveRef : public FamilyRef {
    A_CLASS(FamilySymCurveRef)
public:
    // Creates a reference with a copy of the curve; null without a curve and for curves other than lines.
    static FamilyRef* create(const GCurve* curve, double startSetback, double endSetback);

    ~FamilySymCurveRef() override;
    ElementId getRefId() const override { return ElementId(); }
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

protected:
    FamilySymCurveRef();
    FamilySymCurveRef(const GCurve* curve, double startSetback, double endSetback);

    Owner<GCurve> m_oCurve;
    double m_setbacks[2] = {0.0, 0.0};
};

class FamilySymLineRef : public FamilySymCurveRef {
    A_CLASS(FamilySymLineRef)
public:
    FamilySymLineRef(const GCurve* line, double startSetback, double endSetback)
        : FamilySymCurveRef(line, startSetback, endSetback) {}

    // Moves the family's two dummy levels to the ends of the line.
    void updateRef(Family* family, int index) const override;
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    Err getStretchLine(GLine* line) const override;
    bool isStretchEquivalent(const FamilyRef*) const override { return true; }

private:
    FamilySymLineRef() = default;
};
