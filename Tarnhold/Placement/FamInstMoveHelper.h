// Moves, rotates, mirrors, drags and locks instances. Most instances follow something: their host, work plane, level,
// or the component that they are part of. If that is moved too, the instance isn't moved separately.
//
// Source files: FamInstMoveHelper.cpp moves, _Following.cpp decides which instances just follow, _Turning.cpp rotates
// and mirrors, _InPlace.cpp moves in-place families, _Dragging.cpp restricts drags, _Locking.cpp handles members placed
// by a system.
#pragma once

#include "Kernova/Instances/InstanceHelpers.h"
#include "Ostrel/Trf.h"

#include <functional>
#include <optional>

class FailureDefinitionId;
class Family;
class FamilyInstance;
class GCurve;
class GLine;
class SketchPlane;
class VWall;
enum class Placing;

class FamilyInstanceMoveHelper : public InstanceMoveHelper {
public:
    explicit FamilyInstanceMoveHelper(FamilyInstance* instance);

    // ---- Moving
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;  // for instances with a curve
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;
    void addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const override;
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override;  // adds its points and openings
    void preMoveUpdate(ADocument* doc, const Arr<Pick*>& picks, const kvo::Set<ElementId>* ids,
                       const Pick& pick) override;
    Err updateAfterMove(ADocument* doc, const void* args, ElementId viewId, bool* changed) override;
    bool unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved) override;
    bool movesWithLevel() const override;
    bool getReferencePointTrf(Trf* trf) const override;
    // For in-place families whose content has moved with its hosts. `former` is the instance before the move.
    void followContent(const Trf& trf, const FamilyInstance& former);
    // False if the family isn't in-place.
    bool moveWithContent(const Trf& trf, const kvo::Set<ElementId>& alsoMoved = {});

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
    bool queryCurtainGridLock(bool*) const override;
    void notifyOnLock(ADocument* doc, Element* element, bool lock, bool* out) override;
    bool isSystemControlled() const override;
    bool isSystemOrGridControlled() const override;

protected:
    // An instance placed by points follows them. Points that aren't being moved anyway are moved here.
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
    bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override;

private:
    Family* getInPlaceFamily() const;  // null if the family isn't in-place
    bool isDrawnInPlanesOf(const MovePickPredicate& moved) const;
    bool moveByContent(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);
    void transformReferencePoints(const Trf& trf);  // the reference point and the position in a ceiling grid
    bool flipsInMirror() const;
    void reportPlace(Arr<Atom>* atoms) const;
    Err transformInHost(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    void refuseToLeaveWall(const VWall& wall, const Trf& trf, const XYZ& from, const XYZ& step) const;
    Trf moveInWall(const GCurve& curve, const Trf& trf, const XYZ& from, const XYZ& step, bool* isTurned);
    struct Motion;
    void findStep(const kvo::Set<ElementId>& ids, Motion* motion) const;
    bool isAttached(Placing placing) const;
    bool refusesMotion(Placing placing, const Motion& motion) const;
    void transformAxes(Placing placing, const Motion& motion);
    Err transformFree(Placing placing, Trf trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    XYZ getPlace() const;
    void shiftOrigin(const XYZ& step, bool isHostMoved);
    Err transformWithCurve(Trf trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms);
    void detachAndTransform(const Trf& trf);
    const SketchPlane* getLoosePlane() const;
    bool keepsDirectionOnHost() const;
    bool isLoose() const;  // on a plane whose face no longer exists, or on a former round face
    void transformFreePlane(const Trf& trf);
    bool mustStayLevel(const Trf& trf) const;
    bool refuseToLeaveHosts(const XYZ& step, const Trf& trf) const;  // posts a failure if so
    void followSlope(const kvo::Set<ElementId>& ids, Trf* trf) const;
    static void refuse(const FamilyInstance& instance, const FailureDefinitionId& id);  // posts the failure
    void refuseUnlessPlacedWithGroup(const FailureDefinitionId& id) const;
    bool refusesTilt(const XYZ& normal, const Trf& trf) const;  // posts a failure if so
    void skipPlaneAdjustment();
    bool isCarrierOfLineIn(const kvo::Set<ElementId>& ids) const;
    bool replaceFaceByFreePlane(const Trf& trf);
    void keepLineInPlane(const Trf& trf);
    void liftOffLevel(const XYZ& normal);
    const SketchPlane* getUnsharedPlane() const;
    ElementId getLevelOfBeam() const;  // that its height is measured from, if only its line defines its position

    void keepTurnOfTerminal(const XYZ& axis, double angle, const std::function<bool(ElementId)>& isTurned) const;

    // Each checks first whether the turn is possible. If not, posts a failure, leaves the instance unchanged and
    // returns false.
    bool turnInHost(const Trf& turn);
    bool turnInStraightWall(const VWall& wall, const Trf& turn);
    bool turnFreely(XYZ axis, double angle, const XYZ& centre);
    bool turnCurve(const XYZ& axis, const Trf& turn);
    bool getPlaneOfPlacementPoints(const Arr<ElementId>& points, double* normal, double* origin) const;
    double getTurnInPlan(const XYZ& axis, double angle, const XYZ& own, const XYZ& direction) const;
    void reportTurn(Arr<Atom>* atoms) const;
    std::optional<XYZ> getNormalOfLine() const;  // of the plane that a straight member's line defines
    void turnSection(const XYZ& formerNormal, bool isMirror);
    double getTurnOfSection() const;  // relative to the plane that its line defines
    void transformFrame(const Trf& trf, bool isMirror);
    void placeFrameAcross(const XYZ& normal);
    void turnFrameOfArch(const Trf& turn);
    void mirrorSection(const Plane& plane, const XYZ* oldNormal, const Trf& mirrored);
    void exchangeSidesOfLine(double formerTurn);
    void reportMirror(bool isInHost, Arr<Atom>* atoms) const;
    Err mirrorWithCurve(const Plane& plane, const kvo::Set<ElementId>& ids, const Trf& mirrored);
    bool staysUprightInMirror(const Trf& mirrored, const kvo::Set<ElementId>& ids) const;

    int getDraggedColumnEnd(const Pick& pick) const;  // of a slanted column, from the pick of its line end; -1 if none
    bool isHostedInsert() const;                      // in a wall or another host object, which restricts its position
    bool turnsAllAxes() const;                        // fittings are aligned with their pipes
    void touchPlace() const;

    FamilyInstance* m_instance;
};
