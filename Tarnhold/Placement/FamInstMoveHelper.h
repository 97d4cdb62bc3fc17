// An instance's side of being moved, turned, mirrored, dragged and locked. Most instances follow something: their host,
// their work plane, their level, the component whose part they are. When that is moved with them, they are not moved by
// themselves.
//
// The sources: FamInstMoveHelper.cpp moves, _Following.cpp says what follows, _Turning.cpp turns and mirrors,
// _InPlace.cpp moves what was drawn in place, _Dragging.cpp says where a drag leads, _Locking.cpp deals with the
// systems that place their members.
#pragma once

#include "Kernova/Instances/InstanceHelpers.h"
#include "Ostrel/Trf.h"

#include <functional>
#include <optional>

class FailureDefinitionId;
class Family;
class FamilyInstance;
class GLine;
class SketchPlane;
class VWall;

class FamilyInstanceMoveHelper : public InstanceMoveHelper {
public:
    explicit FamilyInstanceMoveHelper(FamilyInstance* instance);

    // ---- Moving
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;  // for instances with a curve
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;
    void addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const override;
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override;  // with its points and openings
    void preMoveUpdate(ADocument* doc, const Arr<Pick*>& picks, const kvo::Set<ElementId>* ids,
                       const Pick& pick) override;
    Err updateAfterMove(ADocument* doc, const void* args, ElementId viewId, bool* changed) override;
    bool leaveWhatStays(const Trf& trf, const MovePickPredicate& moved) override;
    bool movesWithLevel() const override;
    bool getReferencePointTrf(Trf* trf) const override;
    // When that was drawn in place, and has gone with its hosts. The former is the instance as it was before.
    void followContent(const Trf& trf, const FamilyInstance& former);
    bool moveWithContent(const Trf& trf);  // false: it was not drawn in place

    // ---- Turning and mirroring
    Err rotate(const GLine* axis, double angle, Arr<Atom>* atoms) override;
    Err rotatePick(const GLine* axis, double angle, const Pick* pick, Arr<Atom>* atoms) override;
    Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
    Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
    bool allowMirrorOrRotateZ() const override;
    bool getRotationPlane(const Pick* pick, double* normal, double* origin) const override;

    // ---- Dragging
    Err getElementMoveDir(const Pick* pick, double* direction, bool* isDoor) const override;
    Err getActualMoveDir(const Pick* pick, double* direction) const override;
    bool getMoveConstraintGeometry(const Pick* pick, Owner<AObject>* geometry, double* centre,
                                   bool* centreSet) const override;

    bool getShapeHandleControlDataImpl(ADocument* doc, const DBView* view, const Pick& pick,
                                       ShapeHandleControlData* data) const override;

    // ---- Locking
    bool setLocked(bool lock) override;
    bool usesElementLock() const override;
    bool queryCurtainGridLock(bool* flag) const override;
    void notifyOnLock(ADocument* doc, Element* element, bool lock, bool* out) override;
    bool isSystemControlled() const override;
    bool isSystemOrGridControlled() const override;

protected:
    // An instance on points of its own goes where these go; those that are not moved anyway are moved here.
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
    bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override;

private:
    Family* getInPlaceFamily() const;  // null for what was not drawn in place
    bool isDrawnInPlanesOf(const MovePickPredicate& moved) const;
    bool moveByContent(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);
    void carryMarks(const Trf& trf);  // the reference point and the place in a ceiling's grid
    bool flipsInMirror() const;
    void reportPlace(Arr<Atom>* atoms) const;
    Err transformInHost(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    Err transformFree(Trf trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    XYZ getPlace() const;
    void shiftOrigin(const XYZ& step, bool isHostMoved);
    Err transformWithCurve(Trf trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    void detachAndTransform(const Trf& trf);
    const SketchPlane* getLoosePlane() const;
    bool keepsDirectionOnHost() const;
    bool isLoose() const;  // on such a plane, or on what was a round face
    void takeLoosePlaneAlong(const Trf& trf);
    bool isKeptLevel(const Trf& trf) const;
    bool isHeldBack(const XYZ& step) const;
    void followSlope(const kvo::Set<ElementId>& ids, Trf* trf) const;
    static void refuse(const FamilyInstance& instance, const FailureDefinitionId& id);  // with the reason
    void refuseByItself(const FailureDefinitionId& id) const;
    bool isKeptFromLeaning(const XYZ& normal, const Trf& trf) const;  // and says so
    void leavePlaneAlone();
    bool isCarrierOfLineIn(const kvo::Set<ElementId>& ids) const;
    bool takeFaceAlong(const Trf& trf);
    void keepLineInPlane();
    void liftOffLevel(const XYZ& normal);
    const SketchPlane* getPlaneOfItsOwn() const;
    ElementId getLevelOfBeam() const;  // above which a beam keeps its height, when its line alone says how it lies

    void keepTurnOfTerminal(const XYZ& axis, double angle, const std::function<bool(ElementId)>& isTurned) const;

    // Each decides first. False: the instance stays as it is, and a message says why.
    bool turnInHost(const Trf& turn);
    bool turnInStraightWall(const VWall& wall, const Trf& turn);
    bool turnFreely(XYZ axis, double angle, const XYZ& centre);
    bool turnCurve(const XYZ& axis, const Trf& turn);
    bool getPlaneOfPlacementPoints(const Arr<ElementId>& points, double* normal, double* origin) const;
    double getTurnInPlan(const XYZ& axis, double angle, const XYZ& own, const XYZ& direction) const;
    void reportTurn(Arr<Atom>* atoms) const;
    std::optional<XYZ> getNormalOfLine() const;  // of the plane that the line of a straight member defines
    void turnSection(const XYZ& formerNormal, bool isMirror);
    double getTurnOfSection() const;  // against the plane that its line defines
    void transformFrame(const Trf& trf, bool isMirror);
    void placeFrameAcross(const XYZ& normal);
    void turnFrameOfArch(const Trf& turn);
    void mirrorSection(const Plane& plane, const XYZ* oldNormal, const Trf& mirrored);
    void exchangeSidesOfLine(double formerTurn);
    void reportMirror(bool isInHost, Arr<Atom>* atoms) const;
    Err mirrorWithCurve(const Plane& plane, const kvo::Set<ElementId>& ids, const Trf& mirrored);
    bool staysUprightInMirror(const Trf& mirrored, const kvo::Set<ElementId>& ids) const;

    int getDraggedColumnEnd(const Pick& pick) const;  // by the line at that end of a leaning column; -1: not picked
    bool isHostedInsert() const;                      // in a wall or another host object, which says where it can be
    bool turnsAllAxes() const;                        // fittings lie as their pipes do
    void touchPlace() const;

    FamilyInstance* m_instance;
};
