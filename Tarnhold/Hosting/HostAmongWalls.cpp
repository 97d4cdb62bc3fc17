// Picks one wall as main host of an insert that has extra hosts, and swaps it with the old one
// while keeping the insert in place. The choice looks at the current host first and then at the
// extra hosts in their order, preferring a wall that still has material around the insert to one
// that is merely overlapped. After a swap, or when the host stays, the insert is made consistent
// and its atom is marked as touched. An insert without extra hosts is left alone.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Hosting/HostAmongWalls.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Wallix/HostInfill.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

namespace {

// Whether the wall has material at the insert that the insert doesn't remove completely.
bool holdsInsert(const VWall* wall, const FamilyInstance* insert) {
    const Geometry* solid = instanceWithinWall(insert, wall) ? wall->getGeometry() : nullptr;
    if (!solid)
        return false;
    const WallCutoutGStepBase* cut = WallCutoutGStepBase::find(wall, insert->getId());
    // Without a cut step nothing has been removed yet, so the solid alone is proof enough.
    return !cut || anyFacesActiveFromGStep(solid, cut);
}

// The wall that should be the host. Also removes extra hosts that are neither walls nor infills.
Err findBestHost(const ADocument* doc, FamilyInstance* insert, const VWall* host, const VWall** best) {
    const VWall* overlapped = nullptr;
    const VWall* holding = nullptr;
    auto consider = [&](const VWall* wall) {
        if (wall->hasCurtainWallType_() || (wall != host && !hostsAreSimilar(wall, host, false)) || wall->isInfill_() ||
            !instanceOverlapsWall(insert, wall))
            return;
        if (!overlapped)
            overlapped = wall;
        if (!holding && holdsInsert(wall, insert))
            holding = wall;
    };
    // The current host goes first and therefore wins ties. If the host and extra wall A only
    // overlap the insert but extra wall B holds it, B is chosen; if the host holds it too, the
    // host stays.
    consider(host);
    // The index advances only past ids that are kept, because a removal moves the next id into the
    // same position. A failed removal must end the loop, or it would try the same id forever.
    for (int i = 0; i < insert->getNumExtraHosts();) {
        const ElementId id = insert->getExtraHostIds()[i];
        if (const auto* wall = doc->getElementAs<VWall>(id)) {
            consider(wall);
            ++i;
        } else if (doc->getElementAs<HostInfill>(id)) {
            ++i;  // the infill of an insert that no longer exists
        } else if (insert->removeExtraHostId(id)) {
            A_WARN("Extra host not found");
            return Err_Failure;
        }
    }
    *best = holding ? holding : overlapped;
    return Err_Success;
}

void changeHost(FamilyInstance* insert, const VWall* oldHost, const VWall* newHost) {
    const EarlierCalls::Whole call;
    if (insert->removeExtraHostId(newHost->getId())) {
        A_WARN("Extra host not found");
        return;
    }
    bool reversed = false;
    // The parameter is measured along the old host, so it is converted to the new host's line
    // before it is set.
    const double param = findEquivInsertParam(oldHost, insert->getHostParam(), newHost, &reversed);
    insert->setHostId(newHost->getId());
    insert->addExtraHostId(oldHost->getId());
    insert->setHostParam(param);
    if (reversed) {  // keep the door opening into the same room; flipHost would swap the rooms
        insert->flipX();
        insert->flipY();
    }
}

// Members of groups may be touched from outside the group here, because their position doesn't change.
void refresh(ADocument* doc, FamilyInstance* insert) {
    RegenStepRepository* steps = insert->isElementGroupMember(true) ? doc->getRegenStepRepository() : nullptr;
    // Collecting has to enclose both calls below, since only atoms touched in between are exempted
    // from verification.
    if (steps)
        steps->startCollectingTouchedAtoms();
    insert->makeConsistent(doc);
    insert->markAtomTouched(AtomType::TypeInUse);
    if (steps)
        if (const Owner<CollectedAtoms> atoms = steps->stopCollectingTouchedAtoms())
            SuspendAtomVerification::untilNextRegeneration(doc, atoms->markedAtoms());
}

}  // namespace

void updateMultiHostData(ADocument* doc, FamilyInstance* insert, ElementId preferredId, bool* wouldChange) {
    if (wouldChange)
        *wouldChange = false;
    if (insert->getNumExtraHosts() == 0)
        return;
    const auto* host = doc->getElementAs<VWall>(insert->getHostId());
    if (!host) {
        refresh(doc, insert);
        return;
    }
    const auto* best = doc->getElementAs<VWall>(preferredId);
    // A preferred id that is no wall leads to the search. If no wall qualifies, the result is null
    // and the current host stays.
    if (!best && findBestHost(doc, insert, host, &best))
        return;
    const bool changes = best && best != host;
    if (wouldChange) {
        *wouldChange = changes;
        return;
    }
    if (changes)
        changeHost(insert, host, best);
    refresh(doc, insert);
}
