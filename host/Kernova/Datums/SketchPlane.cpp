// Keeps sketch planes on the level, face or plane they were placed on, while they can still be
// moved within it. A plane owns a PlaneRef and stores two frames, its own and the last one seen at
// the reference. FollowPlaneStep applies the difference between the stored and the current
// reference frame to the plane; finishOrGetParents compares again after the solids are built and
// may ask for another pass. Moves arrive through the move helper and leave m_moved set until the
// step runs. Changes that shift a plane against its reference refile it in SketchPlaneIndex, where
// chooseSketchPlane looks for a plane to share.
#define A_SOURCE "Kernova\\SketchPlane"
#include "Kernova/Datums/SketchPlane.h"

#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/CommonMove.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlaneIndex.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PendingState.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <utility>

// The upgraders only set flags. renewRefFrames reads and clears them in a load repair, where it
// can ask the reference for its frame.
A_CLASS_DEF(SketchPlane, Element, A_CREATE)
A_FIELDS(SketchPlane, 6, A_F(m_oPlaneRef), A_F(m_frame), A_F(m_refFrame), A_F(m_adjustingTrf), A_F(m_sketchId),
         A_UPGRADER(2, [](SketchPlane& plane, const ClassUpgradeContext&) { plane.m_isRefFrameOld = true; }),
         A_UPGRADER(3, [](SketchPlane& plane, const ClassUpgradeContext&) { plane.m_mayRefBeInwards = true; }),
         A_UPGRADER(6, [](SketchPlane& plane, const ClassUpgradeContext&) { plane.m_mayRefBeInMiddle = true; }))

// Where the face of a component was when the plane last followed it, in the coordinates of the reference. The plane
// also follows if the face moves within it, like the edge of a shelf. It doesn't on beams and panels, whose faces end
// at their neighbours.
class FollowedFaceCell : public Cell {
    A_CLASS(FollowedFaceCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    // X and y hold the extent along the axes of the reference frame, measured from its origin;
    // findFaceBox doesn't compute z.
    Outline m_box;
};
A_CLASS_DEF(FollowedFaceCell, Cell, A_CREATE)
A_FIELDS(FollowedFaceCell, 1, A_F(m_box))

namespace {

// The component whose face the plane follows; null for all other references.
const Instance* findFollowed(const ADocument& doc, const GeomRef& ref) {
    const auto* instance = doc.getElementAs<Instance>(ref.getElementId());
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    const bool isFitted = instance && (instance->getCurveDriver() || (families && families->getGridPlace(instance)));
    return isFitted ? nullptr : instance;
}

// Empty if there is no such component.
Outline findFaceBox(const ADocument* doc, const PlaneRef& plane, const Trf& frame) {
    const GeomRef* ref = doc ? plane.getDefiningGeomRef() : nullptr;
    const Instance* instance = ref ? findFollowed(*doc, *ref) : nullptr;
    Trf placement;
    const auto* face = instance ? asKindOf<Face>(getGNodeFromGeomRef(instance, *ref, &placement)) : nullptr;
    if (!face || !face->getFirstLoop())
        return {};
    // Takes the frame into the coordinates of the face itself, because the face's reach is
    // measured there.
    const Trf inType = placement.invert() * frame;
    XYZ low, high;
    for (const int axis : {0, 1}) {
        const XYZ direction = inType.getVec(axis);
        const Reach reach = face->getReach(direction);
        // Subtracting the projected origin makes the values relative to the frame: with the origin
        // at 2 and a face from 1 to 5 along x, the box runs from -1 to 3.
        low[axis] = reach.low - vecDot(inType.getOrigin(), direction);
        high[axis] = reach.high - vecDot(inType.getOrigin(), direction);
    }
    return {low, high};
}

Outline getFaceBox(const SketchPlane& plane) {
    const auto* cell = plane.getCells().getUniqueCell<FollowedFaceCell>();
    return cell ? cell->m_box : Outline();
}

bool isSameBox(const Outline& a, const Outline& b) {
    return vecAlmostEqual(a.getMin(), b.getMin(), kVecTolerance) &&
           vecAlmostEqual(a.getMax(), b.getMax(), kVecTolerance);
}

void storeFaceBox(SketchPlane* plane, const Outline& box) {
    if (isSameBox(getFaceBox(*plane), box))
        return;
    if (box.isEmpty())
        return plane->removeCell(plane->getCells().getUniqueCell<FollowedFaceCell>());
    auto* cell = new FollowedFaceCell;
    cell->m_box = box;
    plane->addCell(cell);
}

// How far the face has moved within its plane, in the coordinates of its frame.
XYZ findSlide(const Outline& before, const Outline& now) {
    // Stays null if either box is empty, since there is then nothing to compare. Its z is never
    // set, so a slide keeps to the plane of the face. Example: a face that went from 0..10 to
    // 3..13 adds 3 and 3 to sides, one that grew to 0..12 adds 0 and 2; getCommonMove reduces the
    // two to one value.
    XYZ slide;
    for (int axis = 0; axis < 2 && !before.isEmpty() && !now.isEmpty(); ++axis) {
        Reach sides;
        sides.add(now.getMin()[axis] - before.getMin()[axis]);
        sides.add(now.getMax()[axis] - before.getMax()[axis]);
        slide[axis] = getCommonMove(sides);
    }
    return slide;
}

bool isSameFrame(const Trf& a, const Trf& b) { return a.isEqual(b, kVecTolerance); }

// The motion that maps one frame to the other.
Trf motionBetween(const Trf& from, const Trf& to) { return to * from.invert(); }

// Call this after the plane has moved relative to its reference, or got another one.
void refile(const SketchPlane* plane) {
    if (SketchPlaneIndex* index = plane->getId().isValid() ? SketchPlaneIndex::find(plane->getDocument()) : nullptr)
        index->refile(plane);
}

// Routes moves to the plane and decides, when several elements move together, whether the plane
// moves by itself or is left to its reference.
class SketchPlaneMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        auto* plane = static_cast<SketchPlane*>(getElement());
        // A translation is accepted for bound planes too, because move drops the part along the
        // normal. Other transforms are taken whole or refused.
        if (trf.isTranslation())
            return plane->move(trf.getOrigin().data(), atoms);
        return plane->planeRefCanMoveAlongNorm_() || plane->isKeptInPlaceBy(trf) ? plane->transformPlane(trf, atoms)
                                                                                 : Err_InvalidInput;
    }

protected:
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override {
        const auto* plane = static_cast<const SketchPlane*>(getElement());
        // This comes before getMotion, which reads the same vector. It changes the caller's
        // numbers in place: (2,0,3) becomes (2,0,0), because the plane already rises with the
        // level and would otherwise be lifted twice.
        if (args->moveVector && plane->planeRefCanMoveAlongNorm_() && isLiftedByStorey(*plane, moved))
            args->moveVector[2] = 0.0;
        return plane->getMotion(moved, *args) != SketchPlane::Motion::OfItsOwn;
    }

private:
    // An element that isn't placed on anything, such as a ledge, has its own plane, which rises with its level.
    static bool isLiftedByStorey(const SketchPlane& plane, const MovePickPredicate& moved) {
        const ADocument* doc = plane.getDocument();
        return std::ranges::any_of(ElemDepFunctions::getChildren(doc, plane.getId()), [&](ElementId id) {
            const ElementId level = LevelTie::getLevelId(doc->getElement(id));
            return level.isValid() && moved.isMoved(level);
        });
    }
};

}  // namespace

// Keeps a sketch plane on its reference.
class FollowPlaneStep : public RegenStep {
public:
    // The step has the same atom as atom_ returns, so marking that atom as touched calls for this
    // step.
    explicit FollowPlaneStep(ElementId plane) : RegenStep(AtomType::SketchPlane, plane) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* plane = doc->getElementAs<SketchPlane>(getElementId());
        if (!plane)
            return Err_Success;
        // With a list, the call only names what must be finished first and leaves the plane alone.
        if (parents) {
            plane->m_oPlaneRef->addRefAtoms(parents, doc);
            return Err_Success;
        }
        Trf refFrame;
        const bool isLost = plane->m_oPlaneRef->getFrame(doc, &refFrame) != Err_Success;
        const Outline face = isLost ? Outline() : findFaceBox(plane->getDocument(), *plane->m_oPlaneRef, refFrame);
        // Must be measured before storeFaceBox replaces the old box. If the reference is lost, the
        // old box stays stored for a later comparison.
        const XYZ slide = findSlide(getFaceBox(*plane), face);
        const bool slides = !vecIsNull(slide, kVecTolerance);
        if (!isLost)
            storeFaceBox(plane, face);
        // Copies of planes are moved like free ones, and so are the placeholders for their references.
        const Element* ref = plane->getRefElem_();
        const bool hasMovedAlready = plane->m_moved && !isLost && ref && ref->isPlaceholder();
        // There is nothing to follow if the reference is lost, was moved together with the plane,
        // or stands where it was. A plane that was itself moved still reports work and notes its
        // motion; clearing m_moved then lets the next move start a new m_adjustingTrf.
        if (isLost || hasMovedAlready || (!slides && isSameFrame(refFrame, plane->m_refFrame))) {
            setStepDidNothing(!plane->m_moved);
            if (plane->m_moved) {
                noteMotion(doc);
                plane->preTouch();
                plane->m_moved = false;
            }
            // Takes over the placeholder's new frame without moving the plane; otherwise a later
            // run would see the same difference and move the plane a second time.
            if (hasMovedAlready)
                plane->m_refFrame = refFrame;
            return Err_Success;
        }
        noteMotion(doc);
        plane->preTouch();
        // The slide is given in the axes of the reference frame, so it is multiplied on the right.
        // Example with world axes: if the reference rises from z = 0 to z = 5 and its face slides
        // by 1 along x, way shifts by (1,0,5), and a plane at (2,3,0) lands on (3,3,5), as far
        // from the face's sides as before.
        const Trf way = motionBetween(plane->m_refFrame, refFrame * Trf::translation(slide));
        plane->m_adjustingTrf = plane->m_moved ? way * plane->m_adjustingTrf : way;
        plane->m_frame = way * plane->m_frame;
        // Stored without the slide, which the face box already accounts for; with it, the next run
        // would see a difference that isn't there.
        plane->m_refFrame = refFrame;
        plane->m_moved = false;
        // Following the frame alone leaves the plane where it was relative to its reference, so
        // only a slide calls for refiling.
        if (slides)
            refile(plane);
        return Err_Success;
    }

private:
    // The presence of the entry is the message: getAdjustingTrf_ checks only whether there is one
    // for this atom.
    void noteMotion(const ControlledDocAccess& doc) {
        doc->setRegenTempDataEntry(getAtom(), new RegenTempDataEntry(true));
    }

    static const RegisterPendingState s_moved;
};
const RegisterPendingState FollowPlaneStep::s_moved(&SketchPlane::m_moved);

SketchPlane::SketchPlane() = default;
SketchPlane::~SketchPlane() = default;

SketchPlane::SketchPlane(ADocument* doc, Owner<PlaneRef> ref, ElementId sketch, const Trf* frame)
    : Element(doc), m_oPlaneRef(std::move(ref)), m_sketchId(sketch) {
    if (!m_oPlaneRef)
        m_oPlaneRef = Owner<PlaneRef>(new DummyPlaneRef(frame ? *frame : Trf()));
    if (m_oPlaneRef->getFrame(doc, &m_refFrame) != Err_Success)
        A_WARN("A sketch plane was created on a missing plane");
    // A given frame may differ from that of the reference. FollowPlaneStep keeps this offset, as
    // it applies the reference's motion and not its position.
    m_frame = frame ? *frame : m_refFrame;
    storeFaceBox(this, findFaceBox(doc, *m_oPlaneRef, m_refFrame));
    updateAssocLevel();
}

// A plane on a level belongs to that level.
void SketchPlane::updateAssocLevel() {
    const Element* ref = getRefElem_();
    ElementId level;
    if (asKindOf<Level>(ref))
        level = ref->getId();
    else if (ref)
        level = ref->getAssocLevelId();
    if (level != getAssocLevelId())
        setAssocLevelId_Internal(level);
}

XYZ SketchPlane::getOrigin() const { return m_frame.getOrigin(); }
XYZ SketchPlane::getZVector() const { return m_frame.getZ(); }

void SketchPlane::getSketchPlaneVectors_(XYZ* x, XYZ* y, XYZ* z, XYZ* origin) const {
    if (x)
        *x = m_frame.getX();
    if (y)
        *y = m_frame.getY();
    if (z)
        *z = m_frame.getZ();
    if (origin)
        *origin = m_frame.getOrigin();
}

void SketchPlane::getPlane(Plane* plane) const { *plane = Plane(m_frame); }

Err SketchPlane::getNormFromPlaneRef(XYZ* normal) const {
    // Asks the reference for its present frame, which may be ahead of m_refFrame until
    // FollowPlaneStep has run. On failure the output isn't written.
    Trf frame;
    const Err err = m_oPlaneRef->getFrame(getDocument(), &frame);
    if (err == Err_Success)
        *normal = frame.getZ();
    return err;
}

Err SketchPlane::getOriginFromPlaneRef(XYZ* origin) const {
    Trf frame;
    const Err err = m_oPlaneRef->getFrame(getDocument(), &frame);
    if (err == Err_Success)
        *origin = frame.getOrigin();
    return err;
}

bool SketchPlane::followsReference_() const {
    // Only the distance along the normal counts. With the reference at the origin and z as the
    // normal, a plane at (7,2,0) still follows, one at (7,2,1) doesn't.
    return almostEqual(vecDot(m_frame.getOrigin() - m_refFrame.getOrigin(), m_frame.getZ()), 0.0);
}

void SketchPlane::fieldsReplaced_() {
    // Other methods use m_oPlaneRef without a test, so it must be filled in here. The dummy takes
    // the plane's own frame, which leaves the plane in place.
    if (!m_oPlaneRef)  // missing in a damaged file
        m_oPlaneRef = Owner<PlaneRef>(new DummyPlaneRef(m_frame));
    Element::fieldsReplaced_();
}

ElementId SketchPlane::getRefElemId_() const { return m_oPlaneRef->getRefElemId(); }

Element* SketchPlane::getRefElem_() const {
    return getDocument() ? getDocument()->getElement(getRefElemId_()) : nullptr;
}

HostOrLinkElementId SketchPlane::getRefHostOrLinkElemId_() const {
    const GeomRef* ref = m_oPlaneRef->getDefiningGeomRef();
    return ref ? getReferencedElement(*ref) : HostOrLinkElementId(getRefElemId_());
}

// Without the validity test, an invalid id would match a plane that has no reference element.
bool SketchPlane::refersToElement(ElementId element) const { return element.isValid() && getRefElemId_() == element; }

// A placeholder doesn't move anything with it.
bool SketchPlane::planeRefCanMoveAlongNorm_() const {
    return isPlaceholder() || m_oPlaneRef->isFree() || (getRefElem_() && getRefElem_()->isPlaceholder());
}

RestrictedSketchPlaneRefAccess SketchPlane::getRestrictedPlaneRefAccess() const {
    return RestrictedSketchPlaneRefAccess(*this);
}

Err RestrictedSketchPlaneRefAccess::getPlaneFromPlaneRef(const ControlledConstDocAccess& doc, Plane* plane) const {
    return getPlaneRef()->getPlane(doc, plane);
}

Err RestrictedSketchPlaneRefAccess::getPlaneRefParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    getPlaneRef()->addRefAtoms(parents, doc);
    return Err_Success;
}

Err SketchPlane::getAdjustingTrf_(Trf* trf) const {
    const ADocument* doc = getDocument();
    // The stored motion may stem from an earlier regeneration. While one is running, it therefore
    // counts only if FollowPlaneStep has left an entry for this plane; otherwise the result is the
    // identity. Outside a regeneration, the last motion is returned as stored. The plane must be
    // in a document.
    const bool isOver = doc->getRegenStepRepository()->isRegenerating() && !doc->getRegenTempDataEntry(atom_(getId()));
    *trf = isOver ? Trf() : m_adjustingTrf;
    return Err_Success;
}

namespace {
// The plane on which the referenced element is drawn or placed; -1 if it has none.
ElementId getPlaneBehind(const ADocument* doc, const PlaneRef& ref) {
    const Element* element = doc ? doc->getElement(ref.getRefElemId()) : nullptr;
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    const Sketch* sketch = helper ? helper->getSketch() : nullptr;
    ElementId plane = sketch ? sketch->getSketchPlaneId() : ElementId();
    // An element without a sketch may still have a work plane. The id stays invalid if no plane is
    // found either way.
    if (!sketch && helper)
        helper->hasWorkPlaneParam(&plane);
    return plane;
}

// Whether another element that is being moved carries the component with it, like a wall its doors.
bool isCarriedAlong(const Element* element, const MovePickPredicate& moved, SuppressGenTrfArgs args) {
    // args is a copy, but its moveVector still points to the caller's numbers, and a helper may
    // write to them, as SketchPlaneMoveHelper does. So the helper is given a local vector.
    XYZ own = args.moveVector ? XYZ(args.moveVector) : XYZ();
    args.moveVector = args.moveVector ? own.data() : nullptr;
    return asKindOf<const Instance>(element) && element->getMoveHelper()->shouldSuppressGenTrf(nullptr, moved, &args);
}

// Whether a plane reference depends on the given plane, directly or through elements drawn on other planes.
bool dependsOn(const ADocument* doc, const PlaneRef* ref, ElementId plane) {
    // The planes already visited are remembered, so a ring ends the walk instead of repeating it.
    // Example: if A lies on an element drawn on B, and B on one drawn on C, the walk from A's
    // reference finds B, then C.
    kvo::Set<ElementId> seen;
    while (ref) {
        const auto* next = doc ? doc->getElementAs<SketchPlane>(getPlaneBehind(doc, *ref)) : nullptr;
        if (!next || !seen.insert(next->getId()).second)
            return false;
        if (next->getId() == plane)
            return true;
        ref = next->getRestrictedPlaneRefAccess().getPlaneRef();
    }
    return false;
}

// In damaged files, planes can depend on each other in a ring. One of them is freed.
bool repairRings(ADocument* doc) {
    // The links are gathered in full before one is cut, so the iteration doesn't run over planes
    // while they change.
    kvo::Map<ElementId, ElementId> behind;
    for (ElemIter it(*doc, SketchPlane::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* plane = static_cast<const SketchPlane*>(it.getElement());
        const PlaneRef* ref = plane->getRestrictedPlaneRefAccess().getPlaneRef();
        if (const ElementId next = ref ? getPlaneBehind(doc, *ref) : ElementId(); next.isValid())
            behind[plane->getId()] = next;
    }
    const auto cut = [&](ElementId id) {
        auto* plane = doc->getElementAs<SketchPlane>(id);
        plane->replacePlaneRefPreservingTrf(Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())));
    };
    return cutLinkRings(behind, cut, "sketch planes that lie on each other");
}
const RegisterLoadRepair kRepairRings(repairRings);
}  // namespace

// Members and infills of walls and floors.
static bool mayHaveOldRefFrame(const Element* element) {
    const auto* host = asKindOf<const HostObj>(element);
    return asKindOf<const Instance>(element) || (host && host->isInfill());
}

bool SketchPlane::renewRefFrames(ADocument* doc) {
    bool hasRenewed = false;
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* plane = static_cast<SketchPlane*>(it.getElement());
        // The flags are cleared even if the reference has no frame now, so each plane gets one
        // attempt after loading.
        const bool isOld = std::exchange(plane->m_isRefFrameOld, false),
                   mayBeInMiddle = std::exchange(plane->m_mayRefBeInMiddle, false);
        Trf now;
        if ((!std::exchange(plane->m_mayRefBeInwards, false) && !isOld && !mayBeInMiddle) ||
            plane->m_oPlaneRef->getFrame(doc, &now) != Err_Success)
            continue;
        // A plain difference may be a real move that the step has yet to follow, so it isn't
        // enough to renew the frame. With m_isRefFrameOld the frame is replaced outright; one that
        // differs just by a reversed z is the same place seen from the other side; with
        // m_mayRefBeInMiddle, any difference counts, but only on components and infills.
        const Trf& was = plane->m_refFrame;
        if (isOld || isSameFrame(now, Trf(was.getX(), was.getY(), -was.getZ(), was.getOrigin())) ||
            (mayBeInMiddle && !isSameFrame(now, was) && mayHaveOldRefFrame(plane->getRefElem_()))) {
            // m_frame is left alone, so the plane doesn't move, and the next step finds no
            // difference between the reference frames.
            plane->m_refFrame = now;
            hasRenewed = true;
        }
    }
    return hasRenewed;
}
static const RegisterLoadRepair kRenewRefFrames(SketchPlane::renewRefFrames);

// Older files lack the position of the face.
static bool noteFollowedFaces(ADocument* doc) {
    Trf frame;
    for (ElemIter it(*doc, SketchPlane::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* plane = static_cast<SketchPlane*>(it.getElement());
        const PlaneRef* ref = plane->getRestrictedPlaneRefAccess().getPlaneRef();
        const GeomRef* face = ref ? ref->getDefiningGeomRef() : nullptr;
        // Without a cell, findSlide would compare with an empty box and report no slide. An
        // existing cell is kept, because it holds the position from which the next slide is
        // measured.
        if (face && findFollowed(*doc, *face) && !plane->getCells().getUniqueCell<FollowedFaceCell>() &&
            ref->getFrame(doc, &frame) == Err_Success)
            storeFaceBox(plane, findFaceBox(doc, *ref, frame));
    }
    return false;
}
static const RegisterLoadRepair kNoteFollowedFaces(noteFollowedFaces);

Err SketchPlane::replacePlaneRefPreservingTrf(Owner<PlaneRef> ref) {
    Trf refFrame;
    // The checks come before preTouch, so a refused reference leaves the plane unchanged. One that
    // leads back to this plane is refused because the plane would then depend on itself.
    if (!ref || dependsOn(getDocument(), ref.get(), getId()) || ref->getFrame(getDocument(), &refFrame) != Err_Success)
        return Err_InvalidInput;
    preTouch();
    m_oPlaneRef = std::move(ref);
    // Must change together with the reference, or the next step would take the distance between
    // the two references for a movement and shift the plane.
    m_refFrame = refFrame;
    storeFaceBox(this, findFaceBox(getDocument(), *m_oPlaneRef, refFrame));
    m_adjustingTrf = Trf();
    updateAssocLevel();
    refile(this);
    markAtomTouched(AtomType::SketchPlane);
    return Err_Success;
}

Atom SketchPlane::atom_(ElementId sketchPlane) { return Atom(AtomType::SketchPlane, sketchPlane); }

void SketchPlane::setSketchId_(ElementId sketch) {
    preTouch();
    m_sketchId = sketch;
    refile(this);
}

bool SketchPlane::isUsed_() const {
    return m_sketchId.isValid() || !ElemDepFunctions::getChildren(getDocument(), getId()).empty();
}

void SketchPlane::dumpElem(ADumpContext& out, const SketchPlane* plane) {
    if (plane)
        plane->dumpElem(out, true);
}

void SketchPlane::dumpElem(ADumpContext& out, bool full) const {
    Element::dumpElem(out, full);
    out.printf("sketch plane on %d, sketch %d\n", getRefElemId_().getInt(), m_sketchId.getInt());
}

// ---- Element --------------------------------------------------------------------------------------------------------

// Planes slide along their reference when the user moves them. Only free planes can be moved along their normal.
Err SketchPlane::transformPlane(const Trf& trf, Arr<Atom>* atoms) {
    if (atoms) {
        atoms->push_back(atom_(getId()));
        return Err_Success;
    }
    if (!DoubleValidation::isPoint_((trf * m_frame).getOrigin()))
        return Err_InvalidInput;
    preTouch();
    m_frame = trf * m_frame;
    // A free plane takes its reference along, so both frames stay equal and the step has nothing
    // to follow. A bound plane leaves m_refFrame alone, since its reference hasn't moved.
    if (m_oPlaneRef->isFree()) {
        m_oPlaneRef = Owner<PlaneRef>(new DummyPlaneRef(m_frame));
        m_refFrame = m_frame;
    }
    // Several moves may come before the step runs. They are combined while m_moved is set: shifts
    // of 2 and 3 along x leave a shift of 5.
    m_adjustingTrf = m_moved ? trf * m_adjustingTrf : trf;
    m_moved = true;
    refile(this);
    markAtomTouched(AtomType::SketchPlane);
    return Err_Success;
}

bool SketchPlane::isKeptInPlaceBy(const Trf& trf) const {
    const XYZ normal = getZVector(), shift = trf.mapPoint(getOrigin()) - getOrigin();
    // The plane must keep its position and its side. On a horizontal plane, a turn about the
    // normal or a shift of (4,0,0) passes. A shift of (0,0,1) doesn't, nor does a half turn about
    // an axis within the plane, which reverses the normal.
    return vecsAreParallel(normal, trf.mapVector(normal)) == 1 && std::abs(vecDot(shift, normal)) < kVecTolerance;
}

SketchPlane::Motion SketchPlane::getMotion(const MovePickPredicate& moved, const SuppressGenTrfArgs& args) const {
    const auto isMoved = [&](const Element* element) {
        return element && moved.isMoved(element->getId()) && !element->isLockedByElement();
    };
    const bool isFree = planeRefCanMoveAlongNorm_();
    const auto* behind = asKindOf<const Instance>(getRefElem_())
                             ? nullptr
                             : getDocument()->getElementAs<SketchPlane>(getPlaneBehind(getDocument(), *m_oPlaneRef));
    // Elements drawn on a level follow it vertically, but not horizontally.
    const bool staysBehind = behind && !moved.isMoved(behind->getId()) &&
                             asKindOf<const Level>(behind->getRefElem_()) && args.moveVector &&
                             std::abs(args.moveVector[2]) < kVecTolerance;
    // Tested before the plane's own motion: a plane selected together with its reference would
    // otherwise move twice, once by itself and once through FollowPlaneStep. The recursion passes
    // down the chain of planes, so it needs a chain without rings, which
    // replacePlaneRefPreservingTrf and repairRings see to.
    if ((!isFree && (isMoved(getRefElem_()) || isCarriedAlong(getRefElem_(), moved, args))) ||
        (behind && !staysBehind && behind->getMotion(moved, args) != Motion::Stays))
        return Motion::WithReference;
    return isMoved(this) && (isFree || (args.trf && isKeptInPlaceBy(*args.trf))) ? Motion::OfItsOwn : Motion::Stays;
}

Err SketchPlane::move(const double* vector, Arr<Atom>* atoms) {
    XYZ way(vector);
    // On a bound horizontal plane, (3,0,4) becomes (3,0,0). A move straight along the normal
    // becomes null and is still passed on, not refused.
    if (!planeRefCanMoveAlongNorm_())
        way -= vecDot(way, m_frame.getZ()) * m_frame.getZ();
    return transformPlane(Trf::translation(way), atoms);
}

Err SketchPlane::movePick(const double* vector, const Pick&, Arr<Atom>* atoms) { return move(vector, atoms); }

MoveHelper* SketchPlane::getMoveHelper() { return makeOnce<SketchPlaneMoveHelper>(m_oMoveHelper, this); }

const MoveHelper* SketchPlane::getMoveHelper() const { return const_cast<SketchPlane*>(this)->getMoveHelper(); }

FamilyHelper* SketchPlane::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* SketchPlane::getFamilyHelper() const { return SilentFamilyHelper::get(); }

Err SketchPlane::getPlaneFromGeomRef(const GeomRef&, Plane* plane, Arr<Atom>* parents) const {
    // A caller gets either the atom or the plane: if parents is given, plane isn't filled. The
    // reference isn't looked at, because the element has just one plane.
    if (parents)
        parents->push_back(atom_(getId()));
    else if (plane)
        getPlane(plane);
    return Err_Success;
}

void SketchPlane::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(atom_(getId()));
    Element::getAllAtoms(atoms);
}

void SketchPlane::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->push_back(new FollowPlaneStep(getId()));
    Element::getDetermRegenSteps(steps);
}

void SketchPlane::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                     DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    if (m_sketchId.isValid())
        parents->insert(m_sketchId);
    const ElementId ref = getRefElemId_();
    if (ref.isValid()) {
        // Elements drawn on a storey are deleted with it.
        const bool isOnStorey = !isInAFamily() && getDocument() && getDocument()->getElementAs<Level>(ref);
        // As a parent, the reference takes the plane with it when it is deleted. If it is merely
        // referenced, the plane can outlive it, and updateForDeletion sets it free.
        if (isOnStorey || (args && args->includesRequiredElements()))
            parents->insert(ref);
        else if (referenced)
            referenced->insert(ref);
    }
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void SketchPlane::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                    ADocument* doc) {
    // The id is read first, because becomeFree replaces the reference it comes from.
    if (const ElementId ref = getRefElemId_(); ref.isValid() && isDeleted(ref)) {
        becomeFree();
        m_deletedRefElemId = ref;
        markAtomTouched(AtomType::SketchPlane);  // before the next call, its elements belong to their level
    }
    Element::updateForDeletion(args, isDeleted, doc);
}

void SketchPlane::becomeFree() {
    preTouch();
    m_oPlaneRef = Owner<PlaneRef>(new DummyPlaneRef(m_frame));
    // With both frames equal, the plane stays in place and the step has nothing to follow. The
    // level is derived again only after this, because it depends on the new reference.
    m_refFrame = m_frame;
    storeFaceBox(this, Outline());
    updateAssocLevel();
    refile(this);
}

namespace {
const RegisterFailureDefinition kDefinition =
    defineFailure(CarrierFailures::LeftHanging, FailureSeverity::Warning, {"String_Kernova_LeftHanging", 60311});

// Reports lamps and signs whose ceiling or wall has been deleted. Rows have already deleted the components on their
// members.
void warnAboutLostCarriers(ADocument* doc) {
    // The ids are collected so that all these components share one message; none is posted if the
    // set stays empty.
    kvo::Set<ElementId> left;
    for (const auto& [id, carrier] : findElementsOfDeletedHosts(*doc))
        if (const auto* instance = doc->getElementAs<Instance>(id); instance && !instance->isInAFamily())
            left.insert(id);
    if (!left.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(CarrierFailures::LeftHanging, left)));
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutLostCarriers, RegisterSettledCheck::Changes::Nothing);
}  // namespace

// A plane on a face must not wait for the solid, because elements drawn in the plane may drive the solid's sketch. It
// checks the face after everything else has finished and, if needed, follows in another pass.
Err SketchPlane::finishOrGetParents(Arr<Atom>* parents) {
    const Element* ref = getRefElem_();
    // The check waits for the reference's last solid step, because the face may be missing or out
    // of place before it.
    if (parents && ref && ref->hasGeomSteps())
        parents->push_back(Atom(AtomType::GeomStep, ref->getId(), ref->getGeomSteps().lastBRepGStep()));
    Trf frame;
    if (!parents && ref && m_oPlaneRef->getFrame(getDocument(), &frame) != Err_Success) {
        if (!getRefHostOrLinkElemId_().isLinked())  // a face that is missing in a link may come back
            becomeFree();
    } else if (!parents && ref &&
               (!isSameFrame(frame, m_refFrame) ||
                !isSameBox(getFaceBox(*this), findFaceBox(getDocument(), *m_oPlaneRef, frame)))) {
        // Nothing is moved here. FollowPlaneStep takes over the new frame and box, so this
        // comparison comes out equal in the next pass unless the face has moved again.
        markAtomTouched(AtomType::SketchPlane);
    }
    return Element::finishOrGetParents(parents);
}

// ---- Finding a plane to share ---------------------------------------------------------------------------------------

ElementId chooseSketchPlane(ADocument* doc, int, ElementId, Owner<SketchPlane>& candidate, bool mayAdopt,
                            const Element* user, Arr<ElementId>* candidates) {
    if (!doc || !candidate)
        return ElementId();
    // An existing plane wins over the candidate, which then stays with the caller, as it does if
    // mayAdopt is false. Only adoption releases it to the document.
    const ElementId same = SketchPlaneIndex::get(doc)->findSame(*candidate, user ? user->getGroupId() : ElementId());
    if (same.isValid()) {
        if (candidates)
            candidates->push_back(same);
        return same;
    }
    return mayAdopt ? doc->addElement(candidate.release()) : ElementId();
}

Owner<SketchPlane> cloneSketchPlane(const SketchPlane* plane) {
    // The reference is copied because each plane owns its own. The clone has no sketch, keeps the
    // offset through the frame passed in, and isn't added to the document here.
    Owner<PlaneRef> ref = copyObject(plane->getRestrictedPlaneRefAccess().getPlaneRef());
    return Owner<SketchPlane>(new SketchPlane(plane->getDocument(), std::move(ref), ElementId(), &plane->getFrame()));
}

bool sketchPlanesAreSame(const SketchPlane* first, const SketchPlane* second, int option, bool* sameSense) {
    if (!first || !second)
        return false;
    const int parallel = vecsAreParallel(first->getZVector(), second->getZVector());
    if (sameSense)
        *sameSense = parallel == 1;
    if (option == 0)
        return first->getRefElemId_() == second->getRefElemId_() && isSameFrame(first->getFrame(), second->getFrame());
    // Options other than 0 ask only for a shared geometric plane, facing either way: a plane at
    // (5,5,0) with normal -z matches one at the origin with normal z, and sameSense is false.
    const double distance = vecDot(second->getOrigin() - first->getOrigin(), first->getZVector());
    return parallel != 0 && std::abs(distance) < kVecTolerance;
}
