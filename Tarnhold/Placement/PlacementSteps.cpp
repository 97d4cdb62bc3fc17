// Regeneration steps that put an instance back on its face or work plane and bring its phases in
// line with those of its host. propagatePlacementSteps turns a touched atom of the instance into
// steps in the repository. Each step's executeOrGetParents has two modes: with `parents` it only
// lists the atoms it depends on and changes nothing, without it does the work. What the user has
// to settle is posted to the document as a failure that offers to delete the instance, while the
// step itself still reports success.
#define A_SOURCE "Elem\\FamInstRegen"
#include "Placement/PlacementSteps.h"

#include "Adaptive/TilePatternTileFamRef.h"
#include "Family/Family.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/PhasedHost.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Project/PhasesOfHost.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

// ---- Failures that offer to delete the instance ------------------------------------------------------------------

namespace {

// kCantPlace is the text of both the warning and the error below, which differ in severity and in
// the caption of their deletion.
constexpr ResourceId kTypeName{"IDS_SYMBOL", 8368}, kCantPlace{"String_Family_CantPlaceInstance", 6208},
    kDeleteInstance{"IDS_DELETE_INSTANCE", 10539};

// Each entry declares a deletion because post() attaches one to whatever it posts; a new entry for
// post() needs addDeletion() as well. Entries with kTypeName have room for the type's name, which
// post() fills in if `namesType` is set.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CantMoveFrozenInstance, FailureSeverity::Error,
                  {"String_Family_CantMoveFrozenInstance", 6139})
        .addDeletion(kDeleteInstance),
    defineFailure(FamilyFailures::FrozenBecauseMonitorRelationshipGone, FailureSeverity::Error,
                  {"String_Family_FrozenBecauseMonitorRelationshipGone", 6012})
        .addDeletion(kDeleteInstance),
    defineFailure(FamilyFailures::FrozenBecauseFaceGone, FailureSeverity::Error,
                  {"String_Family_FrozenBecauseFaceGone", 6010})
        .addDeletion(kDeleteInstance),
    defineFailure(FamilyFailures::CantPlaceInstanceWarning, FailureSeverity::Warning, kCantPlace)
        .addDeletion()
        .addExtraString(kTypeName),
    defineFailure(FamilyFailures::CantPlaceInstanceError, FailureSeverity::Error, kCantPlace)
        .addDeletion(kDeleteInstance)
        .addExtraString(kTypeName),
};

// Builds the message, attaches the deletion and hands it to the document. The host is only shown
// along with the instance: the deletion offered contains the instance alone.
void post(const FailureDefinitionId& id, const FamilyInstance& instance, ElementId hostId = ElementId(),
          bool namesType = false) {
    kvo::Set<ElementId> shown{instance.getId()};
    if (hostId.isValid())
        shown.insert(hostId);
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setRefsToShow(shown);
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(instance.getId()));
    AString name;
    // An instance without a computed symbol is still reported, just without the name.
    if (const FamilySymbol* type = instance.getComputedSymbol(); type && namesType)
        message->setMessageString(type->getName(&name));
    // The document takes ownership of the message, so nothing may be set on it after this line.
    instance.getDocument()->postError(std::move(message));
}

void postCantPlace(const FamilyInstance& instance) {
    post(FamilyFailures::CantPlaceInstanceError, instance, ElementId(), true);
}

}  // namespace

// ---- On a face -------------------------------------------------------------------------------------------------

Err PointOnFaceDriverRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    // Reports success despite the warning, so that a missing instance doesn't make the step fail.
    if (!instance)
        return A_WARNED(Err_Success, "No instance");
    // The parents come from the driver itself; an instance without one adds none.
    if (parents) {
        if (const PointOnFaceDriver* driver = instance->getPointOnFaceDriver())
            driver->addParentAtoms(doc, parents);
        return Err_Success;
    }
    // Write access is requested only here, after the query for parents has returned, because that
    // query must not change the instance.
    PointOnFaceDriver* driver = instance->getPointOnFaceDriverForWrite();
    // An instance that was moved off its face gets its new position when it is attached again.
    if (!driver)
        A_WARN("No PointOnFaceDriver");
    else if (instance->isWorkPlaneBasedAttached() && driver->regen(doc, false) != Err_Success)
        postCantPlace(*instance);
    // A driver that failed has already been reported by postCantPlace and isn't returned as an
    // error too.
    return Err_Success;
}

// ---- On a work plane: attaches an instance again after it was moved off --------------------------------------------

namespace {

// Works only on instances that are marked as not attached. attach() sets the mark again when it
// succeeds, so a further run changes nothing.
class WPBInstanceAttachToSketchPlaneStep : public RegenStep {
public:
    explicit WPBInstanceAttachToSketchPlaneStep(ElementId instance) : RegenStep(AtomType::WorkPlaneAttach, instance) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        if (!instance)
            return Err_Success;
        if (parents) {
            // The step runs after all four origin atoms of the instance. propagatePlacementSteps
            // adds it when an atom of this type is touched, whatever its index.
            for (const int index : {-1, 0, 1, 2})
                parents->append(Atom(AtomType::WorkPlaneOrigin, getElementId(), index));
            // What carries the instance must be up to date before the position is converted: with
            // a driver that is the atom of PointOnFaceDriverRegenStep, otherwise the sketch plane.
            parents->append(instance->getPointOnFaceDriver() ? Atom(AtomType::PointOnFace, getElementId())
                                                             : SketchPlane::atom_(instance->getFreeFamilyHostId()));
            return Err_Success;
        }
        if (!instance->isWorkPlaneBasedInst())
            A_WARN("Not workplane-based");
        else if (!instance->isWorkPlaneBasedAttached() && !reportFrozen(*instance))
            attach(instance);
        return Err_Success;
    }

private:
    // Returns true for each frozen driver, even if the reason is unknown, and thereby keeps
    // attach() from moving the instance. Without a driver there is nothing that could be frozen.
    static bool reportFrozen(const FamilyInstance& instance) {
        const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
        if (!driver || !driver->isFrozen())
            return false;
        switch (driver->getFrozenReason()) {
            case FrozenReason::NotToBeMoved:
                post(FamilyFailures::CantMoveFrozenInstance, instance);
                break;
            case FrozenReason::FaceGone:
                post(FamilyFailures::FrozenBecauseFaceGone, instance);
                break;
            case FrozenReason::NotWatched:
                post(FamilyFailures::FrozenBecauseMonitorRelationshipGone, instance);
                break;
            default:
                A_WARN("Point on face driver is frozen for an unknown reason; could not post a warning");
        }
        return true;
    }

    // Converts origin and direction from model coordinates to those of the plane.
    static void attach(FamilyInstance* instance) {
        // Both values are read before the instance counts as attached and are written back at the
        // end, when it does. This order is what converts them, so the reads can't be moved below
        // setWorkPlaneBasedAttached.
        XYZ origin, direction;
        instance->getInstanceOrigin(&origin, true);
        instance->getRefDir(&direction, true);
        // A result other than zero means that no place was found on the face. The instance then
        // stays unattached, and the next run tries again.
        if (instance->getPointOnFaceDriver() && moveOnFace(instance, origin, direction)) {
            postCantPlace(*instance);
            return;
        }
        instance->setWorkPlaneBasedAttached(true);
        // Keeps the instance on the side it was facing. With the plane's z at (0, 0, 1) and the
        // instance's at (0, 0, -1) the dot product is -1, so the flag is toggled; with equal
        // directions it is 1 and the flag stays.
        if (!isVerticalInstance(instance)) {
            Trf plane;
            XYZ up;
            instance->getWorkPlaneTrf(plane);
            instance->getZAxis(&up);
            if (vecDot(plane.getZ(), up) < kVecTolerance)
                instance->setWorkPlaneFlipped(!instance->isWorkPlaneFlipped());
        }
        instance->setInstanceOrigin(origin);
        instance->setRefDir(direction);
    }
};

// ---- Following the phases of the host --------------------------------------------------------------------------

const Element* findPhasedHost(const FamilyInstance& instance) {
    // The order matters: a part goes by the component it belongs to, even if it has a host of its
    // own.
    if (const FamilyInstance* whole = instance.getSuperInstance())
        return whole;
    if (const Element* host = instance.getHostElem())
        return host;
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const ElementId hostId = findPhasedHostId(instance);
    const Element* named = instance.getDocument()->getElement(hostId);
    // An id other than the instance's own host id is accepted as it is. The host id itself only
    // counts if the element is a structural host or owns a truss. In all other cases the result is
    // null, and the step warns.
    const bool isOnFace = hostId != instance.getHostId();
    return named && (isOnFace || structure.isStructuralHost(named) || structure.isTrussOwner(named)) ? named : nullptr;
}

// Handles one of the two phase parameters. Its id is stored as the number of the step's atom, from
// which reconcile() reads it back.
class ReconcilePhasesWithHostStep : public RegenStep {
public:
    ReconcilePhasesWithHostStep(ElementId instance, ElementId phaseParam)
        : RegenStep(AtomType::Param, instance, phaseParam.getInt()) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents) {
            parents->append(Atom(AtomType::HostPhases, getElementId()));
            return Err_Success;
        }
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        // Documents without project phases have nothing to reconcile.
        if (!instance || !AllProjectPhases::get(doc))
            return Err_Success;
        if (const Element* host = findPhasedHost(*instance))
            reconcile(*host, instance);
        else
            A_WARN(AString::format("No host for FamilyInstance %d", getElementId().getInt()));
        return Err_Success;
    }

private:
    // An instance has two of these steps, and either may run first. Both therefore do both checks before they change
    // anything.
    void reconcile(const Element& host, FamilyInstance* instance) const {
        const bool isOfCreation = getAtom().getOtherData() == PHASE_CREATED.getInt();
        // These instances are held by something else, so they take over its phases before the
        // comparison below. A joist that the user has unlocked is no longer held and goes straight
        // to the comparison.
        if (instance->getSuperInstanceId().isValid() || isGridMember(*instance) ||
            isTilePatternFamRef(instance->getFamilyRef(0), nullptr) || isHeldInBeamSystemOrTruss(*instance) ||
            (FamilyUtil::isRailingSupport(instance) && instance->isLockedByElement()))
            takePhasesOf(instance, host);
        if (canFollowPhasesOf(host, *instance))
            followPhaseOf(host, instance, isOfCreation);
        else if (isOfCreation)
            post(CutFailures::CannotCutInstanceOutWarn, *instance, host.getId(), true);
    }
};

// A part follows the phases of its component, all others those of their host.
bool followsPhases(const FamilyInstance& instance) {
    // A part qualifies without further conditions. The others need a phased host, must allow
    // phases and must not belong to an assembly.
    return instance.getSuperInstanceId().isValid() ||
           (findPhasedHostId(instance).isValid() && instance.allowsPhases_() &&
            !instance.getAssemblyInstanceId().isValid());
}

}  // namespace

// The passes share no work: the first reacts to WorkPlaneOrigin, the second to HostPhases. Other
// combinations add nothing and return false.
bool propagatePlacementSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                             bool secondPass) {
    const ADocument* doc = instance->getDocument();
    const ElementId id = instance->getId();
    if (secondPass && atom.getType() == AtomType::HostPhases && followsPhases(*instance)) {
        bool added = false;
        for (const ElementId param : {ElementId(PHASE_CREATED), ElementId(PHASE_DEMOLISHED)})
            added = repository->addStep(new ReconcilePhasesWithHostStep(id, param), doc) == Err_Success || added;
        return added;
    }
    // addStep comes last because it changes the repository; the conditions before it decide
    // whether it is reached.
    return !secondPass && atom.getType() == AtomType::WorkPlaneOrigin && instance->isWorkPlaneBasedInst() &&
           repository->addStep(new WPBInstanceAttachToSketchPlaneStep(id), doc) == Err_Success;
}
