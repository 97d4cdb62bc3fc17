// Two regeneration steps that each work in two modes: given a parents list, they only name the
// atoms they depend on, and without one they do the check. The parents make the checks wait for
// the cuts and for settled transforms, so they judge finished geometry. Problems are reported as
// failures on the document or handed to a search for a new host. An instance that no longer exists
// passes silently.
#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/HostCheckSteps.h"

#include "Formex/Geometry.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/FaceSearch.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallShadowCutoutGStep.h"

#include <algorithm>
#include <vector>

static const RegisterFailureDefinition kOutsideFace = defineFailure(
    FamilyFailures::InstOutsideFaceBoundary, FailureSeverity::Warning, {"String_Family_InstOutsideFaceBoundary", 6198});

namespace {

struct CutInHost {
    const Element* host;
    // The step and its id come from the same lookup: the check examines the step, and the parents
    // list needs the id to form an atom.
    const WallCutoutGStepBase* step;
    int stepId;
};
// The main host comes last.
std::vector<CutInHost> findCuts(const FamilyInstance& instance) {
    std::vector<CutInHost> cuts;
    Arr<ElementId> hosts = instance.getExtraHostIds();
    hosts.push_back(instance.getHostId());
    for (ElementId id : hosts) {
        // Hosts that are missing or have no cut step for this instance are left out, so the list
        // can be empty.
        const Element* host = instance.getDocument()->getElement(id);
        int stepId = -1;
        if (const auto* step =
                host ? WallCutoutGStepBase::findWallCutoutGStepBase(host, instance.getId(), &stepId, true, true)
                     : nullptr)
            cuts.push_back({host, step, stepId});
    }
    return cuts;
}

// An infill without any solid left was removed by the instance entirely.
bool isCut(const CutInHost& cut) {
    const auto* host = asKindOf<HostObj>(cut.host);
    const Geometry* solid = host ? host->getGeometry() : nullptr;
    // The ordinary case is that the step reports an effect on the host's solid. An element that is
    // no HostObj is tested with a null solid.
    if (cut.step->didCutSomethingExt(cut.host, solid))
        return true;
    // Shadow cuts don't get this exception; they count only if they really cut something.
    return !asKindOf<WallShadowCutoutGStep>(cut.step) && host && host->isInfill() && (!solid || !solid->hasFaces());
}

}  // namespace

Err CheckMultiHostCutStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance || !instance->isMultiHost() || instance->skipMultiHostCheck())
        return Err_Success;
    A_ASSERT(instance->getComputedSymbol());
    const std::vector<CutInHost> cuts = findCuts(*instance);
    if (parents) {
        // Each cut found becomes a parent, so the check runs again when one of those cuts is
        // recomputed.
        for (const CutInHost& cut : cuts)
            parents->append(Atom(AtomType::GeomStep, cut.host->getId(), cut.stepId));
        return Err_Success;
    }
    // One effective cut is enough: a door listed in three walls passes if it cuts just one of
    // them. Without any cut step there is nothing to judge here.
    if (cuts.empty() || std::any_of(cuts.begin(), cuts.end(), isCut))
        return Err_Success;
    const HostObj* host = instance->getHost();
    return WallCutoutGStepBase::reportWallCutoutGStepFailure(false, doc.getDocument(), true, false, getElementId(),
                                                             host ? host->getId() : ElementId(),
                                                             CutFailures::InstanceNotCuttingAnything);
}

Err CheckPositionWRTHostStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return Err_Success;
    const ElementId hostId = getCarryingHostId(instance);
    // This exit comes before the parents are collected, so such an instance gets no dependencies
    // either.
    if (!hostId.isValid() && !isOnPlane(*instance))
        return A_WARNED(Err_Success, "Instance has neither a host nor a plane");
    if (parents) {
        parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
        // The position is compared with the host as it is after its cuts, hence the dependency on
        // that snapshot.
        if (hostId.isValid())
            parents->append(GeomStepList::snapshotAtom(hostId, GStepType::Cut));
        if (const ElementId carrierId = getCarryingComponentId(instance); carrierId.isValid())
            parents->append(Atom(AtomType::SettledTypeAndTransform, carrierId));
        return Err_Success;
    }
    const auto* carrier = doc->getElementAs<FamilyInstance>(getCarryingComponentId(instance));
    // A column is judged by its height range, any other carrying component by its face. This
    // happens before the exit below, so it also covers instances that have a carrier but no valid
    // host.
    if (carrier && (isColumn(carrier) ? isBeyondColumnHeight(*instance, *carrier) : isBesideFace(*instance)))
        instance->getDocument()->postFailure(makeOutsideMessage(*instance));
    if (!hostId.isValid() || instance->isTransient() || instance->isDummy())
        return Err_Success;
    // Where a position check applies, an origin off the face starts the search for a new host
    // instead of a warning. The other instances are only warned about, and stay where they are.
    if (needsPositionCheckWRTHost(instance, true)) {
        if (isInstOriginOffHostFace(instance))
            postFindNewHostCallback(instance, true);
    } else if (isBesideFace(*instance)) {
        instance->getDocument()->postFailure(makeOutsideMessage(*instance));
    }
    return Err_Success;
}
