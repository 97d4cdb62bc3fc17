// What travels with an in-place family: its members, and what they cannot stand without.
#include "Family/Family.h"
#include "Ostrel/NotBuilt.h"

void Family::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                             const kvo::Set<ElementId>& copied) const {
    A_NOT_BUILT("Family::addCopyChildren");
    FamilyBase::addCopyChildren(args, children, copied);
}

bool Family::alwaysCopyWithInplaceFamily(ElementId memberId) const {
    A_NOT_BUILT("Family::alwaysCopyWithInplaceFamily");
    return FamilyBase::alwaysCopyWithInplaceFamily(memberId);
}

void Family::getMoveRestrictionsWithIds(Matrix* basis, const PickPredicate& accepts) const {
    A_NOT_BUILT("Family::getMoveRestrictionsWithIds");
    FamilyBase::getMoveRestrictionsWithIds(basis, accepts);
}
