#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/HostCheckSteps.h"

#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"
#include "Wallix/WallCutoutGStep.h"

#include <vector>

static const RegisterFailureDefinition s_outsideFace =
    FailureDefinition::createFailureDefinition(FamilyFailures::InstOutsideFaceBoundary, FailureSeverity::Warning,
                                               {"String_Family_InstOutsideFaceBoundary", 6198}, A_SOURCE, __LINE__);

// ---- Cuts in several hosts
// ---------------------------------------------------------------------------------------------

namespace {

struct CutInHost {
    const Element* host;
    const WallCutoutGStepBase* step;
    int stepId;
};
std::vector<CutInHost> findCuts(const FamilyInstance& instance) {
    std::vector<CutInHost> cuts;
    Arr<ElementId> hosts = instance.getExtraHostIds();
    hosts.push_back(instance.getHostId());
    for (ElementId id : hosts) {
        const Element* host = instance.Element::getADocument()->getElement(id);
        int stepId = -1;
        if (const auto* step =
                host ? WallCutoutGStepBase::findWallCutoutGStepBase(host, instance.getId(), &stepId, true, true)
                     : nullptr)
            cuts.push_back({host, step, stepId});
    }
    return cuts;
}

// An infill that is nothing but a hole was taken away by the instance as a whole.
bool isCut(const CutInHost& cut) {
    const auto* host = asKindOf<HostObj>(cut.host);
    const Geometry* solid = host ? host->getGeometry() : nullptr;
    return cut.step->didCutSomethingExt(cut.host, solid) ||
           (host && host->isInfill() && (!solid || !solid->hasFaces()));
}

}  // namespace

Err CheckMultiHostCutStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance || !instance->isMultiHost() || instance->skipMultiHostCheck())
        return Err_Success;
    const std::vector<CutInHost> cuts = findCuts(*instance);
    bool cutsNothing = !cuts.empty();
    for (const CutInHost& cut : cuts)
        if (parents)
            parents->append(Atom(AtomType::GeomStep, cut.host->getId(), cut.stepId));
        else
            cutsNothing = cutsNothing && !isCut(cut);
    if (parents || !cutsNothing)
        return Err_Success;
    const HostObj* host = instance->getHost();
    return WallCutoutGStepBase::reportWallCutoutGStepFailure(false, doc.getDocument(), true, false, getElementId(),
                                                             host ? host->getId() : ElementId(),
                                                             CutFailures::InstanceNotCuttingAnything);
}

// ---- The face that an instance stands on
// ---------------------------------------------------------------------------------

namespace {

const SketchPlane* getWorkPlane(const FamilyInstance& instance) {
    return instance.Element::getADocument()->getElementAs<SketchPlane>(instance.getFreeFamilyHostId());
}

const GeomRef* getHostFaceRef(const FamilyInstance& instance) {
    const SketchPlane* plane = getWorkPlane(instance);
    const PlaneRef* ref = plane ? RestrictedSketchPlaneRefAccess(*plane).getPlaneRef() : nullptr;
    return ref ? ref->getDefiningGeomRef() : nullptr;
}

// The transform leads from the face's coordinates to the model's.
const Face* getHostFace(const FamilyInstance& instance, Trf* trf) {
    const GeomRef* ref = getHostFaceRef(instance);
    const Element* host = ref ? instance.Element::getADocument()->getElement(ref->getElementId()) : nullptr;
    return host ? asKindOf<Face>(getGNodeFromGeomRef(host, *ref, trf)) : nullptr;
}

bool isOnTopOrBottomFaceOfHostObj(const FamilyInstance& instance) {
    const GeomRef* ref = getHostFaceRef(instance);
    const auto* host = ref ? instance.Element::getADocument()->getElementAs<HostObj>(ref->getElementId()) : nullptr;
    Arr<int> top, bottom;
    return host && !host->getTopOrBottomFaces(true, &top) && !host->getTopOrBottomFaces(false, &bottom) &&
           (top.contains(ref->getGeomTag()) || bottom.contains(ref->getGeomTag()));
}

}  // namespace

bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly) {
    return !instance->getSuperInstanceId().isValid() && instance->isFaceBasedInst() &&
           (!topOrBottomOnly || isOnTopOrBottomFaceOfHostObj(*instance));
}

bool isInstOriginOffHostFace(const FamilyInstance* instance) {
    Trf trf;
    const Face* face = instance && instance->isWorkPlaneBasedInst() ? getHostFace(*instance, &trf) : nullptr;
    int state = 0;
    return face &&
           (face->pntxyzWithinFace(trf.invert().mapPoint(instance->getComputedInstOrigin()), TessEpsCntrl(), &state) ||
            state == 0);
}

Err CheckPositionWRTHostStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return Err_Success;
    if (!instance->isWorkPlaneBasedInst()) {
        A_WARN("What am I doing here?");
        return Err_Success;
    }
    if (parents)
        parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
    const ElementId hostId = instance->getHostId2Cut();
    if (!hostId.isValid() || !isOnTopOrBottomFaceOfHostObj(*instance))
        return Err_Success;
    if (parents)
        parents->append(GeomStepList::snapshotAtom(hostId, GStepType::Cut));
    else if (!instance->isTransient() && !instance->isDummy() && isInstOriginOffHostFace(instance))
        postFindNewHostCallback(instance);
    return Err_Success;
}

// ---- Another face
// ----------------------------------------------------------------------------------------------------------

bool findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, bool ignoreHoles,
                                 GeomRef* found) {
    Trf oldTrf;
    const Face* oldFace = getHostFace(*instance, &oldTrf);
    if (!oldFace)
        return false;
    const Element* oldHost = doc->getElement(getHostFaceRef(*instance)->getElementId());
    const XYZ origin = instance->getComputedInstOrigin();
    const GFilterTestData in3d(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Coarse);
    for (ElemIter it(*doc, oldHost->getRuntimeClass()); !it.isDone(); it.increment()) {
        const Element* candidate = it.getElement();
        const GRep* graphics = candidate == instance ? nullptr : candidate->getGRep();
        const ElementId option = candidate->getDesignOptionId();
        if (!graphics || (option.isValid() && option != instance->getDesignOptionId()))
            continue;
        Arr<const Geometry*> solids;
        Arr<Trf> trfs;
        parseForGeometry(graphics, in3d, &solids, &trfs);
        for (int i = 0; i < solids.size(); ++i) {
            const Trf toSolid = trfs[i].invert(), fromOld = toSolid * oldTrf;
            const XYZ point = toSolid.mapPoint(origin);
            for (int j = 0; j < solids[i]->getNumFaces(); ++j) {
                const Face* face = solids[i]->getFace(j);
                bool sameSense = false;
                int state = 0;
                if (!face->isPlanar() || face->isHidden() || face->getTag() < 0 ||
                    !facesAreCoincident(*face, *oldFace, &sameSense, 1e-9, &fromOld) || !sameSense ||
                    face->pntxyzWithinFace(point, TessEpsCntrl(), &state, ignoreHoles) || state != 1)
                    continue;
                *found = GeomRef(candidate->getId(), face->getTag(), !trfs[i].isIdentity(1e-9));
                return face != oldFace;
            }
        }
    }
    return false;
}

namespace {

class FindNewHost4GenHostInstCB : public AfterExecutionCallback {
public:
    explicit FindNewHost4GenHostInstCB(ElementId instance) : m_instanceId(instance) {}

    // The result tells whether the message is shown: the instance has lost its host.
    Err operator()(ADocument* doc) const override {
        constexpr Err kStandsFreely = static_cast<Err>(49);
        auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
        const SketchPlane* plane = instance ? getWorkPlane(*instance) : nullptr;
        if (!plane) {
            A_WARN(instance ? "No SketchPlane" : "FamInst is gone");
            return Err_Success;
        }
        GeomRef face;
        const bool hasNewHost = findNewHostForFaceBasedInst(doc, instance, false, &face);
        Owner<SketchPlane> candidate(new SketchPlane(
            doc, hasNewHost ? newGeomOnPlaneRef(face) : Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())),
            ElementId()));
        const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate);
        if (!planeId.isValid()) {
            A_WARN("No SketchPlane");
            return Err_Failure;
        }
        const ElementId formerHost = instance->getHostId2Cut();
        XYZ origin, direction;
        instance->getInstanceOrigin(&origin);
        instance->getRefDir(&direction);
        instance->setWorkPlaneId(doc, planeId);
        instance->setInstanceOrigin(origin);
        instance->setRefDir(direction);
        makeHosts2CutConsistent(doc, instance, {formerHost});
        return hasNewHost ? Err_Success : kStandsFreely;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const FindNewHost4GenHostInstCB&>(earlier).m_instanceId == m_instanceId;
    }

private:
    ElementId m_instanceId;
};

}  // namespace

void postFindNewHostCallback(const FamilyInstance* instance) {
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
    message->setRefsToShow(instance->getId());
    instance->Element::getADocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new FindNewHost4GenHostInstCB(instance->getId())), std::move(message));
}
