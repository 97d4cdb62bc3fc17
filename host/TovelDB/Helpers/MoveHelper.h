// How an element is moved, rotated, mirrored and dragged. Every element has a helper, created on first use.
//
// If an operation is given an atom array, it only reports what it would touch.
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

// The elements that take part in a transformation.
class MovePickPredicate {
public:
    virtual ~MovePickPredicate() = default;
    virtual bool isMoved(ElementId id) const = 0;
    virtual void addKnownIds(kvo::Set<ElementId>*) const {}  // adds the moved elements, as far as they are listed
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
    double* moveVector = nullptr;  // three numbers; the element may change them
    bool isMirror = false;
    ElementId viewId;
    const Trf* trf = nullptr;  // of the whole selection; null if only the vector is known
};

// The elements moved in one command.
struct GenTrfArgs {
    ElementId viewId;
    const MovePickPredicate* predicate = nullptr;  // null: only the picks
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
    // True if the element must not be transformed itself, because it follows another one that is.
    bool shouldSuppressGenTrf(const Pick* pick, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const {
        return shouldSuppressGenTrfImpl(pick, moved, args);
    }
    virtual Err transform(const Trf& trf, Arr<Atom>* atoms);
    virtual Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    virtual Err rotate(const GLine* axis, double angle, Arr<Atom>* atoms);
    virtual Err rotatePick(const GLine* axis, double angle, const Pick* pick, Arr<Atom>* atoms);
    virtual Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms);
    virtual Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms);
    // Transforms one element or part of it (`pick` null: all of it), or several by the same vector. `moved` determines
    // what else moves: for instance, an instance keeps its offset if its level moves, too.
    static Err genericTrf(Element* element, const Pick* pick, const MovePickPredicate& moved, const TrfInfo& trf,
                          Arr<Atom>* atoms = nullptr, const GenTrfArgs* args = nullptr);
    static Err genericTrfPicks(ADocument* doc, const Arr<const Pick*>& picks, const XYZ& shift, Arr<Atom>* atoms,
                               const GenTrfArgs& args);
    kvo::Set<Atom> getAllMoveAtoms() const;  // of the whole element
    virtual void addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const;
    virtual void preMoveUpdate(ADocument*, const Arr<Pick*>& /*picks*/, const kvo::Set<ElementId>* /*ids*/,
                               const Pick&) {}
    virtual Err updateAfterMove(ADocument*, const void* /*args*/, ElementId /*viewId*/, bool* /*changed*/) {
        return Err_Success;
    }
    // Called after the element was moved individually; detaches it from elements that stay. True if it did so.
    virtual bool unjoinStationaryElements(const Trf&, const MovePickPredicate& /*moved*/) { return false; }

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
    // The surface or curve to which the pick is constrained.
    virtual bool getMoveConstraintGeometry(const Pick*, Owner<AObject>*, double* /*centre*/, bool* /*centreSet*/) const;
    virtual bool getRotationPlane(const Pick*, double* /*normal*/, double* /*origin*/) const { return false; }
    virtual bool getReferencePointTrf(Trf*) const { return false; }
    virtual bool getShapeHandleControlDataImpl(ADocument*, const DBView*, const Pick&, ShapeHandleControlData*) const {
        return false;
    }
    virtual void expandMovePick(const Pick&, OwnerArr<Pick>*) const {}

    // ---- Locking ------------------------------------------------------------------------------------------------
    virtual bool setLocked(bool) { return false; }  // true if the element handles locking itself
    virtual bool usesElementLock() const { return true; }
    virtual bool queryCurtainGridLock(bool*) const { return false; }
    virtual void notifyOnLock(ADocument*, Element*, bool /*lock*/, bool* /*out*/) {}
    virtual bool isSystemControlled() const { return false; }
    virtual bool isSystemOrGridControlled() const { return isSystemControlled(); }

    // Transforms the element as part of a selection, applying the common rules.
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

// Transforms a selection. Elements that follow others in the selection aren't transformed themselves. Elements that
// can't be moved are skipped; Err_NotApplicable if nothing else remains. With `atoms`, only reports the changes.
Err transformElements(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, Arr<Atom>* atoms = nullptr);
Err rotateElements(ADocument* doc, const kvo::Set<ElementId>& ids, const GLine& axis, double angle,
                   Arr<Atom>* atoms = nullptr);
Err mirrorElements(ADocument* doc, const kvo::Set<ElementId>& ids, const Plane& plane, Arr<Atom>* atoms = nullptr);
// For code that moves a single element without its helper: Err_Success unless the element is held by a pin, a group, an
// array or its component. If the reason isn't obvious, a warning explains it.
Err refuseToMoveAlone(const Element& element);
// Err_Forbidden, with an error, for a copy in an array that isn't among the moved elements.
Err refuseCopyOfArray(const Element& element, const kvo::Set<ElementId>& moved = {});
