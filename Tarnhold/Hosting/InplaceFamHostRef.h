// What the type of an insert keeps of a host that was drawn in place: how thick the host is at the insert. Inserts in
// hosts of different thickness get different types.
#pragma once

#include "Family/FamRef.h"

class InplaceFamHostSymRef : public FamilyRef {
    A_CLASS(InplaceFamHostSymRef)
public:
    explicit InplaceFamHostSymRef(double width = 0.0, bool isActive = true) : m_width(width), m_isActive(isActive) {}

    void updateRef(Family* family, int index) const override;  // the host that the family was drawn in gets the width
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}
    bool isActive() const override { return m_isActive; }

private:
    double m_width;
    bool m_isActive;
};

// The caller's. Inactive when the type of the host is; null when the host cannot be measured.
InplaceFamHostSymRef* makeInplaceFamHostSymRef(const Family* family, ElementId hostId, ElementId insertId);
