/*
 * Finds where referenced geometry lies at the moment of asking, and names the atoms a regeneration
 * step must wait for before it asks. Dimensions go through WitnessRefOp to a SegInPlaneRef, which
 * reduces a plane, face, curve or point to a line in a given plane; getPositionAlongDir then turns
 * that line into a number. Curves and edges pass through getCurveOfGeomRef, which hands out a
 * placed copy. No position is stored here, so a step that skips addPositionAtoms may read geometry
 * that is not yet up to date.
 */
#include "Kernova/Datums/Ref.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(Ref, AObject, A_ABSTRACT)
A_FIELDS(Ref, 1)
A_CLASS_DEF(SegInPlaneRef, Ref, A_ABSTRACT)
A_FIELDS(SegInPlaneRef, 1)
A_CLASS_DEF(GeomSegInPlaneRef, SegInPlaneRef, A_CREATE)
A_FIELDS(GeomSegInPlaneRef, 1, A_F(m_ref), A_F(m_wholeCurve))
A_CLASS_DEF(CurveSegInPlaneRef, GeomSegInPlaneRef, A_CREATE)
A_FIELDS(CurveSegInPlaneRef, 1)

void ElementEvaluator::addElementToTrack(const Element* element) {
    // A null element counts as an invalid id and is not tracked. The first valid id goes to
    // m_first, later different ones to the set: elements 5, 5 and 8 leave 5 in m_first and 8 in
    // m_others.
    const ElementId id = element ? element->getId() : ElementId();
    if (!m_first.isValid())
        m_first = id;
    else if (id.isValid() && id != m_first)
        m_others.insert(id);
}

kvo::Set<ElementId> ElementEvaluator::getTrackedIds() const {
    kvo::Set<ElementId> ids = m_others;
    if (m_first.isValid())
        ids.insert(m_first);
    return ids;
}

void Ref::addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const {
    for (int i = 0; i < getNumGeomRefs(); ++i)
        addRefAtoms(*getGeomRef(i), atoms, doc);
}

void Ref::addRefAtoms(const GeomRef& ref, Arr<Atom>* atoms, const ControlledConstDocAccess& doc) {
    Element* element = doc->getElement(ref.getElementId());
    if (!element)
        return;
    if (ref.getNextRef()) {
        element->getPlaneFromGeomRef(ref, nullptr, atoms);  // the atoms of the link and of the linked file
        return;
    }
    Pick pick;
    const double still[3] = {0.0, 0.0, 0.0};
    // With an atom list, movePick is asked for the atoms that a move would change and not for the
    // move itself, as in SketchPlane::transformPlane. The null vector is there because the call
    // needs one.
    if (element->convertGeomRefToPick(ref, &pick))
        element->movePick(still, pick, atoms);
    // A reference line is positioned by its own sketch; other curves are read where they are drawn.
    const auto* curve = asKindOf<CurveElem>(element);
    if (curve && curve->isReferenceLine() && curve->getSketchSolver())
        atoms->push_back(Sketch::getAbsorbedCurvesAtom(curve->getSketchAnyId()));
}

void Ref::addPositionAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const {
    addRefAtoms(atoms, doc);
    for (int i = 0; i < getNumGeomRefs(); ++i) {
        const Element* element = doc->getElement(getGeomRef(i)->getElementId());
        const auto* curve = asKindOf<CurveElem>(element);
        const auto* point = asKindOf<PointElement>(element);
        const ElementId sketch = curve ? curve->getSketchAnyId() : point ? point->getSketchAnyId() : ElementId();
        if (sketch.isValid())
            atoms->append(Sketch::getAbsorbedCurvesAtom(sketch));
        if (const auto* form = asKindOf<GenSweep>(element)) {
            atoms->append(Atom(AtomType::DrivenElemParams, element->getId()));
            atoms->append(Sketch::getAbsorbedCurvesAtom(form->getSketchId()));
        }
        // The position of an instance's face depends on its type and on its placement.
        const ElementId type = element && getGeomRef(i)->isInSymbol() ? element->getGeomRefSymbolId() : ElementId();
        if (type.isValid()) {
            atoms->append(Atom(AtomType::InstanceTransform, element->getId()));
            atoms->append(Atom(AtomType::TypeInUse, element->getId()));
            atoms->append(Atom(AtomType::SettledType, element->getId()));
            atoms->append(Atom(AtomType::Finish, type));
        }
    }
}

ElementId SegInPlaneRef::getElementId() const {
    const GeomRef* ref = getDefiningGeomRef();
    return ref ? ref->getElementId() : ElementId();
}

namespace {
// The line in which a plane intersects another one.
Err intersectPlanes(const Plane& shown, const Plane& plane, GLine* line) {
    // The cross product of the normals runs along the line. For parallel planes it is null and
    // can't be made a unit vector, so there is no line to return.
    XYZ along = vecCross(shown.getNorm(), plane.getNorm());
    if (vecUnit(&along) != Err_Success)
        return Err_Failure;
    // Starts at the plane's origin and goes to the shown plane, within the plane and perpendicular to the line.
    const XYZ across = vecCross(along, plane.getNorm());
    // With unit normals this is minus the sine of the angle between the planes, so it isn't zero
    // once they are known not to be parallel. Example: for the plane z = 0 and a shown plane x = 5
    // with normal (1,0,0), along is (0,-1,0), across (-1,0,0), slope -1 and distance 5, which puts
    // start at (5,0,0).
    const double slope = vecDot(across, shown.getNorm());
    const double distance = vecDot(shown.getOrigin() - plane.getOrigin(), shown.getNorm());
    const XYZ start = plane.getOrigin() + distance / slope * across;
    line->setEnds(start, start + along);
    return Err_Success;
}

XYZ projectToPlane(const XYZ& point, const Plane& plane) {
    const XYZ normal = plane.getNorm();
    return point - vecDot(point - plane.getOrigin(), normal) * normal;
}

// The ends of the referenced curve. For a point or the end of a curve, both are the same.
Err getCurvePoints(const ControlledConstDocAccess& doc, const GeomRef& ref, bool wholeCurve, XYZ* start, XYZ* end) {
    if (const auto* point = doc->getElementAs<PointElement>(ref.getElementId())) {
        *start = *end = point->getPosition();
        return Err_Success;
    }
    const Owner<GCurve> curve = getCurveOfGeomRef(doc, ref);
    if (!curve)
        return Err_Failure;
    // Below zero, both ends are wanted. 0 or 1 picks that end, and start and end then come out
    // equal, by which getSegGivenDimDir tells a point from a line.
    const int subTag = wholeCurve ? -1 : ref.getSubTag();
    if (subTag < 0 && curve->curveType() != 1)
        return Err_Failure;  // an arc doesn't appear as a line
    *start = curve->getEnd(subTag == 1 ? 1 : 0);
    *end = curve->getEnd(subTag == 0 ? 0 : 1);
    return Err_Success;
}
}  // namespace

Err GeomSegInPlaneRef::getSeg(const Plane& plane, const ControlledConstDocAccess& doc, GLine* line,
                              ElementId view) const {
    const Element* element = doc->getElement(m_ref.getElementId());
    if (!element)
        return Err_Failure;
    // Some lines only exist in certain views, and some faces are split.
    const Err ofElement = element->getEffectiveSegInPlane(*this, plane, view, line, nullptr, nullptr, nullptr);
    // Err_NotApplicable leaves the work to the general code below; both success and failure of the
    // element's own answer are final.
    if (ofElement != Err_NotApplicable)
        return ofElement;
    Plane shown;
    if (element->getPlaneFromGeomRef(m_ref, &shown, nullptr) == Err_Success)
        return intersectPlanes(shown, plane, line);
    XYZ start, end;
    if (getCurvePoints(doc, m_ref, m_wholeCurve, &start, &end) != Err_Success)
        return Err_Failure;
    start = projectToPlane(start, plane);
    end = projectToPlane(end, plane);
    // A curve perpendicular to the plane also shrinks to one point: the ends (2,3,0) and (2,3,9)
    // both become (2,3,0) on z = 0.
    if (vecAlmostEqual(start, end))
        return Err_Failure;  // a point doesn't define a line
    line->setEnds(start, end);
    return Err_Success;
}

Err GeomSegInPlaneRef::getSegGivenDimDir(const Plane& plane, const XYZ& dir, const ControlledConstDocAccess& doc,
                                         GLine* line, ElementId view) const {
    // A line that isn't perpendicular to the measuring direction has no single position along it,
    // so it is rejected, and the fallback below accepts points alone.
    if (getSeg(plane, doc, line, view) == Err_Success && vecsAreOrthogonal(line->getDirection(), dir))
        return Err_Success;
    XYZ start, end;
    // The ends are compared before they are projected, so a curve seen end on doesn't pass for a
    // point.
    if (getCurvePoints(doc, m_ref, m_wholeCurve, &start, &end) != Err_Success || !vecAlmostEqual(start, end))
        return Err_Failure;
    start = projectToPlane(start, plane);
    line->setEnds(start, start + vecCross(plane.getNorm(), dir));
    return Err_Success;
}

void CurveSegInPlaneRef::addAtomsToKeepFixed(Arr<Atom>* atoms, const ControlledConstDocAccess&) const {
    const GeomRef& ref = *getGeomRef(0);
    if (ref.getSubTag() < 0)
        atoms->push_back(Atom(AtomType::Curve, ref.getElementId()));
    else
        atoms->push_back(Atom(AtomType::CurveEnd, ref.getElementId(), ref.getSubTag()));
    atoms->push_back(Atom(AtomType::CurveElemEnds, ref.getElementId()));
}

Err getPositionAlongDir(const ControlledConstDocAccess& doc, const SegInPlaneRef& ref, const XYZ& dir,
                        const XYZ& normal, double* position, ElementId view) {
    // The line is perpendicular to dir, so each of its points gives the same position. Example:
    // the point (3,4,7), measured along x with normal z, is projected to (3,4,0), its line runs on
    // to (3,5,0), and the position is 3. On failure *position isn't written.
    GLine line;
    const Err err = ref.getSegGivenDimDir(Plane(dir, vecCross(normal, dir), normal, XYZ()), dir, doc, &line, view);
    if (err == Err_Success)
        *position = vecDot(line.getEnd(0), dir);
    return err;
}

namespace {

// When a solid is rebuilt, its edges may change direction, but faces keep their tags. So the curve runs like the loop
// of the face with the lower tag; in a mirrored host, it keeps its previous direction.
Owner<GCurve> getCurveOfEdge(const Element& element, const Edge& edge) {
    const Face *first = edge.getFace(0), *second = edge.getFace(1);
    // This also covers an edge with one face, whichever slot holds it. With tags 7 and 4, the
    // second face is chosen.
    if (!first || (second && second->getTag() < first->getTag()))
        first = second;
    Owner<GCurve> curve = edge.convertToCrv(first);
    Plane plane;
    if (curve && first && !element.getPlaneFromGeomRef(GeomRef(element.getId(), first->getTag()), &plane, nullptr) &&
        plane.isLeftHanded())
        curve->flip();
    return curve;
}

}  // namespace

Owner<GCurve> getCurveOfGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref) {
    const Element* element = doc->getElement(ref.getElementId());
    if (!element)
        return nullptr;
    const CurveDriver* driver = element->getCurveDriver();
    const GCurve* curve = nullptr;
    Trf placement;
    Owner<GCurve> copy;
    // The driving curve is taken as it is, without a placement. For a part of the element, the
    // node lookup also fills in placement, which is applied at the end.
    if (ref.isWholeElement()) {
        curve = driver ? driver->getCurve() : nullptr;
    } else {
        const GNode* node = getGNodeFromGeomRef(element, ref, &placement);
        curve = asKindOf<GCurve>(node);
        if (const auto* edge = asKindOf<Edge>(node))
            copy = getCurveOfEdge(*element, *edge);
    }
    if (curve)
        copy = curve->copy();
    // Only the copy is transformed; the curve that the element holds stays as it is.
    if (copy)
        copy->transform(placement);
    return copy;
}

const SegInPlaneRef* WitnessRefOp::checked(const Ref* ref, const ARuntimeClass* dimensionClass) {
    if (const auto* witness = asKindOf<SegInPlaneRef>(ref))
        return witness;
    throw InvalidOperationException(
        FunctionId("Kernova\\Ref", __LINE__, AString("WitnessRefOp::getWitnessRef<") + dimensionClass->getName() + ">"),
        "WitnessRefOp::getWitnessRef failed");
}
