// The content of in-place families is in the project itself, so their references refer to the actual element, not its
// type.
#define A_SOURCE "Elem\\FamilyElemIPFRef"
#include "Family/FamilyElemIPFRef.h"

#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"

A_CLASS_DEF(FamilyElemIPFRef, FamilyElemRef, A_CREATE)
A_FIELDS(FamilyElemIPFRef, 1, A_F(m_otherElemId))

Owner<FamilyRef> FamilyElemIPFRef::copy4UpdateRef(const ControlledDocAccess& doc) const {
    return FamilyRef::copy4UpdateRef(doc);
}

// Both arguments go unused, since the new reference just repeats the two stored ids in the same
// order.
FamilyRef* FamilyElemIPFRef::getCookedRef(const Family*, ElementId) const {
    return new FamilyElemIPFRef(m_elemId, m_otherElemId);
}

void FamilyElemIPFRef::addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc,
                                          kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                          kvo::Set<ElementId>* secondary) const {
    FamilyElemRef::addDeletionParents(args, doc, parents, dependencies, secondary);
    // The second id is a field of this class, so the base call above can't report it.
    parents->insert(m_otherElemId);
}

void FamilyElemIPFRef::updateIPFRef(Family* family, int index, kvo::Map<ElementId, ElementId>* idMap) const {
    const FamilyElemIPFRef* dummy = asKindOf<FamilyElemIPFRef>(family->getDummyRef(index));
    if (!dummy) {
        A_WARN("Not a FamilyElemIPFRef");
        return;
    }
    ADocument* doc = family->getDocument();
    HostObj* dummyHost = doc ? asKindOf<HostObj>(doc->getElement(dummy->m_elemId)) : nullptr;
    const HostObj* host = doc ? asKindOf<HostObj>(doc->getElement(m_elemId)) : nullptr;
    // True when exactly one of the two is a host. If neither is, which includes a family without a
    // document, the code goes on to the id map.
    if (!dummyHost != !host) {
        if (doc)
            doc->postError(new FailureMessage(HostObjFailures::HostMismatch));
        return;
    }
    if (host && host->makeOtherLikeMe(dummyHost))
        return;
    // Reached when the dummy host couldn't be adapted or neither element is a host. With dummy id
    // 12 and id 90 here, the map gets 12 to 90; an unset id on either side adds no entry.
    if (dummy->m_elemId != ElementId() && m_elemId != ElementId())
        (*idMap)[dummy->m_elemId] = m_elemId;
}
