// The reference of an in-place family to an element outside it, with that element's counterpart on the other side of
// the edit: the family names its copy and the outside element, type and instance name the same pair the other way
// round.
#pragma once

#include "Family/FamRef.h"

class FamilyElemIPFRef : public FamilyElemRef {
    A_CLASS(FamilyElemIPFRef)
public:
    FamilyElemIPFRef(ElementId elemId, ElementId otherElemId) : FamilyElemRef(elemId), m_otherElemId(otherElemId) {}

    ElementId getOtherElemId() const { return m_otherElemId; }

    // Makes the family's dummy element at the index like the element named here. Where that does not do, the pair goes
    // into the map (dummy id to this reference's id), by which the family's contents are re-aimed.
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
