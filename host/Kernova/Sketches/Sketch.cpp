/*
 * Holds the curves, points and dimensions of a sketch, keeps them in its plane and chains the
 * curves into loops for the forms made from them. Curves and points are linked both ways: the
 * sketch lists them by tag, and a cell on each names the sketch. The frame in which the curves
 * were last placed is stored, so a moved or exchanged plane is noticed by comparing frames, and
 * the curves follow later. Changes of the content or the plane touch atoms, and the regeneration
 * steps cover the plane, the curves and the loops. The methods call preTouch before they change a
 * stored field.
 */
#include "Kernova/Sketches/Sketch.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/SketchSteps.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <algorithm>

A_CLASS_DEF(SketchBase, Element, A_ABSTRACT)
A_FIELDS(SketchBase, 1, A_F(m_userId))
A_CLASS_DEF(Sketch, SketchBase, A_CREATE)
A_FIELDS(Sketch, 1, A_F(m_sketchPlaneId), A_F(m_curves), A_F(m_points), A_F(m_nextTag), A_F(m_dimIds), A_F(m_mayBeOpen),
         A_F(m_curveFrame), A_F(m_placeFrame), A_F(m_wayInPlane), A_F_OPT(m_loops, 1, 0, 0), A_F(m_resultNorm),
         A_F(m_resultGood))
A_CLASS_DEF(SketchMembership, Cell, A_CREATE)
A_FIELDS(SketchMembership, 1, A_F(m_sketchId))
A_CLASS_DEF(Path3dMembership, Cell, A_CREATE)
A_FIELDS(Path3dMembership, 1, A_F(m_pathId))

namespace {
constexpr int kMaxCurvesForAutodim = 1000;

// A copied curve or dimension still refers to the original's sketch. If the sketch wasn't copied, the copy is added to
// it. A copied sketch must also find its own dimensions, because it lists those of its original.
void takeInCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
    bool anySketch = false;
    for (ElementId id : copies) {
        Element* copy = doc->getElement(id);
        anySketch |= asKindOf<Sketch>(copy) || asKindOf<Dimension>(copy);
        // The cell of a copied curve already names a sketch, but that sketch's map lacks the new
        // ID. absorbCurveElem recognizes this case and lists the curve under a new tag.
        if (auto* curve = asKindOf<CurveElem>(copy))
            if (Sketch* sketch = curve->getSketchAny())
                sketch->absorbCurveElem(curve);
    }
    // The pass over all dimensions of the document is needed only if a sketch or a dimension was
    // copied.
    if (!anySketch)
        return;
    for (ElementId id : doc->getElementTable().getIds(Dimension::s_GetARunTimeClass())) {
        Sketch* sketch = doc->getElementAs<Dimension>(id)->getSketchAny();
        // One pass covers both cases: a copied dimension joins the sketch it names, and a copied
        // sketch gets the dimensions that name it. Those already listed are ignored by
        // addDimension.
        if (sketch && (copies.count(id) || copies.count(sketch->getId())))
            sketch->addDimension(id);
    }
}
const RegisterCopyRepair kTakeInCopies(takeInCopies);

template <class Membership>
const Membership* findMembership(const Element* element) {
    // Cells are found by sort key, and an empty range means no membership. Only the first cell is
    // read, which relies on an element having no more than one membership of a kind.
    const CellList& cells = element->getCells();
    int begin = 0, end = 0;
    cells.getBeginAndEnd(Membership::kSortKey, &begin, &end);
    return begin < end ? asKindOf<Membership>(cells.getCellByIndex(begin)) : nullptr;
}
}  // namespace

ElementId SketchMembership::getSketchIdOf(const Element* element) {
    const auto* cell = findMembership<SketchMembership>(element);
    return cell ? cell->getSketchId() : ElementId();
}

ElementId Path3dMembership::getPathIdOf(const Element* element) {
    const auto* cell = findMembership<Path3dMembership>(element);
    return cell ? cell->getPathId() : ElementId();
}

Element* SketchBase::getUser() const { return getDocument() ? getDocument()->getElement(m_userId) : nullptr; }

void SketchBase::setUser(ElementId user) {
    if (user == m_userId)
        return;
    preTouch();
    m_userId = user;
}

// ---- Sketch ---------------------------------------------------------------------------------------------------------

Sketch::Sketch() = default;

// Starts with the plane's current frame. With any other frame, followPlane would take the
// difference for a motion and shift the first curves.
Sketch::Sketch(ADocument* doc, ElementId sketchPlane) : SketchBase(doc), m_sketchPlaneId(sketchPlane) {
    if (const SketchPlane* plane = getSketchPlane())
        m_curveFrame = plane->getFrame();
}

Sketch::~Sketch() = default;

// The atoms are built from the ID alone, so a dependent can name them without having the sketch at
// hand.
Atom Sketch::getResultAtom(ElementId sketch) { return Atom(AtomType::SketchResult, sketch); }
Atom Sketch::getAbsorbedCurvesAtom(ElementId sketch) { return Atom(AtomType::SketchAbsorbedCurves, sketch); }
Atom Sketch::getPlaneModifiedAtom(ElementId sketch) { return Atom(AtomType::SketchPlaneModified, sketch); }
Atom Sketch::atom() const { return Atom(AtomType::Finish, getId()); }

SketchPlane* Sketch::getSketchPlane() const {
    return getDocument() ? getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId) : nullptr;
}

void Sketch::setSketchPlaneId(ElementId sketchPlane) {
    if (sketchPlane == m_sketchPlaneId)
        return;
    preTouch();
    // The curves don't move here. m_curveFrame keeps the old frame, and followPlane later applies
    // the difference to the curves and dimensions.
    m_sketchPlaneId = sketchPlane;
    if (getId().isValid())
        getDocument()->markAtomTouched(getPlaneModifiedAtom(getId()));
}

Trf Sketch::getMotionInPlane() const {
    const SketchPlane* plane = getSketchPlane();
    // m_wayInPlane is in the plane's coordinates, so it is converted to the document's. If the
    // plane's X axis points along the document's Y, a way of (2, 0, 0) becomes a shift by (0, 2,
    // 0).
    return plane ? plane->getFrame() * m_wayInPlane * plane->getFrame().invert() : Trf();
}

XYZ Sketch::getNorm() const {
    const SketchPlane* plane = getSketchPlane();
    // Without a plane, the normal is that of the frame in which the curves were last placed.
    return plane ? plane->getZVector() : m_curveFrame.getZ();
}

// ---- Curves ---------------------------------------------------------------------------------------------------------

CurveElem* Sketch::addCurve(Owner<GCurve> curve) {
    // Null has two causes, a refused change of the outline or a curve that CurveElem::create
    // rejects. The sketch lists no new curve in either case.
    if (isUsed() && refuseOwnOutline(*this))
        return nullptr;
    CurveElem* element = CurveElem::create(getDocument(), std::move(curve), m_sketchPlaneId, CurveElem::Type::Model);
    if (element)
        absorbCurveElem(element);
    return element;
}

Err Sketch::absorbCurveElem(CurveElem* curve) {
    // There are four cases. A curve that is already listed changes nothing, and one of another
    // sketch is refused. A free curve is listed and gets a cell, while a curve whose cell names
    // this sketch but which isn't listed, such as a copy, is only listed.
    const ElementId sketch = curve->getSketchAnyId();
    if (sketch == getId() && getTagOfCurveElement(curve->getId()) >= 0)
        return Err_Success;
    if (sketch.isValid() && sketch != getId())
        return Err_InvalidInput;
    preTouch();
    // Curves and points draw their tags from one counter, which isn't set back when an element is
    // removed. A tag therefore never passes from one element to another, and the curves in the
    // loops can be traced by it.
    m_curves.emplace(m_nextTag++, curve->getId());
    if (!sketch.isValid())
        curve->addCell(new SketchMembership(getId()));
    getDocument()->markAtomTouched(getAbsorbedCurvesAtom(getId()));
    return Err_Success;
}

Err Sketch::absorbPointElem(PointElement* point) {
    const ElementId sketch = point->getSketchAnyId();
    if (sketch.isValid())
        return sketch == getId() ? Err_Success : Err_InvalidInput;
    preTouch();
    m_points.emplace(m_nextTag++, point->getId());
    point->addCell(new SketchMembership(getId()));
    getDocument()->markAtomTouched(getAbsorbedCurvesAtom(getId()));
    return Err_Success;
}

ElementId Sketch::getCurveElemId(int index) const {
    if (index < 0 || index >= getNumCurveElems())
        return ElementId();
    // The index is a position in the map and not a tag: if the map holds the tags 3, 5 and 8 in
    // this order, index 1 gives the curve with tag 5. Removing a curve shifts the indices of those
    // after it.
    return std::next(m_curves.begin(), index)->second;
}

CurveElem* Sketch::getCurveElem(int index) const {
    return getDocument()->getElementAs<CurveElem>(getCurveElemId(index));
}

std::vector<ElementId> Sketch::getDimIds() const {
    // The stored list can contain dimensions of the original after copying, or ones that are gone.
    // Only those that exist and name this sketch themselves are returned, so callers should use
    // this list instead of m_dimIds.
    std::vector<ElementId> own;
    own.reserve(m_dimIds.size());
    for (ElementId id : m_dimIds)
        if (const auto* dimension = getDocument()->getElementAs<Dimension>(id))
            if (dimension->getSketchAnyId() == getId())
                own.push_back(id);
    return own;
}

kvo::Set<ElementId> Sketch::getElems() const {
    const std::vector<ElementId> dims = getDimIds();
    kvo::Set<ElementId> ids(dims.begin(), dims.end());
    for (const auto* map : {&m_curves, &m_points})
        for (const auto& [tag, id] : *map)
            ids.insert(id);
    return ids;
}

ElementId Sketch::getCurveElementIdFromTag(int tag) const {
    const auto found = m_curves.find(tag);
    return found == m_curves.end() ? ElementId() : found->second;
}

int Sketch::getTagOfCurveElement(ElementId curve) const {
    // Searches all curves, because the map is ordered for access by tag. Callers test for a
    // negative result to tell that an element isn't a curve of the sketch.
    for (const auto& [tag, id] : m_curves)
        if (id == curve)
            return tag;
    return -1;
}

void Sketch::appendElemIds(Arr<ElementId>* ids, bool withWeak) const {
    for (const auto& [tag, id] : m_curves)
        ids->push_back(id);
    if (withWeak)
        appendDimIds(ids);
}

void Sketch::appendDimIds(Arr<ElementId>* dims) const {
    for (ElementId id : getDimIds())
        dims->push_back(id);
}

void Sketch::appendCLineIds(Arr<ElementId>*) const {}  // construction lines are not supported

bool Sketch::isTooLargeForAutodim(int* count) const {
    if (count)
        *count = getNumCurveElems();
    // Exactly 1000 curves are still accepted, and 1001 are too many. The count is filled in either
    // way.
    return getNumCurveElems() > kMaxCurvesForAutodim;
}

void Sketch::addDimension(ElementId dimension) {
    if (m_dimIds.count(dimension))
        return;
    preTouch();
    m_dimIds.insert(dimension);
    // Dimensions share the atom of the absorbed curves, so a new one counts as a change of the
    // content.
    getDocument()->markAtomTouched(getAbsorbedCurvesAtom(getId()));
}

void Sketch::removeDimension(ElementId dimension) {
    preTouch();
    m_dimIds.erase(dimension);
}

// ---- The result -----------------------------------------------------------------------------------------------------

Err Sketch::computeCurveLoops(OwnerArr<CurveLoop>* loops) const {
    // The curves are copied because each gets its tag, which must not be set on the curve of the
    // element. The first array owns the copies until the end of the call, and the second lists
    // them for the loop builder.
    OwnerArr<GCurve> copies;
    Arr<const GCurve*> curves;
    for (const auto& [tag, id] : m_curves) {
        const auto* element = getDocument()->getElementAs<CurveElem>(id);
        if (!element || !element->getCurve())
            continue;
        Owner<GCurve> curve = element->getCurve()->copy();
        curve->setTag(tag);
        curves.push_back(curve.get());
        copies.append(std::move(curve));
    }
    // Without a usable curve the call fails before the output is cleared, so the caller's loops
    // stay as they were.
    if (curves.empty())
        return Err_Failure;
    loops->clear();
    Err err = getCurveLoopsFromCurvesOLD(curves, loops, TessEpsCntrl(), true);
    // Checking the loops and flipping them to suit the normal is skipped if the sketch may be
    // open.
    if (err == Err_Success && !m_mayBeOpen)
        err = checkAndFlipCurveLoops(loops, getNorm());
    return err;
}

void Sketch::setMayBeOpen(bool mayBeOpen) {
    if (mayBeOpen == m_mayBeOpen)
        return;
    preTouch();
    m_mayBeOpen = mayBeOpen;
    getDocument()->markAtomTouched(getAbsorbedCurvesAtom(getId()));
}

// The measuring directions of dimensions rotate with the curves.
void Sketch::transformDimensions(const Trf& motion) {
    for (ElementId id : getDimIds())
        if (auto* dimension = getDocument()->getElementAs<Dimension>(id))
            dimension->transformDimension(motion, nullptr);
}

// A copy recreated from its original is in the original's plane again, but still owns the plane that it was given.
static SketchPlane* findOwnFreePlane(const Sketch& sketch) {
    // Planes that can't move along their normal are passed over, because takeOwnPlane has to bring
    // the plane to a given frame.
    for (SketchPlane* plane : getOwnPlanes(sketch))
        if (plane->planeRefCanMoveAlongNorm_())
            return plane;
    return nullptr;
}

Err Sketch::transformSketch(const Trf& trf, Arr<Atom>* atoms) {
    SketchPlane* plane = getSketchPlane();
    if (!plane)
        return Err_Failure;
    // With a list of atoms the sketch only reports what the move would touch. Without one it
    // really moves, and the curves must first catch up with the plane. Otherwise an earlier motion
    // of the plane would be applied after this one, in the wrong order.
    if (!atoms)
        followPlane();
    // If the transform keeps the plane in place, the curves and points move within it one by one.
    // Otherwise the plane is exchanged or moved and they follow it.
    if (plane->isKeptInPlaceBy(trf)) {
        for (const auto& [tag, id] : m_curves)
            if (auto* curve = getDocument()->getElementAs<CurveElem>(id))
                if (const Err err = curve->transformCurve(trf, atoms))
                    return err;
        for (const auto& [tag, id] : m_points)
            if (auto* point = getDocument()->getElementAs<PointElement>(id))
                if (const Err err = point->getMoveHelper()->transform(trf, atoms))
                    return err;
        if (atoms) {
            atoms->push_back(getPlaneModifiedAtom(getId()));
            return Err_Success;
        }
        transformDimensions(trf);
        // The plane's frame is unchanged by this motion and can't reveal it later, so the motion
        // is recorded.
        noteMotion(trf);
        getDocument()->markAtomTouched(getPlaneModifiedAtom(getId()));
        return Err_Success;
    }
    if (trf.det() < 0) {  // mirror within the plane first, then move with the plane
        Trf mirror;
        mirror.setMirrorTrf(plane->getFrame().getOrigin(), plane->getFrame().getX());
        const Err err = transformSketch(mirror, atoms);
        // A mirror undoes itself, so applying it and then trf * mirror amounts to trf. The product
        // of two mirroring transforms has a positive determinant, so the second call doesn't get
        // here again. For a plane at z 3 mirrored at z 0, the second call is a rotation that takes
        // it to z -3.
        return err ? err : transformSketch(trf * mirror, atoms);
    }
    // Only the plane changes here. The curves still stand in m_curveFrame and are moved by
    // followPlane.
    if (atoms)
        atoms->push_back(getPlaneModifiedAtom(getId()));
    else
        takeOwnPlane(trf * plane->getFrame());
    return Err_Success;
}

void Sketch::takeOwnPlane(const Trf& frame) {
    SketchPlane* own = findOwnFreePlane(*this);
    // The product takes the plane from its own frame to the wanted one: from an origin at z 2 to
    // one at z 5, it is a shift by 3. If the sketch already uses this plane, setSketchPlaneId then
    // has nothing to do.
    if (own)
        own->transformPlane(frame * own->getFrame().invert(), nullptr);
    // A new plane gets the sketch's ID, which ties it to this sketch. getOwnPlanes can then offer
    // it for reuse at the next move.
    setSketchPlaneId(own ? own->getId()
                         : getDocument()->addElement(
                               new SketchPlane(getDocument(), Owner<PlaneRef>(new DummyPlaneRef(frame)), getId())));
}

// A plane created for a sketch moves and is deleted with it. Copies must leave the plane, or they would be deleted,
// too.
void Sketch::detachFromOriginalPlanes(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies) {
        auto* copy = doc->getElementAs<Sketch>(id);
        const SketchPlane* plane = copy ? copy->getSketchPlane() : nullptr;
        // Planes that belong to no sketch may be shared and are kept. So is a plane that already
        // belongs to the copy.
        if (!plane || !plane->getSketchId_().isValid() || plane->getSketchId_() == id)
            continue;
        // The new plane takes the same frame as the old one, so the curves of the copy don't move.
        // A plane on a level can't be replaced like this, and the copy is put on that level
        // instead.
        if (plane->planeRefCanMoveAlongNorm_())
            copy->takeOwnPlane(plane->getFrame());
        else if (const auto* level = doc->getElementAs<Level>(plane->getRefElemId_()))
            putSketchOnLevel(copy, *level, plane->getFrame());
    }
}
static const RegisterCopyRepair kDetachFromOriginalPlanes(Sketch::detachFromOriginalPlanes);

void Sketch::countPlacesFrom(const XYZ& point) {
    preTouch();
    m_placeFrame.setOrigin(point);
}
void Sketch::countPlacesFrom(const Trf& frame) {
    // A frame that is equal within the tolerance is dropped, so rounding differences don't touch
    // the atom.
    if (frame.isEqual(m_placeFrame, kVecTolerance))
        return;
    preTouch();
    m_placeFrame = frame;
    getDocument()->markAtomTouched(getPlaneModifiedAtom(getId()));
}

void Sketch::noteMotion(const Trf& trf) {
    // The sketch must have a plane here, which transformSketch has checked.
    const Trf frame = getSketchPlane()->getFrame();
    preTouch();
    m_placeFrame = trf * m_placeFrame;
    // The motion is converted to the plane's coordinates and applied after the earlier ones. If
    // the plane's X axis points along the document's Y, a shift by (0, 4, 0) becomes (4, 0, 0),
    // and an earlier way of (1, 0, 0) grows to (5, 0, 0).
    m_wayInPlane = frame.invert() * trf * frame * m_wayInPlane;
}

bool Sketch::isMovedIndirectly(const MovePickPredicate& moved, const SuppressGenTrfArgs& args) const {
    const SketchPlane* plane = getSketchPlane();
    const Element* user = getUser();
    // Either cause is enough: the plane moves, or the user of the sketch does. A user that is
    // locked by an element doesn't count.
    return (plane && plane->getMotion(moved, args) != SketchPlane::Motion::Stays) ||
           (user && moved.isMoved(user->getId()) && !user->isLockedByElement());
}

// Moves the curves and dimensions with the sketch plane.
void Sketch::followPlane() {
    const SketchPlane* plane = getSketchPlane();
    // Equal frames mean that the curves are already in place, so repeated calls do nothing.
    if (!plane || plane->getFrame().isEqual(m_curveFrame, kVecTolerance))
        return;
    // Maps the frame in which the curves stand to the current one. If the plane rose from z 0 to z
    // 3, this is a shift by 3.
    const Trf motion = plane->getFrame() * m_curveFrame.invert();
    preTouch();
    m_curveFrame = plane->getFrame();
    // The place frame is in the document's coordinates and has to move along. m_wayInPlane is
    // relative to the plane and stays valid.
    m_placeFrame = motion * m_placeFrame;
    for (const auto& [tag, id] : m_curves)
        if (auto* curve = getDocument()->getElementAs<CurveElem>(id)) {
            // getCurve gives read access only, so a copy is transformed and handed back.
            // placeBySketch notifies nothing outside, which lets this run during regeneration.
            Owner<GCurve> moved = curve->getCurve()->copy();
            moved->transform(motion);
            curve->placeBySketch(std::move(moved));
        }
    for (const auto& [tag, id] : m_points)
        if (auto* point = getDocument()->getElementAs<PointElement>(id))
            point->placeBySketch(motion.mapPoint(point->getPosition()));
    transformDimensions(motion);
}

Err Sketch::placeCurves(const kvo::Set<Atom>&) {
    // The set of touched atoms isn't needed, because the comparison of frames shows whether the
    // plane has moved.
    followPlane();
    return Err_Success;
}

static bool areSameLoops(const OwnerArr<CurveLoop>& some, const OwnerArr<CurveLoop>& others) {
    // The ends are compared exactly, without a tolerance, so that even a tiny shift reaches the
    // forms.
    const auto endsAlike = [](const GCurve* one, const GCurve* other) {
        return one->getEnd(0) == other->getEnd(0) && one->getEnd(1) == other->getEnd(1);
    };
    // Most different loops differ at their ends; comparing these first is faster than comparing the texts.
    for (int i = 0; i < some.size() && i < others.size(); ++i)
        if (!std::equal(some[i]->begin(), some[i]->end(), others[i]->begin(), others[i]->end(), endsAlike))
            return false;
    // Equal ends don't prove equal curves, since two arcs between the same points can bulge
    // differently. The texts decide this, and the sizes catch loops that the first pass didn't
    // reach.
    ObjectWriter one, other;
    bool areSame = some.size() == others.size();
    for (int i = 0; i < some.size() && areSame; ++i)
        areSame = one.write(*some[i]) == other.write(*others[i]);
    return areSame;
}

// If the loops haven't changed, the forms that depend on them aren't regenerated.
Err Sketch::updateResult() {
    OwnerArr<CurveLoop> loops;
    const Err err = computeCurveLoops(&loops);
    // The last result must have been good, because m_loops keeps older loops after a failure.
    // Loops that return to their old shape after an error are therefore stored again.
    if (err == Err_Success && m_resultGood && vecDist(m_resultNorm, getNorm()) == 0 && areSameLoops(m_loops, loops))
        return Err_Success;
    preTouch();
    m_resultGood = err == Err_Success;
    // After a failure the last good loops and their normal stay, and only m_resultGood tells that
    // they are out of date.
    if (!m_resultGood)
        return err;
    m_loops = std::move(loops);
    m_resultNorm = getNorm();
    return Err_Success;
}

// ---- Element --------------------------------------------------------------------------------------------------------

void Sketch::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(getPlaneModifiedAtom(getId()));
    atoms->push_back(getAbsorbedCurvesAtom(getId()));
    atoms->push_back(getResultAtom(getId()));
    Element::getAllAtoms(atoms);
}

void Sketch::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    // The steps build on each other: the loops are chained from curves that must already stand in
    // the current plane.
    steps->push_back(new SketchPlaneModifiedStep(getId()));
    steps->push_back(new PlaceSketchCurvesStep(getId()));
    steps->push_back(new SketchResultStep(getId()));
    Element::getDetermRegenSteps(steps);
}

void Sketch::addPlacementParents(const ControlledConstDocAccess&, Arr<Atom>* parents) const {
    parents->push_back(getPlaneModifiedAtom(getId()));
    for (const auto& [tag, id] : m_curves) {
        // Both ends are listed besides the curve itself, so the placement also depends on changes
        // that are noted only for one end.
        parents->push_back(Atom(AtomType::Curve, id));
        parents->push_back(Atom(AtomType::CurveEnd, id, 0));
        parents->push_back(Atom(AtomType::CurveEnd, id, 1));
    }
    for (const auto& [tag, id] : m_points)
        parents->push_back(Atom(AtomType::PointPosition, id));
}

// The content of a copied sketch. Dimensions to elements that aren't copied stay behind, because they would hold the
// copy in the old position.
static kvo::Set<ElementId> getElemsOfCopy(const Sketch& sketch, const kvo::Set<ElementId>& copied) {
    kvo::Set<ElementId> drawn;
    for (const auto* map : {&sketch.getCurveMap(), &sketch.getPointMap()})
        for (const auto& [tag, id] : *map)
            drawn.insert(id);
    // Dimensions are added to this second set, while the first stays limited to curves and points
    // for the tests below.
    kvo::Set<ElementId> own = drawn;
    for (const ElementId id : sketch.getDimIds()) {
        const ADocument* doc = sketch.getDocument();
        const auto* dimension = doc ? doc->getElementAs<Dimension>(id) : nullptr;
        ElementEvaluator evaluator(dimension);
        bool isInside = dimension != nullptr;
        for (int i = 0; isInside && i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            // Each witness reference must lead to the drawn content or to an element that is
            // copied, too. One without a geometric reference keeps the dimension out, as does one
            // to a plane that stays behind.
            isInside = gref && (drawn.count(gref->getElementId()) || copied.count(gref->getElementId()));
        }
        if (isInside)
            own.insert(id);
    }
    return own;
}

void Sketch::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                kvo::Set<ElementId>* referenced) const {
    // The sketch depends on its user and its plane, and is deleted with either of them.
    if (isUsed())
        parents->insert(getUserId());
    if (m_sketchPlaneId.isValid())
        parents->insert(m_sketchPlaneId);
    // If required elements are asked for, the curves, the points and the dimensions between them
    // count as parents. Otherwise the whole content is only reported as referenced, and
    // updateForDeletion takes deleted members off the lists.
    if (args && args->includesRequiredElements()) {
        const kvo::Set<ElementId> own = getElemsOfCopy(*this, {});
        parents->insert(own.begin(), own.end());
    } else if (referenced) {
        const kvo::Set<ElementId> all = getElems();
        referenced->insert(all.begin(), all.end());
    }
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void Sketch::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                               ADocument* doc) {
    for (auto* map : {&m_curves, &m_points}) {
        // The loop runs over a copy, because erasing from the map would invalidate the iterator in
        // use. The dimensions below are handled in the same way.
        const kvo::Map<int, ElementId> before = *map;
        for (const auto& [tag, id] : before)
            if (isDeleted(id)) {
                preTouch();
                map->erase(tag);
                // Touched only if something was removed, so deleting unrelated elements doesn't
                // rebuild the loops.
                doc->markAtomTouched(getAbsorbedCurvesAtom(getId()));
            }
    }
    const kvo::Set<ElementId> dims = m_dimIds;
    for (ElementId id : dims)
        if (isDeleted(id)) {
            preTouch();
            m_dimIds.erase(id);
            doc->markAtomTouched(getAbsorbedCurvesAtom(getId()));
        }
    Element::updateForDeletion(args, isDeleted, doc);
}

void Sketch::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                             const kvo::Set<ElementId>& copied) const {
    // The elements copied along are passed on, so a dimension to one of them comes with the
    // sketch, while getElemsOfCopy leaves out those that lead elsewhere.
    const kvo::Set<ElementId> own = getElemsOfCopy(*this, copied);
    children->insert(own.begin(), own.end());
    const SketchPlane* plane = getSketchPlane();
    // A plane that belongs to this sketch is copied with it, so that the copy can have a plane of
    // its own.
    if (plane && plane->getSketchId_() == getId())
        children->insert(plane->getId());
    addCopiedPlane(plane, copied, children);
    SketchBase::addCopyChildren(args, children, copied);
}

FamilyHelper* Sketch::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* Sketch::getFamilyHelper() const { return SilentFamilyHelper::get(); }
