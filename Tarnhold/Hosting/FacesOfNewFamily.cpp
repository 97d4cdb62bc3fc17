/*
 * Keeps things attached to a component when its type changes, in two independent ways. For another
 * family, the positions of the instances on its faces are recorded first; a callback later
 * searches the new geometry for a matching face and shifts each instance to it. For another type
 * of the same family no search by position is needed: the references themselves are rewritten, by
 * translating each tag through the history of its face, edge or curve. Both ways read the state
 * before the change, so they must be started before it.
 */
#include "Hosting/FacesOfNewFamily.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Hosting/FaceSearch.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeShape.h"

#include <cmath>
#include <vector>

namespace {

// The position in the model before the change.
struct Standing {
    ElementId instanceId;
    // The frame of the sketch plane. Its z axis serves as the normal that a new face must match.
    Trf plane;
    XYZ origin, direction;
};

// Finds the nearest parallel face that points the same way, preferring faces that contain the point. `way` is the
// distance along the normal.
bool findFace(const FamilyInstance& host, const XYZ& point, const XYZ& normal, GeomRef* ref, double* way) {
    // `point` and `normal` are in model coordinates. The outputs are written only when a face is
    // accepted, so the caller's initial values survive a search without result.
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometryIn3d(host.getGRep(), &solids, &trfs);
    bool isFound = false, isOnFace = false;
    for (int k = 0; k < solids.size(); ++k)
        for (int i = 0; i < solids[k]->getNumFaces(); ++i) {
            const Face* face = solids[k]->getFace(i);
            XYZ foot;
            UV uv;
            const XYZ inSolid = trfs[k].invert().mapPoint(point);
            // The point is projected in the solid's coordinates, but the normals are compared in
            // the model's. Opposite unit normals are 2 apart, so the back of a wall is rejected
            // just like an oblique face.
            if (!face->isPlanar() || face->projectPntToSurf(inSolid, &uv, nullptr, &foot) ||
                vecDist(trfs[k].mapVector(face->getNormal(foot)), normal) > kVecTolerance)
                continue;
            const double distance = vecDot(trfs[k].mapPoint(foot) - point, normal);
            const bool isWithin = face->isPntWithinFace(foot, kVecTolerance);
            // A face that contains the point beats one that doesn't, whatever the distance; among
            // equals the nearer wins, and a tie keeps the earlier one. After a face at 0.2 beside
            // the point, one at 3 that contains it is taken, then one at -1 that contains it, but
            // no longer one at 0.1 beside it.
            if (isFound && (isWithin == isOnFace ? std::abs(distance) >= std::abs(*way) : isOnFace))
                continue;
            const GeomRef found = getRefToShownFace(host, *face);
            // This is tested before anything is stored, so that a rejected face can't displace the
            // best one so far.
            if (!host.getGeometry() && getGNodeFromGeomRef(&host, found) != face)  // the face belongs to a nested part
                continue;
            isFound = true;
            isOnFace = isWithin;
            *ref = found;
            *way = distance;
        }
    return isFound;
}

class ReturnToFaces : public CallbackBeforeNextCall {
public:
    // The host's transform is copied here, before the change, because putBack compares it with the
    // later one.
    ReturnToFaces(const FamilyInstance& host, const std::vector<Standing>& standing, bool isOnlyNewVersion)
        : m_hostId(host.getId()), m_trf(host.getTrf()), m_standing(standing), m_isOnlyNewVersion(isOnlyNewVersion) {}
    // Each callback carries the positions of its own change, so none may displace another.
    bool replaces(const AfterExecutionCallback&) const override { return false; }
    Err operator()(ADocument* doc) const override {
        const auto* host = doc->getElementAs<FamilyInstance>(m_hostId);
        // Nothing is moved if the host is gone, and a deleted instance is passed over. The first
        // error leaves the remaining instances where they are.
        for (const Standing& one : m_standing)
            if (auto* instance = host ? doc->getElementAs<FamilyInstance>(one.instanceId) : nullptr)
                if (const Err err = putBack(doc, *host, one, instance))
                    return err;
        return Err_Success;
    }

private:
    // The plane must still refer to the host, its reference must still yield a normal, and it must
    // point the way the old face would after the host's move.
    static bool isStillOn(const FamilyInstance& host, const FamilyInstance& instance, const XYZ& normal) {
        const auto* plane = host.getDocument()->getElementAs<SketchPlane>(instance.getFreeFamilyHostId());
        XYZ ofFace;
        return plane && plane->refersToElement(host.getId()) && plane->getNormFromPlaneRef(&ofFace) == Err_Success &&
               vecDist(plane->getZVector(), normal) <= kVecTolerance;
    }
    // The host may have been moved in the same change.
    Err putBack(ADocument* doc, const FamilyInstance& host, const Standing& before, FamilyInstance* instance) const {
        // What happened to the host since the recording: the identity if it stayed, otherwise the
        // move that its instances have to share.
        const Trf moved = host.getTrf() * m_trf.invert();
        const Trf plane = moved * before.plane;
        if (m_isOnlyNewVersion && isStillOn(host, *instance, plane.getZ()))
            return Err_Success;
        const XYZ origin = moved.mapPoint(before.origin);
        const double height = vecDot(origin - plane.getOrigin(), plane.getZ());
        GeomRef face;
        double way = 0.0;
        // The search starts at the foot of the instance on its old plane, not at its origin. The
        // same shift is then applied to plane and origin, which keeps the height: a sign 0.2 above
        // a face that is now 0.5 further out moves by 0.5 and is again 0.2 above it. Without a
        // face `way` stays 0, and a free plane is put where the old one would be.
        const bool isFound = findFace(host, origin - height * plane.getZ(), plane.getZ(), &face, &way);
        const Trf shift = Trf::translation(way * plane.getZ()), frame = shift * plane;
        Owner<PlaneRef> ref = isFound ? newGeomOnPlaneRef(face) : Owner<PlaneRef>(new DummyPlaneRef(frame));
        Owner<SketchPlane> candidate(new SketchPlane(doc, std::move(ref), ElementId(), &frame));
        const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate, true, instance);
        const ElementId formerHost = instance->getHostId2Cut();
        // The work plane comes first, then origin and direction, so that the computed position has
        // the last word.
        instance->setWorkPlaneId(doc, planeId);
        instance->setInstanceOrigin(shift.mapPoint(origin));
        instance->setRefDir(moved.mapVector(before.direction));
        return makeHosts2CutConsistent(doc, instance, {formerHost});
    }

    ElementId m_hostId;
    Trf m_trf;
    std::vector<Standing> m_standing;
    bool m_isOnlyNewVersion;
};

}  // namespace

void moveInstancesToNewFaces(const FamilyInstance& host, bool isOnlyNewVersion) {
    ADocument* doc = host.getDocument();
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    std::vector<Standing> standing;
    for (const ElementId planeId : dependencies.getPartialChildren(host.getId())) {
        const auto* plane = doc->getElementAs<SketchPlane>(planeId);
        if (!plane || !plane->refersToElement(host.getId()))
            continue;
        // Other elements can depend on the same plane. Only instances that have it as their host
        // are recorded.
        for (const ElementId id : ElemDepFunctions::getChildren(doc, planeId))
            if (const auto* instance = doc->getElementAs<FamilyInstance>(id);
                instance && instance->getFreeFamilyHostId() == planeId &&
                !(isOnlyNewVersion && DLLAccess_Replico::getInstance().isCopyInArray(instance))) {  // its row moves it
                Standing one{id, plane->getFrame(), XYZ(), XYZ()};
                instance->getInstanceOrigin(&one.origin);
                instance->getRefDir(&one.direction);
                standing.push_back(one);
            }
    }
    if (!standing.empty())
        doc->postAfterExecutionCallback(new ReturnToFaces(host, standing, isOnlyNewVersion), nullptr);
}

// ---- Types of the same family --------------------------------------------------------------------------------------

namespace {

// Changes references to parts of an instance, by their tags in its type.
struct TagChanger : SpecificFieldTypeVisitor<GeomRef> {
    // The changer is used in two passes. In the first the map is empty, so each tag is entered as
    // its own successor and nothing changes. Once the successors are filled in, the second pass
    // writes them. Each reference is looked up once per pass by its former tag, so even two tags
    // that trade places come out right.
    explicit TagChanger(ElementId id) : instanceId(id) {}
    bool visitValue(GeomRef& ref) override {
        if (ref.getElementId() != instanceId || !ref.isInSymbol() || ref.isWholeElement())
            return false;
        isAnyFound = true;
        const int former = ref.getGeomTag();
        ref.setGeomTag(newTags.try_emplace(former, former).first->second);
        return ref.getGeomTag() != former;
    }
    const ElementId instanceId;
    kvo::Map<int, int> newTags;  // a tag that isn't known yet is added and stays as it is
    bool isAnyFound = false;
};

// The tag of the same part in the other type, which may never have shown it. Members of arrays have their own indices
// in each type.
int findTag(const FamilySymbol& from, FamilySymbol* to, int tag) {
    // Both types must have a base step; the caller checks this. The tag is resolved to a history
    // in the old type, and the other type's step returns the tag for that history.
    const GeomStep& step = *from.getFamSymBaseGStep();
    GeomStep& other = *to->getFamSymBaseGStep();
    const ArrMembHistTable *members = from.getArrMembHistTable(), *others = to->getArrMembHistTable();
    const auto inOther = [&](auto history, int memberKey) {
        // The index is translated only if both types have a table of array members and the other's
        // isn't empty. `history` is a copy, so the old type's record stays as it is.
        if (members && others && !others->isEmpty())
            history[memberKey] = to->getOrCreateArrMembHistTableFW()->takeIdx(*members, history[memberKey]);
        return history;
    };
    if (FaceHist face; step.getFaceHistForId(tag, &face))
        return other.updateForFace(nullptr, inOther(face, 2));
    if (EdgeHist edge; step.getEdgeHistForId(tag, &edge))
        return other.updateForEdge(nullptr, inOther(edge, 2));
    if (CurveHist curve; step.getCurveHistForId(tag, &curve))
        return other.updateForCurve(nullptr, inOther(curve, 1));
    // The tag belongs to none of the three kinds, so it is kept.
    return tag;
}

}  // namespace

void keepReferencesToFaces(const FamilyInstance& instance, const FamilySymbol& oldType, FamilySymbol* newType) {
    ADocument* doc = instance.getDocument();
    if (doc->getElement(instance.getId()) != &instance)  // a preview
        return;
    TagChanger changer(instance.getId());
    // What the component depends on can't be on its faces. A divided face has too many panels to be searched for each.
    kvo::Set<ElementId> parents;
    instance.addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
    Arr<ElementId> users;
    for (const ElementId id : ElemDepFunctions::getUsers(doc, instance.getId())) {
        // The flag is reset for each user, while the tags of all users collect in one map and are
        // translated once.
        changer.isAnyFound = false;
        if (const Element* user = parents.count(id) ? nullptr : doc->getElement(id))
            visitModelInMemory(*user, changer);
        if (changer.isAnyFound)
            users.append(id);
    }
    if (users.empty())
        return;
    // The tags can be translated only if the new type has its geometry, so it is built here unless
    // a regeneration is already running.
    if (!newType->isActive() && !doc->getRegenStepRepository()->isRegenerating())
        makeShape(doc, newType);
    if (!oldType.getFamSymBaseGStep() || !newType->getFamSymBaseGStep() || newType->getGeomTable().getMaxId() < 0)
        return;
    // findTag may add entries to the new type, so the type is touched before the loop.
    newType->preTouch();
    bool isAnyOther = false;
    for (auto& [tag, newTag] : changer.newTags) {
        newTag = findTag(oldType, newType, tag);
        isAnyOther |= newTag != tag;
    }
    // If all tags stay the same, the users are not touched at all.
    if (!isAnyOther)
        return;
    for (const ElementId id : users) {
        Element* user = doc->getElement(id);
        user->preTouch();
        visitModelInMemory(*user, changer);
    }
}
