/*
 * Keeps a frame on a face by storing surface parameters and an angle, from which point, normal and
 * X are computed again when the face changes. setData finds the parameters and calls takeFrame,
 * which records the angle and the body's hand at its first success; regen takes the same path
 * later. Free and frozen drivers skip the face in regen and keep their last frame. When the host
 * is deleted, detachFromFace puts the driver into one of these two states.
 */
#include "Kernova/Instances/PointOnFaceDriver.h"

#include "Formex/FaceUV.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <cmath>

A_CLASS_DEF(PointOnFaceDriver, AObject, A_CREATE)
A_FIELDS(PointOnFaceDriver, 1, A_F(m_ref), A_F(m_u), A_F(m_v), A_F(m_dir), A_F(m_frame), A_F(m_type),
         A_F(m_frozenReason), A_F(m_free), A_F(m_frozen), A_F(m_deleteWithHost), A_F(m_follows), A_F(m_hand),
         A_F(m_turn), A_F(m_isTurnKnown))

namespace {
// `placement` maps the face's coordinates to the model, because faces of instances are stored in their types.
const Face* findFace(const ADocument* doc, const GeomRef& ref, Trf* placement = nullptr) {
    const Element* element = doc->getElement(ref.getElementId());
    Trf trf;
    return element ? asKindOf<Face>(getGNodeFromGeomRef(element, ref, placement ? placement : &trf)) : nullptr;
}

// Also true in holes cut by inserts, because the instance may be in its own hole.
bool holdsPoint(const Face& face, const UV& uv) {
    return classifyPointInFormerLoops(face, face.getSurface()->getPoint(uv), 1e-5, false);
}

// Z points outwards; X is the direction projected into the plane perpendicular to Z, or the replacement if the
// projection is null.
Trf makeFrame(const XYZ& point, const XYZ& normal, const XYZ& dir, const XYZ& replacement) {
    // Removes the part along the normal: (1, 0, 1) with the normal (0, 0, 1) becomes (1, 0, 0). A
    // direction that is null or parallel to the normal leaves nothing to normalize, so the
    // replacement is tried, then any perpendicular vector.
    XYZ x = dir - vecDot(dir, normal) * normal;
    if (vecUnit(&x) != Err_Success) {
        x = replacement - vecDot(replacement, normal) * normal;
        if (vecUnit(&x) != Err_Success)
            x = getOrientedOrthoVecFrom(normal);
    }
    return Trf(x, vecCross(normal, x), normal, point);
}
}  // namespace

PointOnFaceDriver::PointOnFaceDriver(int type, ElementId element, bool deleteWithHost, bool follows)
    : m_ref(element), m_type(type), m_deleteWithHost(deleteWithHost), m_follows(follows) {}

// Members are written only after the checks have passed, so a failed call leaves the former
// attachment intact.
Err PointOnFaceDriver::setData(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point, const XYZ* dir,
                               bool free, const XYZ* normal) {
    if (!DoubleValidation::isPoint_(point))
        return Err_InvalidInput;
    if (free) {
        m_ref = GeomRef();
        m_free = true;
        m_frozen = false;
        m_dir = dir ? *dir : XYZ();
        m_frame = makeFrame(point, normal ? *normal : XYZ(0, 0, 1), m_dir, XYZ(1, 0, 0));
        return Err_Success;
    }
    const Element* element = doc->getElement(pick.getElemId());
    GeomRef ref;
    if (!element || !element->convertPickToGeomRef(pick, &ref))
        return Err_Failure;
    Trf placement;
    const Face* face = findFace(doc, ref, &placement);
    UV uv;
    // The face is in its own coordinates, so the model point goes through the inverse placement
    // first.
    if (!face || face->projectPntToSurf(placement.invert().mapPoint(point), &uv) != Err_Success ||
        !holdsPoint(*face, uv))
        return Err_Failure;
    m_ref = ref;
    m_u = uv.u;
    m_v = uv.v;
    m_dir = dir ? *dir : XYZ();
    // Zero and false mark the hand and angle as unknown, which makes takeFrame record them anew
    // from this face.
    m_hand = 0;
    m_isTurnKnown = m_free = m_frozen = false;
    return takeFrame(doc);
}

Err PointOnFaceDriver::takeFrame(const ControlledConstDocAccess& doc) {
    // The angle is an output until it is known and an input from then on. If the computation
    // fails, m_frame and m_turn stay as they were, and a later call can still record the angle.
    const Err err = computeFrame(doc, &m_frame, m_isTurnKnown ? nullptr : &m_turn);
    m_isTurnKnown = m_isTurnKnown || err == Err_Success;
    // Success implies that the element exists, so it can be dereferenced.
    if (m_hand == 0 && !err)
        m_hand = getHandOfBody(*doc->getElement(m_ref.getElementId()));
    return err;
}

Err PointOnFaceDriver::computeFrame(const ControlledConstDocAccess& doc, Trf* frame, double* turn) const {
    Trf placement;
    const Face* face = findFace(doc, m_ref, &placement);
    // Hands of opposite sign give a negative product: stored 1 and now -1 means mirrored. An
    // unrecorded hand of 0 gives 0 and counts as not mirrored.
    const bool isMirrored =
        face && !face->isPlanar() && m_hand * getHandOfBody(*doc->getElement(m_ref.getElementId())) < 0;
    // On a mirrored curved face, a point stored at u = 0.5 is looked up at u = -0.5.
    const UV uv(isMirrored ? -m_u : m_u, m_v);
    if (!face || !holdsPoint(*face, uv))
        return Err_Failure;
    XYZ point, normal, du;
    face->evaluate(uv, &point, &normal);
    face->getSurface()->evaluate(uv, nullptr, nullptr, &du);
    // The stored u runs against the surface's u here, so the direction from which the angle counts
    // is reversed as well.
    if (isMirrored)
        du = -du;
    const XYZ at = placement.mapPoint(point), out = placement.mapVector(normal);
    // At the pole of a dome, `du` is null.
    const Trf along = makeFrame(at, out, placement.mapVector(du), placement.mapVector(getOrientedOrthoVecFrom(normal)));
    // A known angle replaces m_dir, so X turns with the face: at 90 degrees it is the Y of
    // `along`. Before that, m_dir is projected; if it is null, X falls back to that of `along` and
    // the angle is 0.
    const XYZ dir = m_isTurnKnown ? std::cos(m_turn) * along.getX() + std::sin(m_turn) * along.getY() : m_dir;
    *frame = makeFrame(at, out, dir, along.getX());
    if (turn)
        *turn = vecAngle(along.getX(), frame->getX(), out);
    return Err_Success;
}

// Succeeds even if the face can't be found; callers have to check `*face` for null. The frame is
// the last one stored, not a new one.
Err PointOnFaceDriver::getData(const ControlledConstDocAccess& doc, const Face** face, ElementId* element,
                               Trf* frame) const {
    if (face)
        *face = m_free ? nullptr : findFace(doc, m_ref);
    if (element)
        *element = m_ref.getElementId();
    if (frame)
        *frame = m_frame;
    return Err_Success;
}

void PointOnFaceDriver::setIsFrozen(bool frozen, int reason) {
    m_frozen = frozen;
    m_frozenReason = reason;
}

void PointOnFaceDriver::setDeleteWithHost(const Element*, bool deleteWithHost) { m_deleteWithHost = deleteWithHost; }

Err PointOnFaceDriver::regen(const ControlledDocAccess& doc, bool onlyTest) {
    if (m_free || m_frozen)
        return Err_Success;
    // A test computes into a local frame, so neither m_frame nor the angle changes.
    Trf frame;
    const Err err = onlyTest ? computeFrame(doc, &frame) : takeFrame(doc);
    return m_ref.getNextRef() ? Err_Success : err;  // a face missing in a linked document may come back
}

void PointOnFaceDriver::addParentAtoms(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const Element* element = m_free || m_frozen ? nullptr : doc->getElement(m_ref.getElementId());
    if (!element)
        return;
    if (element->hasGeomSteps()) {
        // Before the host is cut by inserts, because these may be placed by this driver.
        parents->push_back(GeomStepList::snapshotAtom(element->getId(), GStepType::Join));
        return;
    }
    Ref::addRefAtoms(m_ref, parents, doc);
    if (const auto* instance = m_ref.getNextRef() ? nullptr : asKindOf<Instance>(element);
        instance && instance->getSymbol()) {
        // A face of an instance depends on the type in use, on where the instance stands and on
        // the solids of the type.
        parents->push_back(Atom(AtomType::TypeInUse, element->getId()));
        parents->push_back(Atom(AtomType::InstanceTransform, element->getId()));
        parents->push_back(CopyGeomToInstGStep::getSolidsAtom(*instance->getSymbol()));
    }
}

void PointOnFaceDriver::addDeletionParents(const Element*, DeletionParentsArgs* args, const ADocument*,
                                           kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const {
    if (!m_ref.getElementId().isValid())
        return;
    // If the host isn't a deletion parent, it is merely reported as referenced, and
    // updateForDeletion detaches the driver when the host goes.
    if (m_deleteWithHost || (args && args->includesRequiredElements()))
        parents->insert(m_ref.getElementId());
    else if (referenced)
        referenced->insert(m_ref.getElementId());
}

bool PointOnFaceDriver::updateForDeletion(Element* owner, const kvo::Closure1<ElementId, bool>& isDeleted,
                                          const ADocument*) {
    if (!m_ref.getElementId().isValid() || !isDeleted(m_ref.getElementId()))
        return false;
    // Must precede the change to the driver, which belongs to the owner's data.
    owner->preTouch();
    detachFromFace();
    return true;
}

// m_frame isn't touched, so the instance stays where it was. A Placed driver becomes free and can
// be moved by transformFree; other types are frozen with the reason FaceGone.
void PointOnFaceDriver::detachFromFace() {
    m_ref = GeomRef();
    m_free = m_type == PointOnFaceDriverType::Placed;
    setIsFrozen(!m_free, m_free ? FrozenReason::None : FrozenReason::FaceGone);
}

void PointOnFaceDriver::transformFree(const Trf& trf) {
    m_dir = trf.mapVector(m_frame.getX());
    // Y is computed again from Z and X instead of being mapped, so the frame stays right-handed
    // even if `trf` mirrors.
    m_frame = makeFrame(trf.mapPoint(m_frame.getOrigin()), trf.mapVector(m_frame.getZ()), m_dir, m_dir);
}

void PointOnFaceDriver::upgradeToMayBeFrozen(const ControlledDocAccess& doc, const Trf& trf) {
    // If the face can't supply a frame, the given one is stored, so that there is one to keep.
    if (!m_free && !m_frozen && computeFrame(doc, &m_frame) != Err_Success)
        m_frame = trf;
}

// Measures the angle from m_dir on the present face. If this fails, the angle stays unknown.
void PointOnFaceDriver::upgradeToTurnWithFace(const ControlledDocAccess& doc) {
    if (!m_free && !m_isTurnKnown)
        takeFrame(doc);
}

void PointOnFaceDriver::upgradeToTurnAtPoles(const ControlledDocAccess& doc) {
    if (m_free || m_frozen || !m_isTurnKnown)
        return;
    // The present X becomes the given direction, and the angle is measured again from it. On
    // failure the former angle, which takeFrame left alone, is declared valid again.
    m_dir = m_frame.getX();
    m_isTurnKnown = false;
    if (takeFrame(doc) != Err_Success)
        m_isTurnKnown = true;
}

void PointOnFaceDriver::dump(ADumpContext& out) const {
    out.printf("face %d of %d at (%g, %g)%s%s\n", m_ref.getGeomTag(), m_ref.getElementId().getInt(), m_u, m_v,
               m_free ? ", free" : "", m_frozen ? ", frozen" : "");
}
