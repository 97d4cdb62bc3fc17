/*
 * Keeps a point's frame in step with the cell that carries it and lets moves, sketches and
 * parameters change it. Moves and offset edits end in setCoordinateSystem, which lets the carrier
 * slide to the wanted frame and then adopts the frame that the carrier yields. In regeneration,
 * PlacePointStep pulls the frame from the carrier, and finishOrGetParents asks for another pass if
 * the carrier has moved since. With a carrier, the frame is thus a stored copy of its result;
 * without one, it is the sole record of the position. Code that changes the frame calls preTouch
 * first.
 */
#include "Kernova/Datums/PointElement.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

A_CLASS_DEF(PointElementReference, Cell, A_ABSTRACT)
A_FIELDS(PointElementReference, 1)
A_CLASS_DEF(PointElement, Element, A_ABSTRACT)
A_FIELDS(PointElement, 1, A_F(m_frame), A_F(m_oReference), A_F(m_name), A_F(m_zFlipped), A_F(m_createAxes),
         A_F(m_showPlanes), A_F(m_showNormalPlaneOnly))
A_CLASS_DEF(ReferencePoint, PointElement, A_CREATE)
A_FIELDS(ReferencePoint, 1)

namespace {

// A point moves with its carrier, or with the instance that it belongs to.
class PointMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        // With an atom list, the call is a query: it reports the atom that a move would change and
        // leaves the point alone.
        if (atoms) {
            atoms->append(point()->getPointAtom());
            return Err_Success;
        }
        Trf frame = trf * point()->getCoordinateSystem();
        // Mirroring the identity frame at the YZ plane turns X into (-1, 0, 0) and the determinant
        // into -1. Negating Y as well makes it +1 again, which is a half turn about Z.
        if (frame.det() < 0)  // a frame can't be mirrored; the normal stays on the same side
            frame.setVec(1, -frame.getY());
        return point()->setCoordinateSystem(frame);
    }
    bool getRotationPlane(const Pick*, double* normal, double* origin) const override {
        std::copy_n(point()->getCoordinateSystem().getZ().data(), 3, normal);
        std::copy_n(point()->getPosition().data(), 3, origin);
        return true;
    }

    bool canMovePickImpl(const Pick&) const override {  // a locked component locks its points, too
        ElementId ownerId;
        const Element* owner =
            point()->isFlexGeomRefMember(&ownerId) ? point()->getDocument()->getElement(ownerId) : nullptr;
        // A point without an instance, or whose instance isn't found, can be moved.
        return !owner || !owner->isLockedByElement();
    }

protected:
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs*) const override {
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point());
        if (membership && membership->isCSysElem())  // it always follows its instance
            return true;
        // A point whose hosts are all being moved is carried along by them, so its own transform
        // is suppressed; otherwise the move would be applied twice. If just one of two hosts
        // moves, the point still gets its own transform.
        Arr<ElementId> hosts;
        if (const PointElementReference* carrier = point()->getPointElementReference())
            carrier->getHosts(&hosts);
        // The test for an empty list is needed because all_of is true for an empty range, which
        // would keep free points from ever being moved.
        return !hosts.empty() &&
               std::all_of(hosts.begin(), hosts.end(), [&](ElementId id) { return moved.isMoved(id); });
    }

private:
    PointElement* point() const { return static_cast<PointElement*>(getElement()); }
};

// The coordinate system of an adaptive instance depends on all of its points that aren't placed on it.
void updateParentsOfCSys(const PointElement& point) {
    ADocument* doc = point.getDocument();
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(&point);
    if (!doc || !membership || !doc->getElement(membership->getMemberOfId()))
        return;
    // Whether a point counts as a parent depends on its carrier, so the repository has to be told
    // to collect the parents of the coordinate system again.
    if (const ElementId csysId = membership->getCSysId(); csysId.isValid())
        doc->getRegenStepRepository()->onElementParentsChanged(csysId, doc);
}

}  // namespace

// Keeps a point on its carrier.
class PlacePointStep : public RegenStep {
public:
    explicit PlacePointStep(const Atom& atom) : RegenStep(atom) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* point = doc->getElementAs<PointElement>(getElementId());
        const PointElementReference* carrier = point ? point->getPointElementReference() : nullptr;
        // The step is called in two modes. With a list, it names what the carrier depends on and
        // changes nothing; without one, it places the point.
        if (parents && carrier)
            carrier->addParents(parents);
        Trf frame;
        // If the carrier can't supply a frame, the point keeps its last one and the step still
        // succeeds. Differences within the tolerance are ignored, so that an unchanged point isn't
        // touched.
        if (!parents && carrier && carrier->getTrf(&frame) == Err_Success &&
            !frame.isEqual(point->m_frame, kVecTolerance)) {
            // The frame is written directly. Going through setCoordinateSystem would make the
            // carrier slide to the frame that it has just supplied and would touch the point's
            // atom again.
            point->preTouch();
            point->m_frame = frame;
        }
        return Err_Success;
    }
};

// ---- Carriers in general -------------------------------------------------------------------------------------------

void PointElementReference::getHosts(Arr<ElementId>* hosts) const {
    Arr<GeomRef> refs;
    getHostGeomRefs(&refs);
    for (const GeomRef& ref : refs)
        hosts->push_back(ref.getElementId());
}

void PointElementReference::addPositionParents(Arr<Atom>* parents) const {
    Arr<GeomRef> refs;
    getHostGeomRefs(&refs);
    for (const GeomRef& ref : refs) {
        GeomSegInPlaneRef(ref).addPositionAtoms(parents, getDocument_());
        // The position atoms alone aren't enough for an element with geometry steps, so its Finish
        // atom is added as well.
        const Element* element = getDocument_()->getElement(ref.getElementId());
        if (element && element->hasGeomSteps())  // its faces are where its own steps leave them
            parents->append(Atom(AtomType::Finish, element->getId()));
    }
}

Err PointElementReference::getTrf(Trf* trf) const {
    // For callers that need just the result code: the failure message is dropped on return.
    Owner<FailureMessage> failure;
    return getTrf(*trf, failure, nullptr, nullptr);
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
    // Only the origin is validated here; the axes are taken as given.
    if (!DoubleValidation::isPoint_(frame.getOrigin()))
        return Err_InvalidInput;
    // Returning early keeps a move of practically zero length from touching the point and
    // everything that depends on it.
    if (frame.isEqual(m_frame, kVecTolerance))
        return Err_Success;
    preTouch();
    m_frame = frame;
    // The wanted frame may lie off the carrier, so the carrier first slides as near as it can and
    // its own result then replaces the frame. With a carrier along the X axis, a wanted origin of
    // (3, 4, 0) would end as (3, 0, 0). If the carrier can't be evaluated, the wanted frame stays.
    if (m_oReference) {
        m_oReference->slideTo(frame);
        Trf carried;
        if (m_oReference->getTrf(&carried) == Err_Success)
            m_frame = carried;
    }
    markAtomTouched(getPointAtom().getType());
    return Err_Success;
}

Err PointElement::setPointElementReference(Owner<PointElementReference> reference, Owner<CellInterface>,
                                           bool keepPosition) {
    // Freeing a point that is already free changes nothing, so nothing is touched.
    if (!reference && !m_oReference)
        return Err_Success;
    Trf frame;
    const bool place = reference && !keepPosition;
    Arr<ElementId> hosts;
    if (reference) {
        // The new carrier is tied to this point before it is asked for its hosts or its frame.
        reference->setElement_(this);
        reference->getHosts(&hosts);
    }
    // An instance is shaped by its points, so a point carried by its own instance would form a
    // cycle.
    if (ElementId ownerId; isFlexGeomRefMember(&ownerId) && hosts.contains(ownerId))
        return Err_InvalidInput;  // the carrier depends on the point itself
    // All checks, including this evaluation into a local frame, come before preTouch, so a
    // rejected carrier leaves the point with its old carrier and position.
    if (place && reference->getTrf(&frame) != Err_Success)
        return Err_InvalidInput;
    preTouch();
    m_oReference = std::move(reference);
    if (place)
        m_frame = frame;
    // This must follow the exchange above, because the parents are derived from the carrier that
    // the point has now.
    updateParentsOfCSys(*this);
    markAtomTouched(getPointAtom().getType());
    return Err_Success;
}

bool PointElement::isFlexGeomRefMember(ElementId* instanceId) const {
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(this);
    // The output is written only for members; for other points it keeps the value that the caller
    // gave it.
    if (membership && instanceId)
        *instanceId = membership->getMemberOfId();
    return membership;
}

Err PointElement::setFlexiblePoint(bool isAdaptive, bool isUsedForPlacement) {
    return makeAdaptiveElement(this, isAdaptive, isUsedForPlacement);
}

void PointElement::placeBySketch(const XYZ& position) {
    // The carrier isn't slid and no atom is touched. The axes of the frame stay as they are.
    preTouch();
    m_frame.setOrigin(position);
}

ElementId PointElement::getSketchAnyId() const { return SketchMembership::getSketchIdOf(this); }
VarSketch* PointElement::getSketchSolver() const {
    return getDocument() ? getDocument()->getElementAs<VarSketch>(getSketchAnyId()) : nullptr;
}
Atom PointElement::getPointAtom() const { return Atom(AtomType::PointPosition, getId()); }

template <class T>
void PointElement::store(T PointElement::*member, const T& value) {
    // Setting the same value again must not mark the element as changed. No atom is touched here,
    // so a setter whose value affects dependents has to do that itself.
    if (this->*member == value)
        return;
    preTouch();
    this->*member = value;
}

// In projects, the adaptive points of a family are identified by their names.
void PointElement::setPointName(const AString& name) {
    store(&PointElement::m_name, name);
    auto* family = getDocument() ? getDocument()->getElementAs<FamilyBase>(getFamilyId()) : nullptr;
    if (AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCellFW(family))
        cell->onNameChanged(getId(), name);
}

void PointElement::setZFlipped(bool flipped) {
    // The comparison has to come before store, which overwrites the old value. Unlike the display
    // settings below, the flip also notifies whatever depends on the point's position.
    if (flipped != m_zFlipped)
        markAtomTouched(getPointAtom().getType());
    store(&PointElement::m_zFlipped, flipped);
}
void PointElement::setCreateAxes(bool create) { store(&PointElement::m_createAxes, create); }
void PointElement::setShowPlanes(int when) { store(&PointElement::m_showPlanes, when); }
void PointElement::setShowNormalReferencePlaneOnly(bool only) { store(&PointElement::m_showNormalPlaneOnly, only); }

// ---- Element --------------------------------------------------------------------------------------------------------

const AString& PointElement::getName(AString* name) const { return *name = m_name; }

Err PointElement::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(Trf::translation(vector), atoms);
}
Err PointElement::movePick(const double* vector, const Pick&, Arr<Atom>* atoms) { return move(vector, atoms); }

// By default, a point is dragged in its own plane.
Err PointElement::getPreferredMoveNormVector(const Pick*, double* normal, bool* found) const {
    std::copy_n(m_frame.getZ().data(), 3, normal);
    if (found)
        *found = false;
    return Err_Success;
}

MoveHelper* PointElement::getMoveHelper() { return makeOnce<PointMoveHelper>(m_oMoveHelper, this); }
// The helper is created on demand even for a const point, so both overloads hand out the same one.
const MoveHelper* PointElement::getMoveHelper() const { return const_cast<PointElement*>(this)->getMoveHelper(); }

void PointElement::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(getPointAtom());
    Element::getAllAtoms(atoms);
}

void PointElement::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    // A free point has no such step, so regeneration doesn't reposition it.
    if (m_oReference)
        steps->append(new PlacePointStep(getPointAtom()));
    Element::getDetermRegenSteps(steps);
}

FamilyHelper* PointElement::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* PointElement::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// The planes of a point, in which other elements can be drawn.
Err PointElement::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    // The three plane tags are consecutive, so the difference is also the index of the plane's
    // first axis. PlaneYZ (2) gives 1 and thus the vectors Y, Z and X; PlaneZX (3) gives 2 and
    // thus Z, X and Y, with the indices wrapping at 3. An axis tag such as AxisX (4) gives 3 and
    // is rejected.
    const int plan = ref.getGeomTag() - PointGeomTag::PlaneXY;
    if (plan < 0 || plan > 2)
        return Err_Failure;
    // When parents are requested, the plane isn't filled in. With both pointers null, the call
    // just tells whether the reference is a plane.
    if (parents)
        parents->append(getPointAtom());
    else if (plane)
        *plane =
            Plane(m_frame.getVec(plan), m_frame.getVec((plan + 1) % 3), m_frame.getVec((plan + 2) % 3), getPosition());
    return Err_Success;
}

void PointElement::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Arr<ElementId> hosts;
    if (m_oReference)
        m_oReference->getHosts(&hosts);
    // Hosts are reported as referenced, not as parents, because the point outlives them:
    // updateForDeletion frees it instead.
    if (referenced)
        referenced->insert(hosts.begin(), hosts.end());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// If the carrier is deleted, the point stays where it is.
void PointElement::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    Arr<ElementId> hosts;
    if (m_oReference)
        m_oReference->getHosts(&hosts);
    // One deleted host is enough. A point on an intersection is freed as soon as either of its two
    // references goes. Keeping the position also avoids evaluating a carrier that is being lost.
    if (std::any_of(hosts.begin(), hosts.end(), [&](ElementId id) { return isDeleted(id); }))
        setPointElementReference(nullptr, nullptr, true);
    Element::updateForDeletion(args, isDeleted, doc);
}

// The point must not wait for a solved sketch, because the sketch's dimensions may depend on the point. It checks its
// carrier after everything else has finished and, if needed, follows in another pass.
Err PointElement::finishOrGetParents(Arr<Atom>* parents) {
    if (parents && m_oReference)
        m_oReference->addPositionParents(parents);
    Trf frame;
    // The frame isn't changed here. Touching the atom makes PlacePointStep run again and adopt the
    // new position; once the two frames agree within the tolerance, no further pass is requested.
    if (!parents && m_oReference && m_oReference->getTrf(&frame) == Err_Success &&
        !frame.isEqual(m_frame, kVecTolerance))
        markAtomTouched(getPointAtom().getType());
    return Element::finishOrGetParents(parents);
}

Err PointElement::listParams(Arr<ElementId>* ids) const {
    ids->push_back(POINT_NAME_PARAM);
    listPlacementParameters(ids);
    return Element::listParams(ids);
}

void PointElement::listPlacementParameters(Arr<ElementId>* ids) const {
    if (asKindOf<const PointOnSketchData>(m_oReference.get()))
        ids->push_back(POINT_OFFSET);
}

Owner<ParameterValue> PointElement::getParameterValueImpl(ElementId paramId) const {
    // Without a sketch plane as carrier, a request for the offset falls through to the base class.
    if (const auto* carrier = asKindOf<const PointOnSketchData>(m_oReference.get()); carrier && paramId == POINT_OFFSET)
        return Owner<ParameterValue>(new DoubleParameterValue(carrier->getOffset()));
    if (paramId == POINT_NAME_PARAM)
        return Owner<ParameterValue>(new StringParameterValue(m_name));
    return Element::getParameterValueImpl(paramId);
}

bool PointElement::isParameterModifiableImpl(ElementId paramId) const {
    if (paramId == POINT_OFFSET)
        return asKindOf<const PointOnSketchData>(m_oReference.get());
    // The name of an instance's point can't be edited, since the name is what ties it to the
    // family's point.
    return paramId == POINT_NAME_PARAM ? !isFlexGeomRefMember() : Element::isParameterModifiableImpl(paramId);
}

Err PointElement::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (const auto* carrier = asKindOf<const PointOnSketchData>(m_oReference.get());
        carrier && paramId == POINT_OFFSET) {
        Plane plane;
        if (!value || !value->isDouble() || carrier->getPlane(&plane) != Err_Success)
            return Err_InvalidInput;
        // Only the difference is applied along the plane's normal, so the position within the
        // plane is kept. Going from an offset of 2 to 5 moves the point by 3 times the normal;
        // setPosition then has the carrier take up the new offset.
        return setPosition(getPosition() + (value->asDouble() - carrier->getOffset()) * plane.getNorm());
    }
    if (paramId != POINT_NAME_PARAM)
        return Element::setParameterValueImpl(paramId, value);
    if (!value || !value->isString())
        return Err_InvalidInput;
    setPointName(value->asString());
    return Err_Success;
}

Err PointElement::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    if (paramId != POINT_OFFSET)
        return Element::getParameterValueAtoms_(paramId, atoms);
    // The offset is read from the carrier and changes when the point is moved, so whatever uses
    // the value has to depend on the position atom.
    atoms->append(getPointAtom());
    return Err_Success;
}

ReferencePoint* ReferencePoint::create(ADocument* doc, const Trf& frame, int, Owner<CellInterface>* membership,
                                       OwnerArr<CellInterface>* cells, ElementId requestedId) {
    auto* point = new ReferencePoint(doc, frame);
    // Ownership passes to the point, and the caller's owner is left empty. Null owners, here and
    // in the array below, are skipped.
    if (membership && *membership)
        point->addCell(static_cast<Cell*>(membership->release()));
    for (int i = 0; cells && i < cells->size(); ++i)
        if ((*cells)[i])
            point->addCell(static_cast<Cell*>(cells->release(i).release()));
    // The cells are attached first, so the point already has its membership when the document
    // receives it.
    doc->addElement_impl(point, requestedId);
    return point;
}
