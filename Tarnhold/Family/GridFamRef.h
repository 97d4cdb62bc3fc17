// References of panels and mullions. An instance stores its position in the curtain grid, its type the available size,
// so that equal cells share a type.
#pragma once

#include "Family/FamRef.h"
#include "Mullara/GridPlace.h"

class GridInstFamRef : public FamilyRef {
    A_CLASS(GridInstFamRef)
public:
    explicit GridInstFamRef(const GridPlace& place) : m_place(place) {}
    const GridPlace& getPlace() const { return m_place; }

    // FamilyRef
    void dump(ADumpContext& out) const override;
    ElementId getRefId() const override { return ElementId(); }
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;  // null if there is no room
    void addFamInstParentAtoms(const Family* family, Arr<Atom>* atoms) const override;
    // Without room, the instance is hidden and keeps its type, until its cell exists again.
    bool suspendOnFailure(const ControlledDocAccess& doc) const override;
    bool wasSuspendedOnFail() const override { return m_isAsleep; }
    void setSuspendedOnFail(bool isAsleep) override { m_isAsleep = isAsleep; }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;

protected:
    void fieldsReplaced_() override;

private:
    GridInstFamRef() = default;

    GridPlace m_place;
    bool m_isAsleep = false;
};

class GridSymbFamRef : public FamilyRef {
    A_CLASS(GridSymbFamRef)
public:
    GridSymbFamRef(double width, double height) : m_width(width), m_height(height) {}

    // FamilyRef
    void dump(ADumpContext& out) const override;
    void updateRef(Family* family, int index) const override;  // moves the outer planes of the family
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}

private:
    GridSymbFamRef() = default;

    double m_width = 0.0;
    double m_height = 0.0;  // 0 for mullions; their length is m_width
};

// Null for other references.
const GridPlace* getGridPlace(const FamilyRef* ref);
// Whether a type with these references is shaped by the grid. Its family has planes instead of a placeholder.
bool isShapedByGrid(const OwnerArr<FamilyRef>& refs);
