// Looks for a face under an instance and puts the instance on it. The search compares a plane,
// either the instance's own face or one built from a work plane, with the faces of candidate
// elements and stops at the first that fits. Moving is a separate step: it notes the former host,
// swaps the work plane without moving the instance, and then brings the cuts up to date. The
// callback joins both steps after the transaction. If the search finds nothing, it leaves the
// instance on a free plane and returns an error, which brings up the message.
#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/FaceSearch.h"

#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/HostCheckSteps.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"
#include "Wallix/InsertHosts.h"

GeomRef getRefToShownFace(const Element& element, const Face& face) {
    const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(&element);
    // Without a copy step there is no table that leads from a shown face back to the type, so the
    // general lookup decides.
    if (!copy)
        return getGeomRefForGeomTagMaybeShared(&element, face.getTag());
    const GeomHistTable& copies = copy->getFaceHists();
    // A row links the tag of a shown face to its history. For a copied face the second key is the
    // tag in the type: a row with id 57 and keys {CopiedFace, 12} turns face 57 into a reference
    // to face 12 of the type.
    for (int row = 0; row < copies.size(); ++row)
        if (const int* keys = copies.getKeys(row);
            copies.getId(row) == face.getTag() && keys[0] == FaceHistoryKind::CopiedFace)
            return GeomRef(element.getId(), keys[1], true);
    // No row fits, so the face was not copied from the type and is referred to by its own tag.
    return GeomRef(element.getId(), face.getTag());
}

namespace {

// One search for one instance. It keeps references to the document, the instance and the plane, so
// it must not outlive them; the callers use it as a temporary.
class FaceSearch {
public:
    // `planeTrf` maps from the plane's coordinates to the model's.
    FaceSearch(const ADocument& doc, const WorkPlaneHost& formerHost, const FamilyInstance& instance, const Face& plane,
               const Trf& planeTrf, bool ignoreHoles)
        : m_doc(doc),
          m_formerHost(formerHost),
          m_instance(instance),
          m_plane(plane),
          m_planeTrf(planeTrf),
          m_ignoreHoles(ignoreHoles),
          m_origin(getPlaceOnPlane(instance)) {}

    // Searches elements of the same class as the former host, in the same document. Null if there is no suitable face.
    const Face* find(GeomRef* ref) const {
        const TvlLinkInstance* link = m_formerHost.link;
        // Without a former element the search covers HostObj, which findFaceInPlane relies on.
        const ARuntimeClass* kind =
            m_formerHost.element ? m_formerHost.element->getRuntimeClass() : HostObj::s_GetARunTimeClass();
        // Design options are settled for the link as a whole, so the candidates inside it are not
        // tested for them again.
        if (link && !mayStandOn(*link))
            return nullptr;
        const GFilterTestData in3d(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Coarse);
        for (ElemIter it(*m_formerHost.doc, kind); !it.isDone(); it.increment()) {
            const Element* candidate = it.getElement();
            // An instance can't be its own host. The distance test is left out for links, because
            // their elements are placed by the link's transform, which a candidate's own box
            // doesn't include.
            if (!candidate || candidate == &m_instance || !candidate->getGRep() ||
                (!link && (!mayStandOn(*candidate) || isElsewhere(*candidate))))
                continue;
            Arr<const Geometry*> solids;
            Arr<Trf> trfs;
            parseForGeometry(candidate->getGRep(), in3d, &solids, &trfs);
            for (int i = 0; i < solids.size(); ++i) {
                // Only an Instance is expected to place its solids by a transform. In another
                // element such a solid is skipped, and the search goes on with the next.
                if (!trfs[i].isIdentity(kVecTolerance) && !asKindOf<Instance>(candidate)) {
                    A_WARN("Geometry in a type, but not in an instance");
                    continue;
                }
                // The first face that fits ends the search, so the order of iteration decides
                // between several.
                if (const Face* face = findIn(*solids[i], link ? link->getTrf() * trfs[i] : trfs[i])) {
                    *ref = getRefToShownFace(*candidate, *face);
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
    // Whether the element is too far away to have a face under the instance.
    bool isElsewhere(const Element& host) const {
        constexpr double kMargin = 0.01;
        // The instance may stand above its face and thus outside the box of a host right below it,
        // so its place is first projected onto the plane. An element without a box, or a surface
        // that is not a Plane, can't be ruled out here and goes on to the exact test.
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
        // Plane and point are both brought into the solid's coordinates, so that one inversion
        // serves all its faces.
        const Trf fromPlane = toSolid * m_planeTrf;
        const XYZ point = toSolid.mapPoint(m_origin);
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face* face = solid.getFace(i);
            bool isSameSense = false;
            int state = 0;
            // A face with a negative tag is passed over. Lying in the same plane is not enough:
            // with the opposite sense the instance would be on the back of the face.
            if (face->isPlanar() && !face->isHidden() && face->getTag() >= 0 &&
                facesAreCoincident(*face, m_plane, &isSameSense, kVecTolerance, &fromPlane) && isSameSense &&
                !face->pntxyzWithinFace(point, TessEpsCntrl(), &state, m_ignoreHoles) && state == PointInFace::Inside)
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

// Holds the id and not a pointer, because the instance may be deleted before the callback runs.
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

}  // namespace

// The cases differ in where the plane comes from. A copy gets one built from its work plane, so a
// face that is found never counts as its own; otherwise it is the actual face of the host. An
// early return writes neither output, so a caller must set `isOwn` beforehand.
void findNewHostForFaceBasedInst(const ADocument* doc, const FamilyInstance* instance, const FamilyInstance* source,
                                 bool ignoreHoles, Owner<GeomRef>* found, bool* isOwn) {
    const Face* plane = nullptr;
    Owner<Face> ofCopy;  // the copy's work plane may not have an owner yet
    Trf planeTrf;
    if (source) {
        const SketchPlane* workPlane = getWorkPlane(*instance);
        if (!workPlane) {
            A_WARN("No SketchPlane");
            return;
        }
        ofCopy.reset(new Face(Owner<Surface>(new Plane(workPlane->getFrame()))));
        plane = ofCopy.get();
        if (const SketchPlane* former = getWorkPlane(*source)) {  // on another storey, keep the height above the face
            const auto getHeight = [](const FamilyInstance& one, const SketchPlane& on) {
                return vecDot(getPlaceOnPlane(one) - on.getOrigin(), on.getZVector());
            };
            // If the source is 0.5 above its plane and the copy 10.5 above its work plane, the
            // searched plane is shifted by 10, and the copy is again 0.5 above it.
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
    // Pointers are compared: the face is the instance's own only if the search returns the very
    // object that getHostFaceOfInst supplied.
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
    // Only the document is filled in, so the search has no class to go by and no link to look
    // through.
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
    // Position and direction are read before the switch and written back after it, so that they
    // hold whatever the new plane does to them.
    XYZ origin, direction;
    instance->getInstanceOrigin(&origin);
    instance->getRefDir(&direction);
    instance->setWorkPlaneId(doc, planeId);
    instance->setInstanceOrigin(origin);
    instance->setRefDir(direction);
}

Err moveToFacePlane(ADocument* doc, FamilyInstance* instance, const GeomRef* face) {
    // A plane made from a face refers to that face. The dummy takes over the current frame
    // instead, so without a face the instance must have a work plane; the callback tests this
    // first.
    Owner<PlaneRef> plane =
        face ? newGeomOnPlaneRef(*face) : Owner<PlaneRef>(new DummyPlaneRef(getWorkPlane(*instance)->getFrame()));
    Owner<SketchPlane> candidate(new SketchPlane(doc, std::move(plane), ElementId()));
    const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate, true, instance);
    // Nothing has been changed on the instance yet, so it stays on its old plane if this fails.
    if (!planeId.isValid())
        return A_WARNED(Err_Failure, "No SketchPlane");
    // This must be read before the switch, because the cuts have to be made consistent for the
    // former host too.
    const ElementId formerHost = instance->getHostId2Cut();
    changeWorkPlane(doc, instance, planeId);
    instance->markAtomTouched(AtomType::SettledTypeAndTransform);  // it may be on this face without having moved
    makeHosts2CutConsistent(doc, instance, {formerHost});
    return Err_Success;
}

// Returns whether the message is shown, which is the case only if the instance has lost its host.
Err FindNewHost4GenHostInstCB::operator()(ADocument* doc) const {
    auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
    if (!instance)
        return A_WARNED(Err_Success, "FamInst is gone");
    Owner<GeomRef> face;
    bool isOwn = false;
    findNewHostForFaceBasedInst(doc, instance, nullptr, false, &face, &isOwn);
    // An empty `face` alone is ambiguous: the instance may still be on its own face, or there may
    // be none. Only in the second case is it moved to a free plane.
    if (isOwn)
        return Err_Success;
    if (!getWorkPlane(*instance))
        return A_WARNED(Err_Success, "No SketchPlane");
    if (const Err err = moveToFacePlane(doc, instance, face.get()))
        return err;
    return face ? Err_Success : Err_HostChangeFailed;
}

void postFindNewHostCallback(const FamilyInstance* instance, bool isFromStep) {
    Owner<AfterExecutionCallback> callback(new FindNewHost4GenHostInstCB(instance->getId()));
    if (!isFromStep)
        callback->setNonComputed(false);
    // The message is composed now, while the instance certainly exists.
    instance->getDocument()->postAfterExecutionCallback(std::move(callback), makeOutsideMessage(*instance));
}
