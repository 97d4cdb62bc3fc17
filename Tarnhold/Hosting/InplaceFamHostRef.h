// The thickness of an in-place host at an insert, as stored in the insert's type. Inserts in hosts of different
// thickness therefore get different types.
#pragma once

#include "Family/FamRef.h"

class InplaceFamHostSymRef : public FamilyRef {
    A_CLASS(InplaceFamHostSymRef)
public:
    explicit InplaceFamHostSymRef(double width = 0.0, bool isActive = true) : m_width(width), m_isActive(isActive) {}

    void updateRef(Family* family, int index) const override;  // sets the width of the sample host in the family
    ElementId getRefId() const override { return ElementId(); }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>*) const override {}
    bool isActive() const override { return m_isActive; }

private:
    double m_width;
    bool m_isActive;
};

// The caller takes ownership. Inactive if the host's type is inactive; null if the host can't be measured.
InplaceFamHostSymRef* makeInplaceFamHostSymRef(const Family* family, ElementId hostId, ElementId insertId);
