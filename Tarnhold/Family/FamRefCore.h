// Snapshots of family references. They contain values instead of element ids, so they can be passed from the project to
// a family's content document and applied to the dummy reference at the same index.
#pragma once

#include "Family/FamRef.h"

class HostObjAttrCore;

// The attributes of a host type: its layers and their thicknesses.
class FamilyElemRefCore : public FamilyRef {
    A_CLASS(FamilyElemRefCore)
public:
    explicit FamilyElemRefCore(Owner<HostObjAttrCore> attributes);
    ~FamilyElemRefCore() override;

    void updateRef(Family* family, int index) const override;
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

private:
    FamilyElemRefCore();

    Owner<HostObjAttrCore> m_oHostObjAttrCore;
};

// The height of a level; invalid if the reference had none.
class FamilyLevelRefCore : public FamilyRef {
    A_CLASS(FamilyLevelRefCore)
public:
    FamilyLevelRefCore() = default;
    explicit FamilyLevelRefCore(double levelHeight) : m_levelHeight(levelHeight), m_bIsValid(true) {}

    void updateRef(Family* family, int index) const override;
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

private:
    double m_levelHeight = -1.0;
    bool m_bIsValid = false;
};
