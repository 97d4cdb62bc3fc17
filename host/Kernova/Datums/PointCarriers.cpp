/*
 * Holds points on other geometry: on a sketch plane, a face, a curve or edge, or where a curve
 * meets a face or another curve. The carriers store references and, except for intersections, a
 * place on them; getTrf() computes the point's frame from these, so the point follows the
 * geometry. addParents() names what the frame depends on, and slideTo() turns a wanted position
 * back into a stored place. Intersections search near the point's current position instead. The
 * utilities choose carriers, resolve references to curves, post changes as callbacks and turn
 * constraint types into references.
 */
#include "Kernova/Datums/PointCarriers.h"

#include "Formex/CurveTools.h"
#include "Formex/FaceUV.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/FamilyContent/AdaptiveEnumerations.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <limits>

// Face references stored before version 2 get m_isFromMiddle = true. For them, evaluate() takes
// the plane that the element itself provides as the origin of the coordinates, while setData()
// stores false for new ones.
A_CLASS_DEF(PointOnSketchData, PointElementReference, A_CREATE)
A_FIELDS(PointOnSketchData, 1, A_F(m_sketchPlaneId), A_F(m_place))
A_RECORD_DEF(PointOnFaceRef)
A_FIELDS(PointOnFaceRef, 2, A_F(m_ref), A_F(m_u), A_F(m_v), A_F(m_isFromMiddle), A_F(m_hand),
         A_UPGRADER(2, [](PointOnFaceRef& ref, const ClassUpgradeContext&) { ref.m_isFromMiddle = true; }))
A_CLASS_DEF(PointOnFaceData, PointElementReference, A_CREATE)
A_FIELDS(PointOnFaceData, 1, A_F(m_ref))
A_CLASS_DEF(PointOnCurveElementData, PointElementReference, A_CREATE)
A_FIELDS(PointOnCurveElementData, 1, A_F(m_ref), A_F(m_param))
A_CLASS_DEF(PointOnEdgeData, PointOnCurveElementData, A_CREATE)
A_FIELDS(PointOnEdgeData, 1)
A_CLASS_DEF(PointOnIntersectionBase, PointElementReference, A_ABSTRACT)
A_FIELDS(PointOnIntersectionBase, 1, A_F(m_refs), A_F(m_order))
A_CLASS_DEF(PointOnEdgeEdgeIntersectionData, PointOnIntersectionBase, A_CREATE)
A_FIELDS(PointOnEdgeEdgeIntersectionData, 1)
A_CLASS_DEF(PointOnEdgeFaceIntersectionData, PointOnIntersectionBase, A_CREATE)
A_FIELDS(PointOnEdgeFaceIntersectionData, 1)

namespace {

// Returns the face and the transform from its coordinates to the model. Faces of instances are stored in their types.
const Face* findFace(const ControlledConstDocAccess& doc, const GeomRef& ref, Trf* placement) {
    const Element* element = doc->getElement(ref.getElementId());
    return element && !ref.isWholeElement() ? asKindOf<Face>(getGNodeFromGeomRef(element, ref, placement)) : nullptr;
}

// The surface of a face, or a plane provided by the element itself, whose axes move and flip with the element. Null for
// anything else. Coordinates start where those of sketch planes do or, with `isFromMiddle`, at the centre of a beam.
Owner<Surface> findSurface(const ControlledConstDocAccess& doc, const GeomRef& ref, bool* isReversed = nullptr,
                           bool isFromMiddle = false) {
    const Element* element = doc->getElement(ref.getElementId());
    Owner<Plane> plane(new Plane);
    // A plane is tried first and is already in model coordinates. In that case `isReversed` isn't
    // written, so callers must set it to false beforehand.
    if (element && !ref.isWholeElement() &&
        (isFromMiddle ? element->getPlaneFromGeomRef(ref, plane.get(), nullptr)
                      : GeomPlaneRef(ref).getPlane(doc, plane.get())) == Err_Success)
        return plane;
    Trf placement;
    const Face* face = findFace(doc, ref, &placement);
    if (!face)
        return nullptr;
    if (isReversed)
        *isReversed = face->isReversed();
    Owner<Surface> surface = face->getSurface()->copy();
    surface->transform(placement);
    return surface;
}

// X is the tangent, which must be a unit vector because it isn't normalised here. Z is the cross
// product of X and Y, which keeps the frame right-handed.
Trf makeFrameAlong(const XYZ& point, const XYZ& tangent) {
    const XYZ across = getOrientedOrthoVecFrom(tangent);
    return Trf(tangent, across, vecCross(tangent, across), point);
}

}  // namespace

// ---- On a sketch plane ---------------------------------------------------------------------------------------------

PointOnSketchData::PointOnSketchData(const ControlledConstDocAccess& doc, ElementId sketchPlaneId, const Trf& frame)
    : m_sketchPlaneId(sketchPlaneId) {
    // The frame is stored relative to the sketch plane. With an unrotated plane at (0, 0, 3), a
    // point at (2, 0, 3) is kept as (2, 0, 0), and getTrf() puts it at (2, 0, 5) once the plane is
    // at (0, 0, 5).
    if (const auto* plane = doc->getElementAs<SketchPlane>(sketchPlaneId))
        m_place = plane->getFrame().invert() * frame;
}

Err PointOnSketchData::getPlane(Plane* plane) const {
    const auto* sketchPlane = asKindOf<SketchPlane>(getOtherElement_(m_sketchPlaneId));
    if (!sketchPlane)
        return Err_Failure;
    sketchPlane->getPlane(plane);
    return Err_Success;
}

Err PointOnSketchData::getTrf(Trf& trf, Owner<FailureMessage>&, bool*, Arr<double>*) const {
    const auto* plane = asKindOf<SketchPlane>(getOtherElement_(m_sketchPlaneId));
    if (!plane)
        return Err_Failure;
    trf = plane->getFrame() * m_place;
    return Err_Success;
}

void PointOnSketchData::addParents(Arr<Atom>* parents) const { parents->append(SketchPlane::atom_(m_sketchPlaneId)); }

void PointOnSketchData::slideTo(const Trf& wanted) {
    // The whole frame is kept, including a turn or a distance from the plane; nothing is projected
    // onto it.
    if (const auto* plane = asKindOf<SketchPlane>(getOtherElement_(m_sketchPlaneId)))
        m_place = plane->getFrame().invert() * wanted;
}

// ---- On a face -----------------------------------------------------------------------------------------------------

Err PointOnFaceRef::setDataXYZ(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point) {
    const Element* element = doc->getElement(pick.getElemId());
    GeomRef ref;
    return element && element->convertPickToGeomRef(pick, &ref) ? setData(doc, ref, point) : Err_Failure;
}

Err PointOnFaceRef::setData(const ControlledConstDocAccess& doc, const GeomRef& face, const XYZ& point) {
    const Owner<Surface> surface = findSurface(doc, face);
    UV uv;
    // The fields change only after the projection has succeeded, so a failed call leaves the
    // previous place intact. PointOnFaceData::slideTo() relies on this and ignores the result.
    if (!surface || surface->projectPntToSurf(point, &uv) != Err_Success)
        return Err_Failure;
    m_ref = face;
    m_u = uv.u;
    m_v = uv.v;
    // getHand() reads m_ref, so the reference must be set first.
    m_hand = getHand(doc, *surface);
    // The coordinates were measured on the surface that findSurface() returns without
    // `isFromMiddle`, and evaluate() must ask for the same one.
    m_isFromMiddle = false;
    return Err_Success;
}

int PointOnFaceRef::getHand(const ControlledConstDocAccess& doc, const Surface& surface) const {
    const Element* element = asKindOf<Plane>(&surface) ? nullptr : doc->getElement(m_ref.getElementId());
    return element ? getHandOfBody(*element) : 0;
}

Err PointOnFaceRef::evaluate(const ControlledConstDocAccess& doc, Trf* frame) const {
    bool isReversed = false;
    const Owner<Surface> surface = findSurface(doc, m_ref, &isReversed, m_isFromMiddle);
    if (!surface)
        return Err_Failure;
    XYZ point, normal, x;
    // U changes its sign if the body has been mirrored since the point was placed: a stored hand
    // of 1 and a present one of -1 turn u = 0.3 into -0.3. If either is 0, as for planes, the
    // product is 0 and u stays as it is.
    surface->evaluate({m_hand * getHand(doc, *surface) < 0 ? -m_u : m_u, m_v}, &point, &normal, &x);
    if (isReversed)
        normal = -normal;
    // X must be perpendicular to the normal to make a proper frame. Where nothing is left of it to
    // normalise, a vector derived from the normal alone replaces it.
    x = x - vecDot(x, normal) * normal;
    if (vecUnit(&x) != Err_Success)
        x = getOrientedOrthoVecFrom(normal);
    *frame = Trf(x, vecCross(normal, x), normal, point);
    return Err_Success;
}

const Face* PointOnFaceData::getFace(Trf* placement) const { return findFace(getDocument_(), getGeomRef(), placement); }

Err PointOnFaceData::getTrf(Trf& trf, Owner<FailureMessage>&, bool*, Arr<double>*) const {
    return m_ref.evaluate(getDocument_(), &trf);
}

void PointOnFaceData::addParents(Arr<Atom>* parents) const { Ref::addRefAtoms(getGeomRef(), parents, getDocument_()); }

void PointOnFaceData::slideTo(const Trf& wanted) {
    // setData() gets a copy of the reference, because it overwrites the carrier's own. Any turn in
    // `wanted` is ignored, since evaluate() derives the axes from the surface.
    m_ref.setData(getDocument_(), GeomRef(getGeomRef()), wanted.getOrigin());
}

// ---- On a curve ----------------------------------------------------------------------------------------------------

// X runs along the curve. Y and Z result from the smallest rotation of the world axes.
Err PointOnCurveElementData::getTrf(Trf& trf, Owner<FailureMessage>&, bool*, Arr<double>*) const {
    Owner<GCurve> curve;
    bool isPoint = false;
    // A reference to a whole point is resolved with success but without a curve, so `isPoint` must
    // be checked before the curve is used.
    if (PointElementReferenceUtil::getGCurveFromGeomRef(getDocument_(), m_ref, &curve, &isPoint) || isPoint)
        return Err_Failure;
    XYZ point, tangent;
    curve->evaluate(m_param, curve->isBounded(), &point, nullptr, &tangent);
    trf = makeFrameAlong(point, tangent);
    return Err_Success;
}

void PointOnCurveElementData::addParents(Arr<Atom>* parents) const { Ref::addRefAtoms(m_ref, parents, getDocument_()); }

void PointOnCurveElementData::slideTo(const Trf& wanted) {
    Owner<GCurve> curve;
    bool isPoint = false;
    XYZ nearest;
    double param = 0.0;
    // The point goes to the nearest place on the curve. If the curve is gone or the search fails,
    // m_param keeps its value.
    if (!PointElementReferenceUtil::getGCurveFromGeomRef(getDocument_(), m_ref, &curve, &isPoint) && !isPoint &&
        !curve->closestPoint(wanted.getOrigin(), &nearest, &param, curve->isBounded()))
        m_param = param;
}

// ---- On an intersection --------------------------------------------------------------------------------------------

PointOnIntersectionBase::PointOnIntersectionBase(const GeomRef& first, const GeomRef& second, int order)
    : m_refs{first, second}, m_order(order == 1) {}

Err PointOnIntersectionBase::getTrf(Trf& trf, Owner<FailureMessage>&, bool*, Arr<double>*) const {
    using Utils = PointOnIntersectionBaseUtils;
    const ADocument* doc = getDocument_();
    // The order of the references matters: the first must be a curve, and the second is a face or
    // another curve, depending on the class.
    const bool withFace = asKindOf<const PointOnEdgeFaceIntersectionData>(this);
    // Curves can meet several times. Searching near the present position selects the intersection
    // closest to where the point was. The cast requires that the owner is a point.
    const XYZ near = static_cast<const PointElement*>(getElement_())->getPosition();
    XYZ point;
    if (const Err err = withFace
                            ? Utils::getCurveFaceIntersectionFromGeomRefs(doc, m_refs[0], m_refs[1], near, &point)
                            : Utils::getCurveCurveIntersectionFromGeomRefs(doc, m_refs[0], m_refs[1], near, &point))
        return err;
    Owner<GCurve> curve;
    bool isPoint = false;
    if (const Err err = PointElementReferenceUtil::getGCurveFromGeomRef(doc, m_refs[0], &curve, &isPoint))
        return err;
    XYZ foot;
    double param = 0.0;
    // The search gives only a position, so the point is projected onto the first curve to find the
    // parameter of the tangent, which becomes X.
    curve->projectPoint(point, &foot, &param);
    trf = makeFrameAlong(point, curve->getTangent(param, false));
    return Err_Success;
}

void PointOnIntersectionBase::addParents(Arr<Atom>* parents) const {
    for (const GeomRef& ref : m_refs)
        Ref::addRefAtoms(ref, parents, getDocument_());
}

void PointOnIntersectionBase::getHostGeomRefs(Arr<GeomRef>* refs) const {
    for (const GeomRef& ref : m_refs)
        refs->push_back(ref);
}

bool PointOnIntersectionBaseUtils::canIntersectGeomRefs(const ControlledConstDocAccess& doc, const GeomRef& first,
                                                        const GeomRef& second, bool* secondIsFace) {
    Owner<GCurve> a, b;
    bool isPoint = false;
    const bool firstIsCurve = !PointElementReferenceUtil::getGCurveFromGeomRef(doc, first, &a, &isPoint) && !isPoint;
    const bool secondIsCurve = !PointElementReferenceUtil::getGCurveFromGeomRef(doc, second, &b, &isPoint) && !isPoint;
    if (secondIsFace)
        *secondIsFace = !secondIsCurve;
    // The start of a curve serves as the place to search near. Which intersection is found doesn't
    // matter, because only success is returned.
    const XYZ near = firstIsCurve    ? a->getPoint(0, a->isBounded())
                     : secondIsCurve ? b->getPoint(0, b->isBounded())
                                     : XYZ();
    XYZ point;
    if (firstIsCurve && secondIsCurve)
        return getCurveCurveIntersectionFromGeomRefs(doc, first, second, near, &point) == Err_Success;
    // The curve is passed first, whichever way round the references came. If neither is a curve,
    // the result is false.
    if (firstIsCurve || secondIsCurve)
        return getCurveFaceIntersectionFromGeomRefs(doc, firstIsCurve ? first : second, firstIsCurve ? second : first,
                                                    near, &point) == Err_Success;
    return false;
}

namespace {

Err findNearest(const Arr<XYZ>& points, const XYZ& near, XYZ* point) {
    // For an empty list, min_element() would return the end, which mustn't be dereferenced.
    // Otherwise the smallest distance wins: with distances of 2.0 and 1.5, the second point is
    // taken. If they are equal, it is the first.
    if (points.empty())
        return Err_Failure;
    *point = *std::min_element(points.begin(), points.end(),
                               [&](const XYZ& a, const XYZ& b) { return vecDist(a, near) < vecDist(b, near); });
    return Err_Success;
}

}  // namespace

Err PointOnIntersectionBaseUtils::getCurveFaceIntersectionFromGeomRefs(const ControlledConstDocAccess& doc,
                                                                       const GeomRef& curveRef, const GeomRef& face,
                                                                       const XYZ& near, XYZ* point) {
    Owner<GCurve> curve;
    bool isPoint = false;
    const Err err = PointElementReferenceUtil::getGCurveFromGeomRef(doc, curveRef, &curve, &isPoint);
    const Owner<Surface> surface = findSurface(doc, face);
    if (err || isPoint || !surface)
        return Err_Failure;
    Arr<XYZ> points;
    // The surface is intersected without regard to the edges of the face, so the point may lie
    // beyond them. findNearest() reports a failure if nothing was hit.
    intersectSurfWithCurve(*surface, *curve, curve->isBounded(), true, nullptr, &points);
    return findNearest(points, near, point);
}

Err PointOnIntersectionBaseUtils::getCurveCurveIntersectionFromGeomRefs(const ControlledConstDocAccess& doc,
                                                                        const GeomRef& first, const GeomRef& second,
                                                                        const XYZ& near, XYZ* point) {
    Owner<GCurve> a, b;
    bool isPoint = false, isOtherPoint = false;
    if (PointElementReferenceUtil::getGCurveFromGeomRef(doc, first, &a, &isPoint) ||
        PointElementReferenceUtil::getGCurveFromGeomRef(doc, second, &b, &isOtherPoint) || isPoint || isOtherPoint)
        return Err_Failure;
    return intersectCurvesNearPnt(*a, *b, near, a->isBounded(), b->isBounded(), point) ? Err_Success : Err_Failure;
}

// ---- Carriers and their points -------------------------------------------------------------------------------------

Err PointElementReferenceUtil::copyTrfAndHostingInfo(const PointElement* from, PointElement* to) {
    if (!from || !to)
        return Err_InvalidInput;
    if (from == to)
        return Err_Success;
    // The target gets its own copy of the carrier. The coordinate system follows only if the
    // carrier was accepted.
    if (const Err err = to->setPointElementReference(copyObject(from->getPointElementReference()), nullptr, true))
        return err;
    return to->setCoordinateSystem(from->getCoordinateSystem());
}

Owner<PointElementReference> PointElementReferenceUtil::createNewHostCell(const ControlledConstDocAccess& doc,
                                                                          const GeomRef& ref, const XYZ& point) {
    Owner<GCurve> curve;
    bool isPoint = false;
    XYZ nearest;
    double param = 0.0;
    // Curves are tried before faces. Axes of points are curves too, and since their references
    // have a tag, they get a PointOnEdgeData.
    if (!getGCurveFromGeomRef(doc, ref, &curve, &isPoint) && !isPoint) {
        curve->closestPoint(point, &nearest, &param, curve->isBounded());
        return Owner<PointElementReference>(ref.isWholeElement() ? new PointOnCurveElementData(doc, ref, param)
                                                                 : new PointOnEdgeData(doc, ref, param));
    }
    // A reference to a whole point, or to anything else without a surface, ends here and gives
    // null, so the caller must check.
    PointOnFaceRef face;
    return Owner<PointElementReference>(face.setData(doc, ref, point) ? nullptr : new PointOnFaceData(face));
}

Err PointElementReferenceUtil::getGCurveFromGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref,
                                                    Owner<GCurve>* curve, bool* isPoint) {
    *isPoint = false;
    if (const auto* point = doc->getElementAs<PointElement>(ref.getElementId())) {
        // The axis is counted from AxisX: 0 to 2 choose a vector of the coordinate system, which
        // becomes a line without ends through the point. Other tags are refused. For a whole
        // point, `curve` isn't touched.
        const int axis = ref.getGeomTag() - PointGeomTag::AxisX;
        *isPoint = ref.isWholeElement();
        if (!*isPoint && (axis < 0 || axis > 2))
            return Err_Failure;
        if (!*isPoint)
            curve->reset(new GLine(GLine::unbounded(point->getPosition(), point->getCoordinateSystem().getVec(axis))));
        return Err_Success;
    }
    *curve = getCurveOfGeomRef(doc, ref);
    return *curve ? Err_Success : Err_Failure;
}

namespace {

// Replaces the carrier when the document runs the callback. It keeps an id instead of a pointer,
// because the point may have been deleted by then; that counts as success, as there is nothing
// left to change.
class ReplaceCarrierCallback : public AfterExecutionCallback {
public:
    ReplaceCarrierCallback(ElementId pointId, Owner<PointElementReference> carrier)
        : m_pointId(pointId), m_carrier(std::move(carrier)) {}
    Err operator()(ADocument* doc) const override {
        auto* point = doc->getElementAs<PointElement>(m_pointId);
        if (!point)
            return Err_Success;
        // The call is const and can't give away its own carrier, so it passes on a copy.
        Owner<PointElementReference> carrier = copyObject(m_carrier);
        const Err err = point->setPointElementReference(std::move(carrier), nullptr, false);
        return err == Err_InvalidInput ? Err_Success : err;  // the new carrier has been deleted in the meantime
    }

private:
    ElementId m_pointId;
    Owner<PointElementReference> m_carrier;
};

class CreateAxesCallback : public AfterExecutionCallback {
public:
    CreateAxesCallback(ElementId pointId, bool create) : m_pointId(pointId), m_create(create) {}
    Err operator()(ADocument* doc) const override {
        if (auto* point = doc->getElementAs<PointElement>(m_pointId))
            point->setCreateAxes(m_create);
        return Err_Success;
    }

private:
    ElementId m_pointId;
    bool m_create;
};

}  // namespace

void PointElementReferenceUtil::postCBToReplaceCell(const PointElement* point, Owner<PointElementReference> carrier) {
    point->getDocument()->postAfterExecutionCallback(new ReplaceCarrierCallback(point->getId(), std::move(carrier)),
                                                     nullptr);
}

void PointElementReferenceUtil::postCBToCreateAxes(const PointElement* point, bool create) {
    point->getDocument()->postAfterExecutionCallback(new CreateAxesCallback(point->getId(), create), nullptr);
}

Err getPrimaryPlaneFromPointElement_RestrictedUse(const PointElement* point, Plane* plane) {
    return point ? point->getPlaneFromGeomRef(GeomRef(point->getId(), PointGeomTag::PlaneXY), plane, nullptr)
                 : Err_Failure;
}

// ---- Constrained to a coordinate system ----------------------------------------------------------------------------

bool AdaptiveConstraintUtils::isPlaneConstraintType(int type) {
    // The test relies on the plane types having consecutive numbers from PlaneXY to PlaneZX; the
    // next function needs the same of the axes.
    return type >= AdaptivePointConstraintType::PlaneXY && type <= AdaptivePointConstraintType::PlaneZX;
}

bool AdaptiveConstraintUtils::isAxisConstraintType(int type) {
    return type >= AdaptivePointConstraintType::AxisX && type <= AdaptivePointConstraintType::AxisZ;
}

// Constraint types and geometry tags have the same numbers.
GeomRef AdaptiveConstraintUtils::getCSysGeomRef(const PointElement* csys, int type) {
    // The type is used directly as the geometry tag below. Only two pairs are compared, so the
    // other types depend on both lists keeping the same numbers.
    static_assert(int(AdaptivePointConstraintType::PlaneXY) == PointGeomTag::PlaneXY &&
                  int(AdaptivePointConstraintType::AxisZ) == PointGeomTag::AxisZ);
    return csys && (isPlaneConstraintType(type) || isAxisConstraintType(type)) ? GeomRef(csys->getId(), type)
                                                                               : GeomRef();
}

Owner<Pick> AdaptiveConstraintUtils::getCSysFacePick(const PointElement* csys, int type) {
    Owner<Pick> pick;
    if (!isPlaneConstraintType(type))
        return pick;
    pick.reset(new Pick);
    // The caller gets a complete pick or null: a missing coordinate system or a failed conversion
    // discards the one just created.
    if (!csys || !csys->convertGeomRefToPick(getCSysGeomRef(csys, type), pick.get()))
        pick.reset();
    return pick;
}
