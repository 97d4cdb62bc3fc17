// An element's side of being moved, turned, mirrored and dragged. Every element has one, made on first request.
//
// Operations that take an atom array only report what they would touch when the array is given.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class AObject;
class DBView;
class Element;
class GLine;
class Pick;
class Plane;
class ShapeHandleControlData;
class Trf;
struct XYZ;

// Which elements take part in a transformation.
class MovePickPredicate {
public:
    virtual ~MovePickPredicate() = default;
    virtual bool isMoved(ElementId id) const = 0;
    virtual void addKnownIds(kvo::Set<ElementId>*) const {}  // of those that are moved, as far as they are listed
};

class PickIsMemberOfElementIdSet : public MovePickPredicate {
public:
    explicit PickIsMemberOfElementIdSet(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    bool isMoved(ElementId id) const override { return m_ids.count(id) != 0; }
    void addKnownIds(kvo::Set<ElementId>* ids) const override { ids->insert(m_ids.begin(), m_ids.end()); }

private:
    const kvo::Set<ElementId>& m_ids;
};

struct SuppressGenTrfArgs {
    double* moveVector = nullptr;  // three numbers, which the element may change
    bool isMirror = false;
    ElementId viewId;
    const Trf* trf = nullptr;  // of the whole selection; null when only the vector is known
};

// What moves, in one command.
struct GenTrfArgs {
    ElementId viewId;
    const MovePickPredicate* predicate = nullptr;  // null: just what is picked
};
class TrfInfo {
public:
    explicit TrfInfo(const Trf& trf) : m_trf(trf) {}
    const Trf& getTrf() const { return m_trf; }

private:
    const Trf& m_trf;
};

class MoveHelper {
public:
    explicit MoveHelper(Element* element = nullptr) : m_element(element) {}
    virtual ~MoveHelper();
    Element* getElement() const { return m_element; }

    // ---- Transforming -------------------------------------------------------------------------------------------
    // True: the element is not transformed by itself, because it follows something that is.
    bool shouldSuppressGenTrf(const Pick* pick, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const {
        return shouldSuppressGenTrfImpl(pick, moved, args);
    }
    virtual Err transform(const Trf& trf, Arr<Atom>* atoms);
    virtual Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    virtual Err rotate(const GLine* axis, double angle, Arr<Atom>* atoms);
    virtual Err rotatePick(const GLine* axis, double angle, const Pick* pick, Arr<Atom>* atoms);
    virtual Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms);
    virtual Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms);
    // From outside, for one element or part of it (null: as a whole), or for many that are shifted together. The
    // predicate tells what else moves: an instance whose level goes along keeps its height above it.
    static Err genericTrf(Element* element, const Pick* pick, const MovePickPredicate& moved, const TrfInfo& trf,
                          Arr<Atom>* atoms = nullptr, const GenTrfArgs* args = nullptr);
    static Err genericTrfPicks(ADocument* doc, const Arr<const Pick*>& picks, const XYZ& shift, Arr<Atom>* atoms,
                               const GenTrfArgs& args);
    kvo::Set<Atom> getAllMoveAtoms() const;  // of the element as a whole
    virtual void addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const;
    virtual void preMoveUpdate(ADocument*, const Arr<Pick*>& /*picks*/, const kvo::Set<ElementId>* /*ids*/,
                               const Pick&) {}
    virtual Err updateAfterMove(ADocument*, const void* /*args*/, ElementId /*viewId*/, bool* /*changed*/) {
        return Err_Success;
    }
    // Once it has moved by itself: it lets go of what stays behind. True when it has done so.
    virtual bool leaveWhatStays(const Trf&, const MovePickPredicate& /*moved*/) { return false; }

    // ---- What is allowed ----------------------------------------------------------------------------------------
    virtual bool movesWithLevel() const { return true; }
    virtual bool canMovePickImpl(const Pick&) const { return true; }
    virtual bool isPickFixed(const Pick&) const { return false; }
    virtual bool canRotatePick(const Pick&) const { return true; }
    virtual bool canMirror() const { return true; }
    virtual bool canMirrorDespiteRestrictions() const { return false; }
    virtual bool allowMirrorOrRotateZ() const { return true; }
    virtual bool QuilletProto_canScaleSubPick(const Pick&) const { return false; }
    virtual Err QuilletProto_scaleSubPick(const Pick&, double) { return Err_NotApplicable; }

    // ---- Directions, for dragging -------------------------------------------------------------------------------
    virtual Err getElementMoveDir(const Pick*, double* /*direction*/, bool* /*isDoor*/) const {
        return Err_NotApplicable;
    }
    virtual Err getActualMoveDir(const Pick*, double* /*direction*/) const { return Err_NotApplicable; }
    // The surface or curve on which the pick slides.
    virtual bool getMoveConstraintGeometry(const Pick*, Owner<AObject>*, double* /*centre*/, bool* /*centreSet*/) const;
    virtual bool getRotationPlane(const Pick*, double* /*normal*/, double* /*origin*/) const { return false; }
    virtual bool getReferencePointTrf(Trf*) const { return false; }
    virtual bool getShapeHandleControlDataImpl(ADocument*, const DBView*, const Pick&, ShapeHandleControlData*) const {
        return false;
    }
    virtual void expandMovePick(const Pick&, OwnerArr<Pick>*) const {}

    // ---- Locking ------------------------------------------------------------------------------------------------
    virtual bool setLocked(bool) { return false; }  // true: handled here
    virtual bool usesElementLock() const { return true; }
    virtual bool queryCurtainGridLock(bool*) const { return false; }
    virtual void notifyOnLock(ADocument*, Element*, bool /*lock*/, bool* /*out*/) {}
    virtual bool isSystemControlled() const { return false; }
    virtual bool isSystemOrGridControlled() const { return isSystemControlled(); }

    // As part of a selection, by the rules that hold for all elements.
    friend Err _transformWithIdsInternal(Element* element, const Trf& trf, const MovePickPredicate& moved,
                                         Arr<Atom>* atoms);

protected:
    virtual bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved,
                                          SuppressGenTrfArgs* args) const;
    virtual Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);

private:
    Element* m_element;
};

Err _transformWithIdsInternal(Element* element, const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);

// Moves, turns or mirrors a selection: asks each element whether it follows something else of the selection, and
// transforms the others. Elements that nothing can move are left out; Err_NotApplicable when there are no others. With
// an atom array it only reports.
Err transformElements(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, Arr<Atom>* atoms = nullptr);
Err rotateElements(ADocument* doc, const kvo::Set<ElementId>& ids, const GLine& axis, double angle,
                   Arr<Atom>* atoms = nullptr);
Err mirrorElements(ADocument* doc, const kvo::Set<ElementId>& ids, const Plane& plane, Arr<Atom>* atoms = nullptr);
// For who moves one element by itself, past its helper: Err_Success when nothing holds it, such as a pin, a group, a
// row or the component that it is a part of. Else a warning says so where that is not plain to see.
Err refuseToMoveAlone(const Element& element);
