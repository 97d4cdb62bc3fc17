/*
 * Moves, rotates and mirrors single elements and whole selections. The defaults of MoveHelper end
 * in Element::move() with the origin of the transform. The functions for selections share one
 * path: each adds the elements from withPlacingElements(), wraps its own call to the helper in a
 * lambda and passes it through moveAllOrNone() to transformAll(), for mirroring by way of
 * mirrorAll(). There, transformEach() runs for the selection and then for its annotations, and
 * findRole() decides which elements get the transform. If atoms are requested, preparing,
 * unjoining and refusing are left out.
 */
#include "TovelDB/Helpers/MoveHelper.h"

#include "Formex/Plane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/NotedElements.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Refusal.h"

#include <cmath>
#include <vector>

#define A_SOURCE "TovelDB\\MoveHelper"

MoveHelper::~MoveHelper() = default;

// By default, elements only support translation, so only the origin is moved.
Err MoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    // The empty set means that genericTrfImpl() learns nothing about what else moves. Callers that
    // know it use _transformWithIdsInternal() instead.
    return genericTrfImpl(trf, PickIsMemberOfElementIdSet(kvo::Set<ElementId>()), atoms);
}

// The ids are dropped here. A helper whose result depends on what else moves has to override this
// method.
Err MoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>&, Arr<Atom>* atoms) {
    return transform(trf, atoms);
}

Err MoveHelper::rotate(const GLine* axis, double angle, Arr<Atom>* atoms) {
    Trf turn;
    turn.setToRotationAtPoint(axis->getOrigin(), axis->getDirection(), angle);
    return transform(turn, atoms);
}

Err MoveHelper::rotatePick(const GLine* axis, double angle, const Pick*, Arr<Atom>* atoms) {
    return rotate(axis, angle, atoms);
}

Err MoveHelper::rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>&, Arr<Atom>* atoms) {
    return rotate(axis, angle, atoms);
}

Err MoveHelper::mirror(const Plane* plane, const Arr<ElementId>&, Arr<Atom>* atoms) {
    Trf mirrored;
    mirrored.setMirrorTrf(plane->getOrigin(), plane->getNorm());
    return transform(mirrored, atoms);
}

void MoveHelper::addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const {
    // The vector is zero because only the atoms that movePick() adds for the pick are of interest.
    const double nowhere[3] = {0.0, 0.0, 0.0};
    if (m_element)
        m_element->movePick(nowhere, pick, atoms);
}

bool MoveHelper::getMoveConstraintGeometry(const Pick*, Owner<AObject>*, double*, bool*) const { return false; }
// False means that nothing else moves the element, so findRole() may let it move by itself.
bool MoveHelper::shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate&, SuppressGenTrfArgs*) const {
    return false;
}

Err MoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) {
    const XYZ shift = trf.getOrigin();
    const double vector[3] = {shift.x, shift.y, shift.z};
    return m_element ? m_element->move(vector, atoms) : Err_Failure;
}

Err _transformWithIdsInternal(Element* element, const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    // Skips transformWithIds() and transform(), so that the helper gets the predicate itself and
    // not a set of ids.
    return element->getMoveHelper()->genericTrfImpl(trf, moved, atoms);
}

// ---- Selections --------------------------------------------------------------------------------------------------

namespace {

// Requests new automatic dimensions for moved sketches.
void markMovedSketches(ADocument* doc, const kvo::Set<ElementId>& ids) {
    // Collected by family first, so that a family gets one call with all its moved members, not
    // one for each of them.
    kvo::Map<ElementId, Arr<ElementId>> byFamily;
    for (ElementId id : ids)
        if (const Element* element = doc->getElement(id); element && element->getFamilyId().isValid())
            byFamily[element->getFamilyId()].append(id);
    for (const auto& [familyId, members] : byFamily)
        if (auto* family = doc->getElementAs<FamilyBase>(familyId))
            family->markMovedSketchesForAutodim(doc, members);
}

constexpr FailureDefinitionId kCopyFollows{"F01D9526-79AB-41F7-9F43-44DBC2DF1313"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kCopyFollows, FailureSeverity::Error, {"String_Replico_CopyFollows", 60604});

// Whether the part moves with its component, or with the component's host.
bool followsSuperComponent(const Element& part, const MovePickPredicate& moved, const SuppressGenTrfArgs& args) {
    return isAnySuperComponent(part, [&](const Element& whole) {
        XYZ vector = args.moveVector ? XYZ(args.moveVector) : XYZ();  // a copy, because the component may change it
        SuppressGenTrfArgs own = args;
        own.moveVector = args.moveVector ? vector.data() : nullptr;
        // The order matters: shouldSuppressGenTrf() may change the vector through `own` before
        // vecIsNull() reads it. If it turns (0, 0, 5) into (0, 0, 0), the component has nothing
        // left to move by itself, and its part follows it.
        return moved.isMoved(whole.getId()) || whole.getMoveHelper()->shouldSuppressGenTrf(nullptr, moved, &own) ||
               (args.moveVector && vecIsNull(vector));  // moved by its level
    });
}

// How an element takes part when a selection is moved.
enum class Role { Moves, FollowsOther, StaysBehind, PartAlone };

// The element may modify the vector in `own`.
Role findRole(const Element& element, const Pick& whole, const MovePickPredicate& moved, const SuppressGenTrfArgs& args,
              SuppressGenTrfArgs* own) {
    // Checked first, so that a pinned element or a member of a closed group is taken out of the
    // selection even if something else would carry it.
    if (isHeldInPlace(element))
        return Role::StaysBehind;
    const MoveHelper* helper = element.getMoveHelper();
    const bool isOfWhole = isPart(element);
    // This call may also change the vector in `own`, which the caller then uses for the transform.
    // It is therefore needed even for elements that turn out to move by themselves.
    if (helper->shouldSuppressGenTrf(nullptr, moved, own) || (isOfWhole && followsSuperComponent(element, moved, args)))
        return Role::FollowsOther;
    // None of its components moves, so the part can't go either. transformEach() collects such
    // parts for refusePartsAlone().
    if (isOfWhole)
        return Role::PartAlone;
    const bool mayBeMirrored = !args.isMirror || helper->canMirror() || helper->canMirrorDespiteRestrictions();
    return mayBeMirrored && helper->canMovePickImpl(whole) && !helper->isPickFixed(whole) ? Role::Moves
                                                                                          : Role::StaysBehind;
}

// Lets go of elements that were joined to this one, or to members of a group, but didn't move with it.
void finishMove(ADocument* doc, Element* element, const Trf& trf, const MovePickPredicate& moved) {
    MoveHelper* helper = element->getMoveHelper();
    helper->unjoinStationaryElements(trf, moved);
    // If the element is a group, its members were moved with it and may have joins of their own.
    // The element itself is skipped, because the line above has dealt with it.
    for (const ElementId member : withMembersOfGroups(doc, {element->getId()}))
        if (Element* inGroup = member == element->getId() ? nullptr : doc->getElement(member))
            inGroup->getMoveHelper()->unjoinStationaryElements(trf, moved);
    bool changed = false;
    helper->updateAfterMove(doc, nullptr, element->getOwnerDBViewId(), &changed);
}

// Removes the ids of elements that stay in place.
template <class Transform>
Err transformEach(ADocument* doc, kvo::Set<ElementId>* idsToMove, SuppressGenTrfArgs args, const Trf& trf,
                  const Arr<Atom>* atoms, const Transform& transform, const MovePickPredicate* alsoMoved) {
    // NaN or infinite values are rejected before anything is changed. One NaN coordinate is enough
    // to make the length NaN.
    if (!std::isfinite(trf.det()) || !std::isfinite(vecLength(trf.getOrigin())))
        return Err_InvalidInput;
    args.trf = &trf;
    // May add ids to the caller's set, so it has to run before the set is copied:
    // refuseCopyOfArray() looks for the array of a copy in `ids`.
    DLLAccess_Replico::getInstance().addArraysOf(doc, idsToMove);
    // The loops run over this copy, because ids are erased from *idsToMove on the way.
    const kvo::Set<ElementId> ids = *idsToMove;
    // Stays empty if the caller brings its own predicate. Otherwise, members count as moved when
    // their group is.
    const kvo::Set<ElementId> all = alsoMoved ? kvo::Set<ElementId>() : withMembersOfGroups(doc, ids);
    const PickIsMemberOfElementIdSet areAll(all);
    const MovePickPredicate& moved = alsoMoved ? *alsoMoved : areAll;
    // `picks` only points to the picks that `owned` keeps alive. Both are filled before the first
    // element moves, so that each preMoveUpdate() gets the picks of the whole selection.
    OwnerArr<Pick> owned;
    Arr<Pick*> picks;
    for (ElementId id : ids)
        if (const Element* element = doc->getElement(id)) {
            owned.append(new Pick(element->getWholeElementPick()));
            picks.push_back(owned.back());
        }
    bool isAnyMoved = false, isAnyLeftOut = false;
    kvo::Set<ElementId> partsAlone;
    for (ElementId id : ids) {
        Element* element = doc->getElement(id);
        if (!element)
            continue;
        // Each element starts with a fresh copy of the vector, because its helper may change it.
        // If one helper reduces (3, 0, 2) to (3, 0, 0), that element is transformed and unjoined
        // with (3, 0, 0), while the next one starts with (3, 0, 2) again.
        double vector[3] = {0.0, 0.0, 0.0};
        SuppressGenTrfArgs own = args;
        if (args.moveVector) {
            std::copy_n(args.moveVector, 3, vector);
            own.moveVector = vector;
        }
        const Pick whole = element->getWholeElementPick();
        const Role role = findRole(*element, whole, moved, args, &own);
        // The id stays in *idsToMove, so that annotations can follow this element, too. It counts
        // neither as moved nor as left out.
        if (role == Role::FollowsOther)
            continue;
        // Kept by all roles but Moves, so that elements which stay are treated below like those
        // whose transform isn't applicable.
        Err result = Err_NotApplicable;
        if (role == Role::Moves) {
            // One copy from an array that doesn't move along stops the whole selection, not just
            // itself.
            if (const Err refused = atoms ? Err_Success : refuseCopyOfArray(*element, ids))
                return refused;
            // Has to come before the transform, while the element is still in its old place.
            if (!atoms)
                element->getMoveHelper()->preMoveUpdate(doc, picks, &ids, whole);
            result = transform(*element, own);
        }
        if (result == Err_NotApplicable) {
            if (role == Role::PartAlone)
                partsAlone.insert(id);
            isAnyLeftOut = true;
            idsToMove->erase(id);
            continue;
        }
        // Elements earlier in the loop have already moved at this point, which is why selections
        // run inside moveAllOrNone().
        if (result != Err_Success)
            return result;
        isAnyMoved = true;
        if (atoms)
            continue;
        // Joins have to be compared with the way this element really went, so its own vector
        // replaces the common one. Without a vector, as for a mirror, the transform applies
        // unchanged.
        Trf ownTrf = trf;
        if (own.moveVector)
            ownTrf.setOrigin(XYZ(own.moveVector));
        finishMove(doc, element, ownTrf, moved);
    }
    if (!atoms) {
        markMovedSketches(doc, ids);
        refusePartsAlone(doc, partsAlone);
    }
    // One moved and two pinned elements give success, three pinned ones Err_NotApplicable. An
    // empty selection, or one whose elements all follow others, is a success as well.
    return isAnyLeftOut && !isAnyMoved ? Err_NotApplicable : Err_Success;
}

// Also moves annotations that refer only to the moved elements.
template <class Transform>
Err transformAll(ADocument* doc, kvo::Set<ElementId> ids, const SuppressGenTrfArgs& args, const Trf& trf,
                 const Arr<Atom>* atoms, const Transform& transform, const MovePickPredicate* alsoMoved = nullptr) {
    // Erases what stays behind from `ids`, which is a copy of the caller's set. The groups and
    // annotations below are therefore only looked up for elements that go.
    if (const Err err = transformEach(doc, &ids, args, trf, atoms, transform, alsoMoved))
        return err;
    if (!atoms)
        moveDependentGroups(doc, withMembersOfGroups(doc, ids), trf);
    kvo::Set<ElementId> notes = findFollowingAnnotations(doc, ids, trf);
    // The annotations are transformed in a second pass, with a predicate that also holds the
    // elements they refer to. With the annotations alone, their helpers would take those elements
    // for stationary.
    ids.insert(notes.begin(), notes.end());
    const PickIsMemberOfElementIdSet moved(ids);
    const Err err = notes.empty() ? Err_Success : transformEach(doc, &notes, args, trf, atoms, transform, &moved);
    // The selection has been dealt with by now, so annotations that stay behind must not make the
    // whole call inapplicable.
    return err == Err_NotApplicable ? Err_Success : err;
}

// Elements on mirrored faces have already moved with them, but still have to be mirrored.
template <class Mirror, class Announce>
Err mirrorAll(ADocument* doc, const kvo::Set<ElementId>& ids, const SuppressGenTrfArgs& args, const Trf& trf,
              const Arr<Atom>* atoms, const Mirror& mirror, const Announce& announceAsMoved) {
    kvo::Set<ElementId> mirrored;
    const auto mirrorAndNote = [&](Element& element, const SuppressGenTrfArgs& own) {
        // Only elements that move by themselves get here. Those that follow others are missing
        // from `mirrored` and may be found as attached elements below.
        mirrored.insert(element.getId());
        return mirror(element, own);
    };
    if (const Err err = transformAll(doc, ids, args, trf, atoms, mirrorAndNote))
        return err;
    const std::vector<Element*> carried =
        findAttachedElements(doc, withMembersOfGroups(doc, mirrored), MembersOfGroups::GoAlong);
    // All of them are announced before the first is mirrored, because `mirror` passes the complete
    // list of moved ids to each helper.
    for (const Element* element : carried)
        announceAsMoved(element->getId());
    // These elements don't go through findRole(), so canMirror() is asked here. Those that can't
    // be mirrored are skipped without an error.
    for (Element* element : carried)
        if (const Err err = element->getMoveHelper()->canMirror() ? mirror(*element, args) : Err_Success)
            return err;
    return Err_Success;
}

// An element may refuse to move when others have already moved, such as the windows of a mirrored wall.
template <class Move>
Err moveAllOrNone(ADocument* doc, const Arr<Atom>* atoms, const Move& move) {
    // In these cases the move runs directly, and its error goes to the caller as it is.
    if (atoms || !EarlierCalls::isOutermost() || !doc->getTransactions().isRecording())
        return move();
    // Err_NotApplicable is no refusal. It is passed to tryOrRefuse() as a success, remembered here
    // and given back at the end, so that callers can still tell it from a real error.
    bool isApplicable = true;
    const Err refusal = tryOrRefuse(doc, [&] {
        const Err err = move();
        isApplicable = err != Err_NotApplicable;
        return isApplicable ? err : Err_Success;
    });
    return isApplicable ? refusal : Err_NotApplicable;
}

Arr<ElementId> toArray(const kvo::Set<ElementId>& ids) {
    Arr<ElementId> list;
    for (ElementId id : ids)
        list.append(id);
    return list;
}

}  // namespace

Err transformElements(ADocument* doc, const kvo::Set<ElementId>& selected, const Trf& trf, Arr<Atom>* atoms) {
    // Has to live until the function returns, because the whole move runs inside it. It gets no
    // document if only atoms are requested.
    const auto call = EarlierCalls::Whole::forMove(atoms ? nullptr : doc, selected, trf);
    const kvo::Set<ElementId> ids = withPlacingElements(doc, selected);
    // Not const, because mirrorAll() adds the carried elements through the last lambda below.
    // `transform` refers to the same set, so its later calls include them.
    kvo::Set<ElementId> all = withMembersOfGroups(doc, ids);
    SuppressGenTrfArgs args;
    // A negative determinant means that the transform reverses orientation. Mirroring at the plane
    // x = 0 gives -1 * 1 * 1 = -1, while a rotation has 1.
    args.isMirror = trf.det() < 0.0;
    const XYZ shift = trf.getOrigin();
    double vector[3] = {shift.x, shift.y, shift.z};
    // Only a pure translation is fully described by a vector. For other transforms there is none,
    // so helpers can't shorten the way and each element gets `trf` as it is.
    if (trf.isTranslation())
        args.moveVector = vector;
    const auto transform = [&](Element& element, const SuppressGenTrfArgs& own) {
        Trf ownTrf = trf;
        if (own.moveVector)
            ownTrf.setOrigin(XYZ(own.moveVector[0], own.moveVector[1], own.moveVector[2]));
        return element.getMoveHelper()->transformWithIds(ownTrf, all, atoms);
    };
    return moveAllOrNone(doc, atoms, [&] {
        return args.isMirror ? mirrorAll(doc, ids, args, trf, atoms, transform, [&](ElementId id) { all.insert(id); })
                             : transformAll(doc, ids, args, trf, atoms, transform);
    });
}

Err rotateElements(ADocument* doc, const kvo::Set<ElementId>& selected, const GLine& axis, double angle,
                   Arr<Atom>* atoms) {
    // Used for the steps around the move, such as finding annotations and unjoining. The helpers
    // get the axis and the angle themselves.
    Trf turn;
    turn.setToRotationAtPoint(axis.getOrigin(), axis.getDirection(), angle);
    const auto call = EarlierCalls::Whole::forMove(atoms ? nullptr : doc, selected, turn);
    const kvo::Set<ElementId> ids = withPlacingElements(doc, selected);
    const Arr<ElementId> all = toArray(withMembersOfGroups(doc, ids));
    const auto rotate = [&](Element& element, const SuppressGenTrfArgs&) {
        return element.getMoveHelper()->rotateWithIds(&axis, angle, all, atoms);
    };
    return moveAllOrNone(doc, atoms, [&] { return transformAll(doc, ids, {}, turn, atoms, rotate); });
}

Err mirrorElements(ADocument* doc, const kvo::Set<ElementId>& selected, const Plane& plane, Arr<Atom>* atoms) {
    Trf mirrored;
    mirrored.setMirrorTrf(plane.getOrigin(), plane.getNorm());
    const auto call = EarlierCalls::Whole::forMove(atoms ? nullptr : doc, selected, mirrored);
    const kvo::Set<ElementId> ids = withPlacingElements(doc, selected);
    // Grows while mirroring: the carried elements are appended before their turn comes, and
    // `mirror` reads the list by reference.
    Arr<ElementId> all = toArray(withMembersOfGroups(doc, ids));
    SuppressGenTrfArgs args;
    // Makes findRole() leave out elements whose helpers don't allow mirroring.
    args.isMirror = true;
    const auto mirror = [&](Element& element, const SuppressGenTrfArgs&) {
        return element.getMoveHelper()->mirror(&plane, all, atoms);
    };
    return moveAllOrNone(doc, atoms, [&] {
        return mirrorAll(doc, ids, args, mirrored, atoms, mirror, [&](ElementId id) { all.append(id); });
    });
}

// Copies in an array can't be moved individually; the next change to the first member would move them back.
Err refuseCopyOfArray(const Element& element, const kvo::Set<ElementId>& moved) {
    const ElementId array = DLLAccess_Replico::getInstance().getArrayOfCopy(&element);
    // Elements outside arrays pass, and so do copies whose array moves as well. The caller has to
    // add the arrays to `moved` beforehand, as transformEach() does.
    if (!array.isValid() || moved.count(array))
        return Err_Success;
    element.getDocument()->postError(Owner<FailureMessage>(new FailureMessage(kCopyFollows, {element.getId()})));
    return Err_Forbidden;
}

Err refuseToMoveAlone(const Element& element) {
    // The set holds nothing but the element, so a copy can't have its array among the moved ones
    // and is refused. refuseIfPart() isn't reached for elements that are held in place.
    return isHeldInPlace(element) || refuseIfPart(element) ? Err_NotApplicable
                                                           : refuseCopyOfArray(element, {element.getId()});
}

// ---- Moving several picks together -------------------------------------------------------------------------------

Err MoveHelper::genericTrf(Element* element, const Pick* pick, const MovePickPredicate& moved, const TrfInfo& trf,
                           Arr<Atom>* atoms, const GenTrfArgs*) {
    // Without a pick, or with that of the whole element, the helper gets the full transform. Other
    // picks go to movePick(), which takes only a vector, so rotations and mirrors aren't
    // applicable to them.
    if (!pick || pick->isElement())
        return _transformWithIdsInternal(element, trf.getTrf(), moved, atoms);
    if (!trf.getTrf().isTranslation())
        return Err_NotApplicable;
    const XYZ shift = trf.getTrf().getOrigin();
    return element->movePick(shift.data(), *pick, atoms);
}

Err MoveHelper::genericTrfPicks(ADocument* doc, const Arr<const Pick*>& picks, const XYZ& shift, Arr<Atom>* atoms,
                                const GenTrfArgs& args) {
    // Picks are reduced to their elements. Two picks of the same element give one id, so it is
    // moved once and as a whole.
    kvo::Set<ElementId> ids;
    for (const Pick* pick : picks)
        ids.insert(pick->getElemId());
    const Trf way = Trf::translation(shift);
    const auto call = EarlierCalls::Whole::forMove(atoms ? nullptr : doc, ids, way);
    for (const ElementId id : withPlacingElements(doc, ids))
        if (!args.predicate || !args.predicate->isMoved(id))  // not moved by the caller
            ids.insert(id);
    const kvo::Set<ElementId> all = withMembersOfGroups(doc, ids);
    const PickIsMemberOfElementIdSet areAll(all);
    // The caller's predicate comes first, as it may include elements that aren't among these
    // picks.
    const MovePickPredicate& moved = args.predicate ? *args.predicate : areAll;
    SuppressGenTrfArgs suppress;
    double vector[3] = {shift.x, shift.y, shift.z};
    suppress.moveVector = vector;
    suppress.viewId = args.viewId;
    const auto move = [&](Element& element, const SuppressGenTrfArgs& own) {
        // Relies on the vector set above. transformEach() replaces it with a copy for each
        // element, never with null.
        return _transformWithIdsInternal(&element, Trf::translation(XYZ(own.moveVector)), moved, atoms);
    };
    return moveAllOrNone(doc, atoms, [&] { return transformAll(doc, ids, suppress, way, atoms, move, &moved); });
}

kvo::Set<Atom> MoveHelper::getAllMoveAtoms() const {
    Arr<Atom> atoms;
    if (m_element)
        addMoveAtoms(m_element->getWholeElementPick(), &atoms);
    // Atoms that were added more than once are kept only once.
    return kvo::Set<Atom>(atoms.begin(), atoms.end());
}
