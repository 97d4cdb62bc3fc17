// Derives the position of a point from the adaptive instance it belongs to, and lists what that
// position depends on. getTrf and addParents both begin with findOwners, which walks from the
// point to its instance, the computed symbol and the family, and then read family reference 0 of
// the instance. getTrf takes the transform from it, addParents the geometry references that drive
// it. The two have to agree: whatever influences the transform belongs among the parents.
#define A_SOURCE "Elem\\Adaptive\\AdaptiveInstanceCSysPointRef"
#include "Adaptive/AdaptiveInstanceCSysPointRef.h"

#include "Adaptive/FlexGeomFamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/Ref.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(AdaptiveInstanceCSysPointRef, PointElementReference, A_CREATE)
A_FIELDS(AdaptiveInstanceCSysPointRef, 0)

namespace {

// The instance can be set while the family is null. A family implies an instance, so callers test
// just the family.
struct Owners {
    const FamilyInstance* instance = nullptr;
    const Family* family = nullptr;  // null, with a warning, if anything is missing
};

Owners findOwners(const Element* element, const char* missingInstance) {
    Owners owners;
    ElementId instanceId;
    const auto* point = asKindOf<const PointElement>(element);
    if (!point || !point->isFlexGeomRefMember(&instanceId)) {
        A_WARN(point ? "Family Instance id not found" : "Point Element not found");
        return owners;
    }
    owners.instance = point->getDocument()->getElementAs<FamilyInstance>(instanceId);
    const FamilySymbol* type = owners.instance ? owners.instance->getComputedSymbol() : nullptr;
    owners.family = type ? type->getSymbolFamily() : nullptr;
    // Names the first missing link of the chain; the text for a missing instance comes from the
    // caller.
    if (!owners.family)
        A_WARN(!owners.instance ? missingInstance : !type ? "Could not find FamilySymbol" : "Could not find Family");
    return owners;
}

}  // namespace

// Leaves the failure message untouched; callers learn of a failure from the returned error.
Err AdaptiveInstanceCSysPointRef::getTrf(Trf& trf, Owner<FailureMessage>&, bool* unused, Arr<double>*) const {
    if (unused)
        *unused = false;
    const Owners owners = findOwners(getElement_(), "Family Instance not found");
    if (!owners.family)
        return Err_Failure;
    const auto* ref = asKindOf<const FlexGeomInstFamRefBase>(owners.instance->getFamilyRef(0));
    if (!ref)
        return A_WARNED(Err_Failure, "Could not find FlexGeomInstFamRefBase");
    return ref->getInstRefTrf(owners.family, &trf);
}

// The points that place the instance, except those that are hosted on it.
void AdaptiveInstanceCSysPointRef::addParents(Arr<Atom>* parents) const {
    const Owners owners = findOwners(getElement_(), "Could not find FamilyInstance");
    if (!owners.family)
        return;
    const auto* ref = asKindOf<const FlexGeomInstFamRef>(owners.instance->getFamilyRef(0));
    GeomRefMap map;
    if (!ref || ref->getDrivingGeomRefMap(owners.family, &map) != Err_Success) {
        A_WARN(ref ? "Error in getting the GeomRefs map" : "Could not find FlexGeomInstFamRef");
        return;
    }
    const Arr<AUID> ids = AUID::getFamAUIDs(owners.family);
    for (const auto& [id, geomRef] : map) {
        // Entries of the map whose id is not among the family's own ids are passed over.
        if (std::find(ids.begin(), ids.end(), id) == ids.end())
            continue;
        const AdaptiveElementData* data = id.getAdaptiveElementData(owners.family);
        if (!data) {
            A_WARN("Where is the AdaptiveElementData?");
            return;
        }
        // A negative number marks a point that does not place the instance; 0 is a valid placement
        // number.
        if (data->getPlacementNumber() < 0)
            continue;
        const Element* point = getOtherElement_(geomRef.getElementId());
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
        if (!membership) {
            A_WARN("Could not find Membership");
            return;
        }
        // A point hosted on the instance's coordinate system follows it. Listing it as a parent
        // would make the two depend on each other.
        if (!membership->pointHasCSysHost())
            Ref::addRefAtoms(geomRef, parents, getDocument_());
    }
    // A change of type or an edit of the family can alter the transform without any point moving,
    // so both are parents too.
    parents->append(Atom(AtomType::TypeInUse, owners.instance->getId()));
    parents->append(Atom(AtomType::FamilyContents, owners.family->getId()));
}
