// The reference of an in-place family to an element outside, together with the family's copy of it. The family maps its
// copy to the outside element; type and instance store the same pair the other way round.
#pragma once

#include "Family/FamRef.h"

class FamilyElemIPFRef : public FamilyElemRef {
    A_CLASS(FamilyElemIPFRef)
public:
    FamilyElemIPFRef(ElementId elemId, ElementId otherElemId) : FamilyElemRef(elemId), m_otherElemId(otherElemId) {}

    ElementId getOtherElemId() const { return m_otherElemId; }

    // Makes the family's dummy element at `index` match this reference. If that isn't possible, adds the pair (dummy id
    // to this reference's id) to the map, which is used to redirect the family's contents.
    void updateIPFRef(Family* family, int index, kvo::Map<ElementId, ElementId>* idMap) const;

    Owner<FamilyRef> copy4UpdateRef(const ControlledDocAccess& doc) const override;
    FamilyRef* getCookedRef(const Family* family, ElementId ownerId) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;

protected:
    bool isIPFRef() const override { return true; }

private:
    FamilyElemIPFRef() = default;

    ElementId m_otherElemId;
};
