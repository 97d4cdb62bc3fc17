// Where a family belongs when several people work on a document, and how another takes its place.
#include "Family/Family.h"
#include "Ostrel/NotBuilt.h"

PartitionHelper* Family::getPartitionHelper() {
    A_NOT_BUILT("Family::getPartitionHelper");
    return FamilyBase::getPartitionHelper();
}

const PartitionHelper* Family::getPartitionHelper() const { return const_cast<Family*>(this)->getPartitionHelper(); }

void Family::onSetName(const AString& name) {
    A_NOT_BUILT("Family::onSetName");
    FamilyBase::onSetName(name);
}
