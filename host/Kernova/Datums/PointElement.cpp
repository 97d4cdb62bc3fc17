#define A_SOURCE "Kernova\\PointElement"
#include "Kernova/Datums/PointElement.h"

#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"

A_CLASS_DEF(PointElementReference, AObject, A_ABSTRACT)
A_FIELDS(PointElementReference, 1)
A_CLASS_DEF(PointOnCurveReference, PointElementReference, A_CREATE)
A_FIELDS(PointOnCurveReference, 1, A_F(m_ref), A_F(m_param))
A_CLASS_DEF(PointElement, Element, A_ABSTRACT)
A_FIELDS(PointElement, 1, A_F(m_frame), A_F(m_oReference), A_F(m_zFlipped), A_F(m_createAxes), A_F(m_showPlanes),
         A_F(m_showNormalPlaneOnly))
A_CLASS_DEF(ReferencePoint, PointElement, A_CREATE)
A_FIELDS(ReferencePoint, 1)

namespace {
class PointMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        auto* point = static_cast<PointElement*>(getElement());
        if (atoms) {
            atoms->append(point->getPointAtom());
            return Err_Success;
        }
        Trf frame;
        frame = trf * point->getCoordinateSystem();
        return point->setCoordinateSystem(frame);
    }
};

// Keeps a point on what carries it.
class PlacePointStep : public RegenStep {
public:
    explicit PlacePointStep(const Atom& atom) : RegenStep(atom) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* point = doc->getElementAs<PointElement>(getElementId());
        const PointElementReference* carrier = point ? point->getPointElementReference() : nullptr;
        if (parents && carrier)
            carrier->addRefAtoms(parents, doc);
        Trf frame;
        if (!parents && carrier && carrier->evaluate(doc, &frame) == Err_Success)
            point->setCoordinateSystem(frame);
        return Err_Success;
    }
};
}  // namespace

// ---- A point on a curve ---------------------------------------------------------------------------------------------

// X along the curve; the others as the smallest turn from the world's axes gives them.
Err PointOnCurveReference::evaluate(const ControlledConstDocAccess& doc, Trf* frame) const {
    const Owner<GCurve> curve = getCurveOfGeomRef(doc, m_ref);
    if (!curve)
        return Err_Failure;
    XYZ point, tangent;
    curve->evaluate(m_param, true, &point, nullptr, &tangent);
    const XYZ across = getOrientedOrthoVecFrom(tangent);
    *frame = Trf(tangent, across, vecCross(tangent, across), point);
    return Err_Success;
}

void PointOnCurveReference::addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const {
    Ref::addRefAtoms(m_ref, atoms, doc);
}

// ---- Points ---------------------------------------------------------------------------------------------------------

PointElement::PointElement(ADocument* doc, const Trf& frame) : Element(doc), m_frame(frame) {
    setCategoryId(OST_ReferencePoints);
}

XYZ PointElement::getPosition() const { return m_frame.getOrigin(); }

Err PointElement::setPosition(const XYZ& position) {
    Trf frame = m_frame;
    frame.setOrigin(position);
    return setCoordinateSystem(frame);
}

Err PointElement::setCoordinateSystem(const Trf& frame) {
    if (!DoubleValidation::isPoint_(frame.getOrigin()))
        return Err_InvalidInput;
    if (frame.isEqual(m_frame, 1e-9))
        return Err_Success;
    preTouch();
    m_frame = frame;
    markAtomTouched(getPointAtom().getType());
    return Err_Success;
}

Err PointElement::setPointElementReference(Owner<PointElementReference> reference, Owner<CellInterface>,
                                           bool keepPosition) {
    Trf frame;
    if (reference && !keepPosition && reference->evaluate(getADocument(), &frame) != Err_Success)
        return Err_InvalidInput;
    preTouch();
    const bool place = reference && !keepPosition;
    m_oReference = std::move(reference);
    if (place)
        m_frame = frame;
    markAtomTouched(getPointAtom().getType());
    return Err_Success;
}

void PointElement::placeBySketch(const XYZ& position) {
    preTouch();
    m_frame.setOrigin(position);
}

ElementId PointElement::getSketchAnyId() const { return SketchMembership::getSketchIdOf(this); }
VarSketch* PointElement::getSketchSolver() const {
    return getADocument() ? getADocument()->getElementAs<VarSketch>(getSketchAnyId()) : nullptr;
}
Atom PointElement::getPointAtom() const { return Atom(AtomType::PointPosition, getId()); }

void PointElement::setZFlipped(bool flipped) {
    preTouch();
    m_zFlipped = flipped;
}
void PointElement::setCreateAxes(bool create) {
    preTouch();
    m_createAxes = create;
}
void PointElement::setShowPlanes(int when) {
    preTouch();
    m_showPlanes = when;
}
void PointElement::setShowNormalReferencePlaneOnly(bool only) {
    preTouch();
    m_showNormalPlaneOnly = only;
}

// ---- Element --------------------------------------------------------------------------------------------------------

Err PointElement::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(Trf::translation(vector), atoms);
}
Err PointElement::movePick(const double* vector, const Pick&, Arr<Atom>* atoms) { return move(vector, atoms); }

MoveHelper* PointElement::getMoveHelper() { return makeOnce<PointMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* PointElement::getMoveHelper() const { return const_cast<PointElement*>(this)->getMoveHelper(); }

void PointElement::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(getPointAtom());
    Element::getAllAtoms(atoms);
}

void PointElement::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (m_oReference)
        steps->append(new PlacePointStep(getPointAtom()));
    Element::getDetermRegenSteps(steps);
}

FamilyHelper* PointElement::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* PointElement::getFamilyHelper() const { return SilentFamilyHelper::get(); }

void PointElement::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    for (int i = 0; referenced && m_oReference && i < m_oReference->getNumHostRefs(); ++i)
        referenced->insert(m_oReference->getHostRef(i)->getElementId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// Without its carrier the point stays where it is.
void PointElement::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    for (int i = 0; m_oReference && i < m_oReference->getNumHostRefs(); ++i)
        if (isDeleted(m_oReference->getHostRef(i)->getElementId()))
            setPointElementReference(nullptr, nullptr, true);
    Element::updateForDeletion(args, isDeleted, doc);
}

// The point itself must not wait for a solved sketch, whose dimensions may lead to it. It looks when all is done, and
// follows in another pass.
Err PointElement::finishOrGetParents(Arr<Atom>* parents) {
    for (int i = 0; parents && m_oReference && i < m_oReference->getNumHostRefs(); ++i)
        GeomSegInPlaneRef(*m_oReference->getHostRef(i)).addPositionAtoms(parents, getADocument());
    Trf frame;
    if (!parents && m_oReference && m_oReference->evaluate(getADocument(), &frame) == Err_Success &&
        !frame.isEqual(m_frame, 1e-9))
        markAtomTouched(getPointAtom().getType());
    return Element::finishOrGetParents(parents);
}

ReferencePoint* ReferencePoint::create(ADocument* doc, const Trf& frame, int, Owner<CellInterface>* membership,
                                       OwnerArr<CellInterface>* cells, ElementId requestedId) {
    auto* point = new ReferencePoint(doc, frame);
    if (membership && *membership)
        point->addCell(static_cast<Cell*>(membership->release()));
    for (int i = 0; cells && i < cells->size(); ++i)
        if ((*cells)[i])
            point->addCell(static_cast<Cell*>(cells->release(i).release()));
    doc->addElement_impl(point, requestedId);
    return point;
}
