// Finds the face of a wall, floor, ceiling, roof or component that an instance is placed on.
#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/CarryingFaces.h"

#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "Formex/FaceTools.h"
#include "Formex/Plane.h"
#include "Hosting/HostCheckSteps.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <array>

// Works by the kind of curve driver, so a caller that gets true can count on a driver being there;
// getPlaceOnPlane reads its curve on that basis.
bool liesAlongLine(const FamilyInstance& instance) {
    return asKindOf<const CurveBasedFamInstCurveDriver>(instance.getGenFamInstCurveDriver());
}

XYZ getPlaceOnPlane(const FamilyInstance& instance) {
    return liesAlongLine(instance) ? instance.getGenFamInstCurveDriver()->getCurve()->getPoint(0.5)
                                   : instance.getComputedInstOrigin();
}

// Can return null, and the functions here that call it test for that before they read the plane.
const SketchPlane* getWorkPlane(const FamilyInstance& instance) {
    return instance.getDocument()->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
}

// Decides where the carrying face is looked up: through the work plane if true, otherwise through
// the host. An instance along a line counts even if it isn't work plane based.
bool isOnPlane(const FamilyInstance& instance) { return instance.isWorkPlaneBasedInst() || liesAlongLine(instance); }

namespace {

// Null if the plane has no plane reference or that has no defining one. Callers then treat the
// plane as free, without an owner.
const GeomRef* getDefiningRef(const SketchPlane& plane) {
    const PlaneRef* ref = plane.getRestrictedPlaneRefAccess().getPlaneRef();
    return ref ? ref->getDefiningGeomRef() : nullptr;
}

}  // namespace

WorkPlaneHost getWorkPlaneHostInfo(const FamilyInstance& instance) {
    WorkPlaneHost host;
    host.doc = instance.getDocument();
    const SketchPlane* plane = getWorkPlane(instance);
    const GeomRef* ref = plane ? getDefiningRef(*plane) : nullptr;
    // A free plane leaves `element` null and `geomTag` at -1, but `doc` is already the instance's
    // own.
    if (!ref)
        return host;
    const Element* element = plane->getRefElem_();
    if (const auto* link = asKindOf<TvlLinkInstance>(element)) {
        // Without the linked document its elements can't be looked up, so the result is the same
        // as for a free plane, and `link` stays null as well.
        if (!link->getOtherADoc())
            return host;
        host.doc = link->getOtherADoc();
        host.link = link;
        // Seen from here, the reference goes through the link. Its id and tag have to be
        // translated first and are then valid in `host.doc` only, not in the instance's document.
        const GeomRef there = getLinkedDocGeomRef(*ref);
        host.element = host.doc->getElement(there.getElementId());
        host.geomTag = there.getGeomTag();
        return host;
    }
    host.element = element;
    host.geomTag = ref->getGeomTag();
    return host;
}

Err getHostFaceOfInst(const FamilyInstance& instance, const Face** face, Trf* trf) {
    const SketchPlane* plane = getWorkPlane(instance);
    if (!plane)
        return A_WARNED(Err_Failure, "No SketchPlane");
    // A plane without an owner is an ordinary case, so unlike the failures around it this one
    // gives no warning.
    if (!plane->getRefElemId_().isValid())
        return Err_Failure;
    const Element* host = plane->getRefElem_();
    // The plane may lie on a different element from the one that the instance cuts; a face of that
    // element would be the wrong answer.
    if (!host || host->getId() != instance.getHostId2Cut())
        return A_WARNED(Err_Failure, host ? "The plane is not on the host" : "No host");
    const GeomRef* ref = getDefiningRef(*plane);
    if (!ref)
        return A_WARNED(Err_Failure, "No defining GeomRef");
    *face = ref->getNextRef() ? nullptr : asKindOf<Face>(getGNodeFromGeomRef(host, *ref, trf));
    // `*face` is null after Err_NotApplicable, but the earlier returns leave it untouched, so
    // callers must look at the result first. A reference that continues in a next one also ends
    // here, as it isn't resolved.
    return *face ? Err_Success : Err_NotApplicable;
}

Err moveOnFace(FamilyInstance* instance, const XYZ& point, const XYZ& direction) {
    const ADocument* doc = instance->getDocument();
    PointOnFaceDriver* driver = instance->getPointOnFaceDriverForWrite();
    // Without a face nothing supplies a normal, so the current one of the placement is passed
    // along with an empty pick. On a face, the pick takes that role and the normal is null.
    if (driver->isFree()) {
        XYZ normal;
        instance->getPlacementNormal(&normal);
        return driver->setData(doc, Pick(), point, &direction, true, &normal);
    }
    const Element* host = doc->getElement(driver->getGeomRef().getElementId());
    Pick face;
    if (!host || !host->convertGeomRefToPick(driver->getGeomRef(), &face))
        return A_WARNED(Err_Failure, host ? "Can't convert GeomRef to Pick" : "No element");
    return driver->setData(doc, face, point, &direction, false, nullptr);
}

// Only builds the message. The caller owns it and has to post it.
Owner<FailureMessage> makeOutsideMessage(const FamilyInstance& instance) {
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
    message->setRefsToShow(instance.getId());
    return message;
}

namespace {

// Both face lists must be obtained without an error, otherwise the answer is false. Tag and
// element come from the same document, so this works for linked floors too.
bool isOnTopOrBottomFaceOfHostObj(const FamilyInstance& instance) {
    const WorkPlaneHost found = getWorkPlaneHostInfo(instance);
    const auto* host = asKindOf<HostObj>(found.element);
    Arr<int> top, bottom;
    return host && !host->getTopOrBottomFaces(true, &top) && !host->getTopOrBottomFaces(false, &bottom) &&
           (top.contains(found.geomTag) || bottom.contains(found.geomTag));
}

// The face of a wall, floor, ceiling, roof or component that supports the instance, such as a lamp or a sign, with the
// transform from its coordinates to the model's. Null for instances on a plane.
const Face* findCarryingFace(const FamilyInstance& instance, Trf* fromFace) {
    // For hosted instances `fromFace` keeps the value that it came in with; it is written only
    // when the face is found through a plane.
    if (!isOnPlane(instance)) {
        const HostObj* host = instance.getHost();
        const XYZ origin = instance.getComputedInstOrigin();
        return asKindOf<Face>(host->getGeometryFromId(host->getFaceIdForInsert(0, &origin)));
    }
    const SketchPlane* plane = getWorkPlane(instance);
    const GeomRef* ref = plane ? getDefiningRef(*plane) : nullptr;
    const Element* host = ref ? plane->getRefElem_() : nullptr;
    // Planes on other kinds of elements, links included, give null, and isBesideFace then reports
    // nothing for them. A host that passes the test implies that `ref` isn't null.
    return asKindOf<HostObj>(host) || asKindOf<FamilyInstance>(host)
               ? asKindOf<Face>(getGNodeFromGeomRef(host, *ref, fromFace))
               : nullptr;
}

// Whether the component that supports the instance no longer has the face, for instance because it has fewer shelves.
bool isFaceGone(const FamilyInstance& instance) {
    // Tells apart the two reasons why findCarryingFace may return null: nothing to check, or a
    // reference to a component that no longer resolves.
    const SketchPlane* plane = isOnPlane(instance) ? getWorkPlane(instance) : nullptr;
    const GeomRef* ref = plane ? getDefiningRef(*plane) : nullptr;
    const auto* carrier = ref ? asKindOf<FamilyInstance>(plane->getRefElem_()) : nullptr;
    return carrier && !getGNodeFromGeomRef(carrier, *ref);
}

// The corners of the instance's outline, projected to the face.
std::array<XYZ, 4> projectOutlineOnto(const Plane& plane, const FamilyInstance& instance, const Trf& toFace) {
    const Trf trf = toFace * instance.getTrf(), onFace = plane.getFrame();
    const XYZ normal = onFace.getZ();
    // The instance's X axis, flattened into the plane, so that the rectangle turns with the
    // instance. Turned by 45 degrees in the plane, an outline of 2 by 1 stays 2 by 1; along the
    // plane's own axes it would grow to about 2.12 by 2.12.
    XYZ right = trf.getX() - vecDot(trf.getX(), normal) * normal;
    // If X points along the normal, almost nothing is left of it and the plane's own X axis is
    // used. Otherwise vecUnit also normalises `right`, which the frame needs.
    if (vecLength(right) < kVecTolerance || vecUnit(&right))
        right = onFace.getX();
    const Trf frame(right, vecCross(normal, right), normal, onFace.getOrigin());
    const Trf toFrame = frame.invert() * trf;
    const Outline& box = instance.getComputedSymbol()->getOutline();
    Outline flat;
    // The instance can be tilted against the face, so any of the eight corners may be an extreme
    // one.
    for (int corner = 0; corner < 8; ++corner)
        flat.addPoint(toFrame.mapPoint(box.getCorner(corner)));
    const XYZ min = flat.getMin(), max = flat.getMax();
    // The zero height puts the corners on the plane. They go round the rectangle, because
    // isBesideFace joins each to the next to get its edges.
    return {frame.mapPoint({min.x, min.y, 0}), frame.mapPoint({max.x, min.y, 0}), frame.mapPoint({max.x, max.y, 0}),
            frame.mapPoint({min.x, max.y, 0})};
}

// Whether the whole instance is past one end of the wall, or above it. Calculated without a face, because round walls
// don't have a flat one.
bool isBesideWall(const FamilyInstance& instance, const VWall& wall) {
    const Outline& box = instance.getComputedSymbol()->getOutline();
    const GCurve* line = wall.getCurveDriver()->getCurve();
    Outline solid;
    if (box.isEmpty() || !line || !wall.getBBox(&solid))
        return false;
    // Each flag survives only if all eight corners agree, so an instance that is partly at the
    // wall isn't beside it.
    bool isBefore = true, isBehind = true, isAbove = true;
    for (int corner = 0; corner < 8; ++corner) {
        const XYZ point = instance.getTrf().mapPoint(box.getCorner(corner));
        XYZ nearest;
        line->closestPoint(point, &nearest);
        // A corner past an end has that end as its nearest point. With a line from x = 0 to 10, a
        // box from 11 to 12 gets 10 for every corner and is past the end; a box from 9 to 12 also
        // gets 9 and isn't.
        isBefore = isBefore && vecIsNull(nearest - line->getEnd(0), kVecTolerance);
        isBehind = isBehind && vecIsNull(nearest - line->getEnd(1), kVecTolerance);
        // The tolerance makes an instance that just stands on top of the wall count as above it.
        isAbove = isAbove && point.z > solid.getMax().z - kVecTolerance;
    }
    return isBefore || isBehind || isAbove;
}

}  // namespace

// An instance that has moved straight away from its face isn't beside it, so there is no warning for a ledge that
// floats in front of its wall.
bool isBesideFace(const FamilyInstance& instance) {
    if (const auto* wall = isOnPlane(instance) ? nullptr : asKindOf<VWall>(instance.getHost()))
        return isBesideWall(instance, *wall);
    Trf fromFace;
    const Face* face = findCarryingFace(instance, &fromFace);
    if (!face)
        return isFaceGone(instance);
    const auto* plane = asKindOf<Plane>(face->getSurface());
    const Trf toFace = fromFace.invert();
    // The reference point is tested first, and if it is on the face the outline needn't be
    // projected. Faces that aren't flat are never reported.
    if (!plane || face->isPntWithinFace(toFace.mapPoint(getPlaceOnPlane(instance)), kVecTolerance))
        return false;
    const std::array<XYZ, 4> corners = projectOutlineOnto(*plane, instance, toFace);
    bool isOver = false;
    // One edge that overlaps the face is enough, so an instance that merely juts out over the
    // border is still held.
    for (int i = 0; i < 4 && !isOver; ++i)
        edgeOverlapsFace(Edge(corners[i], corners[(i + 1) % 4]), *face, kVecTolerance, &isOver);
    return !isOver;
}

bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly) {
    // Nested instances are left out. The faces of the host are looked up only if `topOrBottomOnly`
    // asks for it.
    return !instance->getSuperInstanceId().isValid() && instance->isFaceBasedInst() &&
           (!topOrBottomOnly || isOnTopOrBottomFaceOfHostObj(*instance));
}

bool isInstOriginOffHostFace(const FamilyInstance* instance) {
    const Face* face = nullptr;
    Trf trf;
    // If no face can be determined there is nothing to be off, so the answer is false.
    if (!instance || !instance->isWorkPlaneBasedInst() || getHostFaceOfInst(*instance, &face, &trf))
        return false;
    const XYZ origin = trf.invert().mapPoint(instance->getComputedInstOrigin());
    int state = 0;
    // A test that fails counts as off the face.
    return face->pntxyzWithinFace(origin, TessEpsCntrl(), &state) || state == PointInFace::Outside;
}

ElementId getCarryingHostId(const FamilyInstance* instance) {
    if (instance->getSuperInstanceId().isValid())
        return ElementId();
    const bool hasPlane = isOnPlane(*instance);
    const SketchPlane* plane = hasPlane ? getWorkPlane(*instance) : nullptr;
    // An instance that should have a plane but has none gets no host here, rather than falling
    // back to getHost.
    const Element* host = plane ? plane->getRefElem_() : hasPlane ? nullptr : instance->getHost();
    const FamilySymbol* type = instance->getComputedSymbol();
    const bool hasHole = type && type->getNumCuts() + type->getNumComplexCuts() > 0,  // then there is another warning
        isAtWall = asKindOf<VWall>(host) && !hasHole && !isGridMember(*instance),
               isCarried = hasPlane ? asKindOf<HostObj>(host) != nullptr : isAtWall || asKindOf<SketchedHost>(host);
    return isCarried ? host->getId() : ElementId();
}

ElementId getCarryingComponentId(const FamilyInstance* instance) {
    const SketchPlane* plane = isOnPlane(*instance) ? getWorkPlane(*instance) : nullptr;
    const auto* carrier = plane ? asKindOf<FamilyInstance>(plane->getRefElem_()) : nullptr;
    // Only a plane with a vertical normal excludes a column; for a plane on its side the column is
    // returned.
    if (!carrier || instance->getSuperInstanceId().isValid() ||
        (isColumn(carrier) && vecsAreParallel(plane->getZVector(), {0, 0, 1})))
        return {};  // instances on top of a column move with it
    return carrier->getId();
}
