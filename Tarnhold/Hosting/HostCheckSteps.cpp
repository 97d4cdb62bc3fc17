#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/HostCheckSteps.h"

#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallShadowCutoutGStep.h"

#include <algorithm>
#include <array>
#include <vector>

static const RegisterFailureDefinition kOutsideFace = defineFailure(
    FamilyFailures::InstOutsideFaceBoundary, FailureSeverity::Warning, {"String_Family_InstOutsideFaceBoundary", 6198});

// ---- Cuts in several hosts -----------------------------------------------------------------------------------------

namespace {

struct CutInHost {
    const Element* host;
    const WallCutoutGStepBase* step;
    int stepId;
};
// The main host comes last.
std::vector<CutInHost> findCuts(const FamilyInstance& instance) {
    std::vector<CutInHost> cuts;
    Arr<ElementId> hosts = instance.getExtraHostIds();
    hosts.push_back(instance.getHostId());
    for (ElementId id : hosts) {
        const Element* host = instance.getDocument()->getElement(id);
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
    if (cut.step->didCutSomethingExt(cut.host, solid))
        return true;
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
        for (const CutInHost& cut : cuts)
            parents->append(Atom(AtomType::GeomStep, cut.host->getId(), cut.stepId));
        return Err_Success;
    }
    if (cuts.empty() || std::any_of(cuts.begin(), cuts.end(), isCut))
        return Err_Success;
    const HostObj* host = instance->getHost();
    return WallCutoutGStepBase::reportWallCutoutGStepFailure(false, doc.getDocument(), true, false, getElementId(),
                                                             host ? host->getId() : ElementId(),
                                                             CutFailures::InstanceNotCuttingAnything);
}

// ---- The face that an instance stands on ---------------------------------------------------------------------------

bool liesAlongLine(const FamilyInstance& instance) {
    return asKindOf<const CurveBasedFamInstCurveDriver>(instance.getGenFamInstCurveDriver());
}

XYZ getPlaceOnPlane(const FamilyInstance& instance) {
    return liesAlongLine(instance) ? instance.getGenFamInstCurveDriver()->getCurve()->getPoint(0.5)
                                   : instance.getComputedInstOrigin();
}

namespace {

const SketchPlane* getWorkPlane(const FamilyInstance& instance) {
    return instance.getDocument()->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
}

bool isOnPlane(const FamilyInstance& instance) { return instance.isWorkPlaneBasedInst() || liesAlongLine(instance); }

const GeomRef* getDefiningRef(const SketchPlane& plane) {
    const PlaneRef* ref = plane.getRestrictedPlaneRefAccess().getPlaneRef();
    return ref ? ref->getDefiningGeomRef() : nullptr;
}

// What a work plane belongs to, perhaps in a linked document, and its face there.
struct WorkPlaneHost {
    const Element* element = nullptr;  // null for a free plane
    const ADocument* doc = nullptr;
    const TvlLinkInstance* link = nullptr;  // null in the instance's own document
    int geomTag = -1;
};

WorkPlaneHost getWorkPlaneHostInfo(const FamilyInstance& instance) {
    WorkPlaneHost host;
    host.doc = instance.getDocument();
    const SketchPlane* plane = getWorkPlane(instance);
    const GeomRef* ref = plane ? getDefiningRef(*plane) : nullptr;
    if (!ref)
        return host;
    const Element* element = plane->getRefElem_();
    if (const auto* link = asKindOf<TvlLinkInstance>(element)) {
        if (!link->getOtherADoc())
            return host;
        host.doc = link->getOtherADoc();
        host.link = link;
        const GeomRef there = getGeomRefThere(*ref);
        host.element = host.doc->getElement(there.getElementId());
        host.geomTag = there.getGeomTag();
        return host;
    }
    host.element = element;
    host.geomTag = ref->getGeomTag();
    return host;
}

// The transform leads from the face's coordinates to the model's. Err_NotApplicable when the plane is
// not that of a face in the instance's own document.
Err getHostFaceOfInst(const FamilyInstance& instance, const Face** face, Trf* trf) {
    const SketchPlane* plane = getWorkPlane(instance);
    if (!plane)
        return A_WARNED(Err_Failure, "No SketchPlane");
    if (!plane->getRefElemId_().isValid())
        return Err_Failure;
    const Element* host = plane->getRefElem_();
    if (!host || host->getId() != instance.getHostId2Cut())
        return A_WARNED(Err_Failure, host ? "Who is the host here?" : "No host");
    const GeomRef* ref = getDefiningRef(*plane);
    if (!ref)
        return A_WARNED(Err_Failure, "No defining GeomRef");
    *face = ref->getNextRef() ? nullptr : asKindOf<Face>(getGNodeFromGeomRef(host, *ref, trf));
    return *face ? Err_Success : Err_NotApplicable;
}

bool isOnTopOrBottomFaceOfHostObj(const FamilyInstance& instance) {
    const WorkPlaneHost found = getWorkPlaneHostInfo(instance);
    const auto* host = asKindOf<HostObj>(found.element);
    Arr<int> top, bottom;
    return host && !host->getTopOrBottomFaces(true, &top) && !host->getTopOrBottomFaces(false, &bottom) &&
           (top.contains(found.geomTag) || bottom.contains(found.geomTag));
}

class FindNewHost4GenHostInstCB : public AfterExecutionCallback {
public:
    explicit FindNewHost4GenHostInstCB(ElementId instance) : m_instanceId(instance) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const FindNewHost4GenHostInstCB&>(earlier).m_instanceId == m_instanceId;
    }
    ElementId getSubject() const override { return m_instanceId; }

private:
    ElementId m_instanceId;
};

Owner<FailureMessage> makeOutsideMessage(const FamilyInstance& instance) {
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
    message->setRefsToShow(instance.getId());
    return message;
}

void postFindNewHostCallback_(const FamilyInstance& instance, bool isFromStep) {
    Owner<AfterExecutionCallback> callback(new FindNewHost4GenHostInstCB(instance.getId()));
    if (!isFromStep)
        callback->setNonComputed(false);
    instance.getDocument()->postAfterExecutionCallback(std::move(callback), makeOutsideMessage(instance));
}

// What a lamp hangs on, or a sign: a face of a wall, floor, ceiling, roof or component, and the way from its
// coordinates to the model's. Null for what stands on a plane.
const Face* findCarryingFace(const FamilyInstance& instance, Trf* fromFace) {
    if (!isOnPlane(instance)) {
        const HostObj* host = instance.getHost();
        const XYZ origin = instance.getComputedInstOrigin();
        return asKindOf<Face>(host->getGeometryFromId(host->getFaceIdForInsert(0, &origin)));
    }
    const SketchPlane* plane = getWorkPlane(instance);
    const GeomRef* ref = plane ? getDefiningRef(*plane) : nullptr;
    const Element* host = ref ? plane->getRefElem_() : nullptr;
    return asKindOf<HostObj>(host) || asKindOf<FamilyInstance>(host)
               ? asKindOf<Face>(getGNodeFromGeomRef(host, *ref, fromFace))
               : nullptr;
}

// Four corners on the face, round all that the instance fills before it.
std::array<XYZ, 4> layOutlineOn(const Plane& plane, const FamilyInstance& instance, const Trf& toFace) {
    const Trf trf = toFace * instance.getTrf(), onFace = plane.getFrame();
    const XYZ normal = onFace.getZ();
    XYZ right = trf.getX() - vecDot(trf.getX(), normal) * normal;
    if (vecLength(right) < kVecTolerance || vecUnit(&right))
        right = onFace.getX();
    const Trf frame(right, vecCross(normal, right), normal, onFace.getOrigin());
    const Trf toFrame = frame.invert() * trf;
    const Outline& box = instance.getComputedSymbol()->getOutline();
    Outline flat;
    for (int corner = 0; corner < 8; ++corner)
        flat.addPoint(toFrame.mapPoint(box.getCorner(corner)));
    const XYZ min = flat.getMin(), max = flat.getMax();
    return {frame.mapPoint({min.x, min.y, 0}), frame.mapPoint({max.x, min.y, 0}), frame.mapPoint({max.x, max.y, 0}),
            frame.mapPoint({min.x, max.y, 0})};
}

// All of it stands beyond one end of the wall, or above it. Round walls have no flat face on which it could be drawn.
bool isBesideWall(const FamilyInstance& instance, const VWall& wall) {
    const Outline& box = instance.getComputedSymbol()->getOutline();
    const GCurve* line = wall.getCurveDriver()->getCurve();
    Outline solid;
    if (box.isEmpty() || !line || !wall.getBBox(&solid))
        return false;
    bool isBefore = true, isBehind = true, isAbove = true;
    for (int corner = 0; corner < 8; ++corner) {
        const XYZ point = instance.getTrf().mapPoint(box.getCorner(corner));
        XYZ nearest;
        line->closestPoint(point, &nearest);
        isBefore = isBefore && vecIsNull(nearest - line->getEnd(0), kVecTolerance);
        isBehind = isBehind && vecIsNull(nearest - line->getEnd(1), kVecTolerance);
        isAbove = isAbove && point.z > solid.getMax().z - kVecTolerance;
    }
    return isBefore || isBehind || isAbove;
}

// The face has ended before the instance, or lies beside all of it.
bool isBesideFace(const FamilyInstance& instance) {
    if (const auto* wall = isOnPlane(instance) ? nullptr : asKindOf<VWall>(instance.getHost()))
        return isBesideWall(instance, *wall);
    Trf fromFace;
    const Face* face = findCarryingFace(instance, &fromFace);
    const auto* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    const Trf toFace = fromFace.invert();
    if (!plane || face->isPntWithinFace(toFace.mapPoint(getPlaceOnPlane(instance)), kVecTolerance))
        return false;
    const std::array<XYZ, 4> corners = layOutlineOn(*plane, instance, toFace);
    bool isOver = false;
    for (int i = 0; i < 4 && !isOver; ++i)
        edgeOverlapsFace(Edge(corners[i], corners[(i + 1) % 4]), *face, kVecTolerance, &isOver);
    return !isOver;
}

}  // namespace

bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly) {
    return !instance->getSuperInstanceId().isValid() && instance->isFaceBasedInst() &&
           (!topOrBottomOnly || isOnTopOrBottomFaceOfHostObj(*instance));
}

bool isInstOriginOffHostFace(const FamilyInstance* instance) {
    const Face* face = nullptr;
    Trf trf;
    if (!instance || !instance->isWorkPlaneBasedInst() || getHostFaceOfInst(*instance, &face, &trf))
        return false;
    const XYZ origin = trf.invert().mapPoint(instance->getComputedInstOrigin());
    int state = 0;
    return face->pntxyzWithinFace(origin, TessEpsCntrl(), &state) || state == 0;
}

ElementId getCarryingHostId(const FamilyInstance* instance) {
    if (instance->getSuperInstanceId().isValid())
        return ElementId();
    const bool hasPlane = isOnPlane(*instance);
    const SketchPlane* plane = hasPlane ? getWorkPlane(*instance) : nullptr;
    const Element* host = plane ? plane->getRefElem_() : hasPlane ? nullptr : instance->getHost();
    const FamilySymbol* type = instance->getComputedSymbol();
    const bool hasHole = type && type->getNumCuts() + type->getNumComplexCuts() > 0,  // it hears that it doesn't cut
        isAtWall = asKindOf<VWall>(host) && !hasHole && !isCurtainPanel(instance) && !isMullion(instance),
               isCarried = hasPlane ? asKindOf<HostObj>(host) != nullptr : isAtWall || asKindOf<SketchedHost>(host);
    return isCarried ? host->getId() : ElementId();
}

ElementId getCarryingComponentId(const FamilyInstance* instance) {
    const SketchPlane* plane = instance->isWorkPlaneBasedInst() ? getWorkPlane(*instance) : nullptr;
    const auto* carrier = plane ? asKindOf<FamilyInstance>(plane->getRefElem_()) : nullptr;
    if (!carrier || instance->getSuperInstanceId().isValid() ||
        (isColumn(carrier) && vecsAreParallel(plane->getZVector(), {0, 0, 1})))
        return {};  // what is on top of a column goes along
    return carrier->getId();
}

namespace {

struct Heights {
    double low, high;
    bool isWithin(const Heights& other) const {
        return low > other.low - kVecTolerance && high < other.high + kVecTolerance;
    }
};

Heights getHeights(const FamilyInstance& instance, const FamilySymbol& type) {
    Outline span = type.getOutline();
    span.transform(instance.getTrf());
    return {span.getMin().z, span.getMax().z};
}
Heights getHeights(const FamilyInstance& instance) { return getHeights(instance, *instance.getComputedSymbol()); }

// How far this change has raised foot and top.
struct Rise {
    double foot = 0.0, top = 0.0;
    bool isOfWhole() const { return std::fabs(foot) > kVecTolerance && std::fabs(top - foot) <= kVecTolerance; }
};

Rise getRise(const FormerElements& all, const FamilyInstance& column) {
    const auto* former = findFormer<FamilyInstance>(all, *column.getDocument(), column.getId());
    if (!former || !isColumn(&column) || !column.getComputedSymbol())
        return {};
    const auto* type = findFormer<FamilySymbol>(all, *column.getDocument(), former->getComputedSymbolId());
    if (!type)  // hidden types come and go
        return {};
    const Heights before = getHeights(*former, *type), now = getHeights(column);
    return {now.low - before.low, now.high - before.high};
}

// Signs and lamps on the sides of a column do not see that it was raised as a whole.
void letThoseOnSidesFollow(ADocument* doc) {
    const FormerElements all = CommitRounds::getFormerElements(*doc);
    kvo::Map<ElementId, double> rises;
    for (const auto& [id, before] : all) {
        const auto* column = doc->getElementAs<FamilyInstance>(id);
        const Rise rise = column ? getRise(all, *column) : Rise();
        if (!rise.isOfWhole())
            continue;
        for (const Element* element : findWhatStandsOn(doc, {id}))
            if (const auto* carried = asKindOf<const FamilyInstance>(element)) {
                const auto* former = findFormer<FamilyInstance>(all, *doc, carried->getId());
                if (!carried->getSuperInstanceId().isValid() && (!former || former->getTrf() == carried->getTrf()))
                    rises[carried->getId()] = rise.foot;
            }
    }
    for (const auto& [id, rise] : rises)
        transformElements(doc, {id}, Trf::translation({0, 0, rise}));
}
const RegisterSettledCheck kFollow(letThoseOnSidesFollow, RegisterSettledCheck::Changes::AlsoMembers);

// How far it stands before its wall, or within that: 0 for what lies on no wall.
double getDistanceFromWall(const FamilyInstance& instance, const XYZ& place, const SketchPlane* plane) {
    return isOnPlane(instance) && plane && asKindOf<VWall>(plane->getRefElem_())
               ? vecDot(place - plane->getOrigin(), plane->getZVector())
               : 0.0;
}

// A lamp may hang below its ceiling, but nobody moves a sign off its wall on purpose.
void tellWhatLeftItsWall(ADocument* doc) {
    constexpr double kNear = 0.02;
    const FormerElements all = CommitRounds::getFormerElements(*doc);
    for (const auto& [id, before] : all) {
        const auto *instance = doc->getElementAs<FamilyInstance>(id), *was = asKindOf<const FamilyInstance>(before);
        const SketchPlane* plane = instance && was ? getWorkPlane(*instance) : nullptr;
        if (!plane || instance->isInAFamily() || instance->getSuperInstanceId().isValid())
            continue;
        const XYZ place = getPlaceOnPlane(*instance), way = instance->getTrf().getOrigin() - was->getTrf().getOrigin();
        const auto* planeBefore = findFormer<SketchPlane>(all, *doc, plane->getId());
        if (std::fabs(getDistanceFromWall(*instance, place, plane)) > kNear &&
            std::fabs(getDistanceFromWall(*instance, place - way, planeBefore ? planeBefore : plane)) < kVecTolerance &&
            !isBesideFace(*instance))
            doc->postFailure(makeOutsideMessage(*instance));
    }
}
const RegisterSettledCheck kTellWhatLeft(tellWhatLeftItsWall, RegisterSettledCheck::Changes::Nothing,
                                         RegisterSettledCheck::Turn::Last);

// The column has ended before the instance, or before a part of one that it carried whole.
bool isLeftByColumn(const FamilyInstance& instance, const FamilyInstance& column) {
    const auto isEmpty = [](const FamilyInstance& each) {
        return !each.getComputedSymbol() || each.getComputedSymbol()->getOutline().isEmpty();
    };
    if (isEmpty(instance) || isEmpty(column))
        return false;
    const Heights own = getHeights(instance), theirs = getHeights(column);
    const Rise rise = getRise(CommitRounds::getFormerElements(*column.getDocument()), column);
    if (own.isWithin(theirs) || (rise.isOfWhole() && !instance.isElementGroupMember()))
        return false;  // it is there, or will follow
    if (own.high < theirs.low - kVecTolerance || own.low > theirs.high + kVecTolerance)
        return true;
    return own.isWithin({theirs.low - std::max(rise.foot, 0.0), theirs.high - std::min(rise.top, 0.0)});
}

}  // namespace

Err CheckPositionWRTHostStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return Err_Success;
    const ElementId hostId = getCarryingHostId(instance);
    if (!hostId.isValid() && !isOnPlane(*instance))
        return A_WARNED(Err_Success, "What am I doing here?");
    if (parents) {
        parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
        if (hostId.isValid())
            parents->append(GeomStepList::snapshotAtom(hostId, GStepType::Cut));
        if (const ElementId carrierId = getCarryingComponentId(instance); carrierId.isValid())
            parents->append(Atom(AtomType::SettledTypeAndTransform, carrierId));
        return Err_Success;
    }
    const auto* carrier = doc->getElementAs<FamilyInstance>(getCarryingComponentId(instance));
    if (carrier && (isColumn(carrier) ? isLeftByColumn(*instance, *carrier) : isBesideFace(*instance)))
        instance->getDocument()->postFailure(makeOutsideMessage(*instance));
    if (!hostId.isValid() || instance->isTransient() || instance->isDummy())
        return Err_Success;
    if (needsPositionCheckWRTHost(instance, true)) {
        if (isInstOriginOffHostFace(instance))
            postFindNewHostCallback_(*instance, true);
    } else if (isBesideFace(*instance)) {
        instance->getDocument()->postFailure(makeOutsideMessage(*instance));
    }
    return Err_Success;
}

void postFindNewHostCallback(const FamilyInstance* instance) { postFindNewHostCallback_(*instance, false); }

// ---- Another face --------------------------------------------------------------------------------------------------

namespace {

class FaceSearch {
public:
    // The transform leads from the plane's coordinates to the model's.
    FaceSearch(const ADocument& doc, const WorkPlaneHost& formerHost, const FamilyInstance& instance, const Face& plane,
               const Trf& planeTrf, bool ignoreHoles)
        : m_doc(doc),
          m_formerHost(formerHost),
          m_instance(instance),
          m_plane(plane),
          m_planeTrf(planeTrf),
          m_ignoreHoles(ignoreHoles),
          m_origin(getPlaceOnPlane(instance)) {}

    // On elements like the former host, in the same document. Null when there is none.
    const Face* find(GeomRef* ref) const {
        const TvlLinkInstance* link = m_formerHost.link;
        const ARuntimeClass* kind =
            m_formerHost.element ? m_formerHost.element->getRuntimeClass() : HostObj::s_GetARunTimeClass();
        if (link && !mayStandOn(*link))
            return nullptr;
        const GFilterTestData in3d(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Coarse);
        for (ElemIter it(*m_formerHost.doc, kind); !it.isDone(); it.increment()) {
            const Element* candidate = it.getElement();
            if (!candidate || candidate == &m_instance || !candidate->getGRep() ||
                (!link && (!mayStandOn(*candidate) || isElsewhere(*candidate))))
                continue;
            Arr<const Geometry*> solids;
            Arr<Trf> trfs;
            parseForGeometry(candidate->getGRep(), in3d, &solids, &trfs);
            for (int i = 0; i < solids.size(); ++i) {
                const bool isInType = !trfs[i].isIdentity(kVecTolerance);
                if (isInType && !asKindOf<Instance>(candidate)) {
                    A_WARN("Can't figure it out");
                    continue;
                }
                if (const Face* face = findIn(*solids[i], link ? link->getTrf() * trfs[i] : trfs[i])) {
                    *ref = GeomRef(candidate->getId(), face->getTag(), isInType);
                    if (link)
                        *ref = makeLinkedGeomRef(link->getId(), *ref);
                    return face;
                }
            }
        }
        return nullptr;
    }

private:
    bool mayStandOn(const Element& host) const {
        return canReferenceTwoWayGivenDesignOptionRules(&m_doc, m_instance.getDesignOptionId(),
                                                        host.getDesignOptionId());
    }
    // No face of it can lie below the instance.
    bool isElsewhere(const Element& host) const {
        constexpr double kMargin = 0.01;
        const auto* plane = asKindOf<Plane>(m_plane.getSurface());
        Outline box;
        return plane && host.getBBox(&box) &&
               !box.contains(m_planeTrf.mapPoint(plane->toPoint(plane->toUV(m_planeTrf.invert().mapPoint(m_origin)))),
                             kMargin);
    }
    const Face* findIn(const Geometry& solid, const Trf& trf) const {
        Err err = Err_Success;
        const Trf toSolid = trf.invert(&err);
        if (err)
            return A_WARNED(nullptr, "Trf inversion failed");
        const Trf fromPlane = toSolid * m_planeTrf;
        const XYZ point = toSolid.mapPoint(m_origin);
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face* face = solid.getFace(i);
            bool isSameSense = false;
            int state = 0;
            if (face->isPlanar() && !face->isHidden() && face->getTag() >= 0 &&
                facesAreCoincident(*face, m_plane, &isSameSense, kVecTolerance, &fromPlane) && isSameSense &&
                !face->pntxyzWithinFace(point, TessEpsCntrl(), &state, m_ignoreHoles) && state == 1)
                return face;
        }
        return nullptr;
    }

    const ADocument& m_doc;
    const WorkPlaneHost m_formerHost;
    const FamilyInstance& m_instance;
    const Face& m_plane;
    const Trf m_planeTrf;
    const bool m_ignoreHoles;
    const XYZ m_origin;
};

}  // namespace

void findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, const FamilyInstance* source,
                                 bool ignoreHoles, Owner<GeomRef>* found, bool* isOwn) {
    const Face* plane = nullptr;
    Owner<Face> ofCopy;  // whose work plane may belong to nothing yet
    Trf planeTrf;
    if (source) {
        const SketchPlane* workPlane = getWorkPlane(*instance);
        if (!workPlane) {
            A_WARN("No SketchPlane");
            return;
        }
        ofCopy.reset(new Face(Owner<Surface>(new Plane(workPlane->getFrame()))));
        plane = ofCopy.get();
        if (const SketchPlane* former = getWorkPlane(*source)) {  // on another storey it stands as high above a face
            const auto getHeight = [](const FamilyInstance& one, const SketchPlane& on) {
                return vecDot(getPlaceOnPlane(one) - on.getOrigin(), on.getZVector());
            };
            planeTrf = Trf::translation((getHeight(*instance, *workPlane) - getHeight(*source, *former)) *
                                        workPlane->getZVector());
        }
    } else if (getHostFaceOfInst(*instance, &plane, &planeTrf)) {
        return;
    }
    const WorkPlaneHost formerHost = getWorkPlaneHostInfo(source ? *source : *instance);
    if (!formerHost.element) {
        A_WARN("Where is that host?");
        return;
    }
    GeomRef ref;
    const Face* face = FaceSearch(*doc, formerHost, *instance, *plane, planeTrf, ignoreHoles).find(&ref);
    if (isOwn)
        *isOwn = face && face == plane;
    if (face && face != plane)
        found->reset(new GeomRef(ref));
}

void findFaceInPlane(const ADocument* doc, const FamilyInstance* instance, double lifted, Owner<GeomRef>* found) {
    const SketchPlane* workPlane = getWorkPlane(*instance);
    if (!workPlane)
        return;
    const Face plane(Owner<Surface>(new Plane(workPlane->getFrame())));
    WorkPlaneHost anyHost;
    anyHost.doc = doc;
    GeomRef ref;
    if (FaceSearch(*doc, anyHost, *instance, plane, Trf::translation(lifted * workPlane->getZVector()), false)
            .find(&ref))
        found->reset(new GeomRef(ref));
}

void changeWorkPlane(ADocument* doc, FamilyInstance* instance, ElementId planeId) {
    if (!instance->isWorkPlaneBasedInst())
        return instance->setAssocSketchPlaneId(planeId, true);
    XYZ origin, direction;
    instance->getInstanceOrigin(&origin);
    instance->getRefDir(&direction);
    instance->setWorkPlaneId(doc, planeId);
    instance->setInstanceOrigin(origin);
    instance->setRefDir(direction);
}

Err standOnFace(ADocument* doc, FamilyInstance* instance, const GeomRef* face) {
    Owner<PlaneRef> plane =
        face ? newGeomOnPlaneRef(*face) : Owner<PlaneRef>(new DummyPlaneRef(getWorkPlane(*instance)->getFrame()));
    Owner<SketchPlane> candidate(new SketchPlane(doc, std::move(plane), ElementId()));
    const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate);
    if (!planeId.isValid())
        return A_WARNED(Err_Failure, "No SketchPlane");
    const ElementId formerHost = instance->getHostId2Cut();
    changeWorkPlane(doc, instance, planeId);
    instance->markAtomTouched(AtomType::SettledTypeAndTransform);  // it may lie on this face, and not have moved
    makeHosts2CutConsistent(doc, instance, {formerHost});
    return Err_Success;
}

// The result tells whether the message is shown: only when the instance has lost its host.
Err FindNewHost4GenHostInstCB::operator()(ADocument* doc) const {
    auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
    if (!instance)
        return A_WARNED(Err_Success, "FamInst is gone");
    Owner<GeomRef> face;
    bool isOwn = false;
    findNewHostForFaceBasedInst(doc, instance, nullptr, false, &face, &isOwn);
    if (isOwn)
        return Err_Success;
    if (!getWorkPlane(*instance))
        return A_WARNED(Err_Success, "No SketchPlane");
    if (const Err err = standOnFace(doc, instance, face.get()))
        return err;
    return face ? Err_Success : Err_HostChangeFailed;
}
