// A room: the space above its outline, up to its height. The outline is closed and horizontal, and moves with the level
// that it was drawn on. Number, name and area are parameters, which other elements show as their own. The area
// (HOST_AREA_COMPUTED) excludes rooms and columns inside the room. Walls that end within the room, chimneys and linings
// count towards it unless the outline goes round them.
#pragma once

#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"
#include "Zonara/RoomIds.h"

#include <memory>

class CurveLoop;
class Geometry;
class RegisterPendingState;
struct WallsAround;

class RoomElem : public Element {
    A_CLASS(RoomElem)
public:
    // Null if the outline has no horizontal area, or if the height is invalid.
    static RoomElem* create(ADocument* doc, Owner<CurveLoop> outline, double height, ElementId phaseId = ElementId());
    ~RoomElem() override;

    const CurveLoop& getOutline() const { return *m_oOutline; }
    bool hasOutlineOf(const RoomElem& other) const;  // at any height
    bool setOutline(Owner<CurveLoop> outline);       // false, without changes, if the outline has no horizontal area
    bool takeOutline(Owner<CurveLoop> outline);      // the same, also for copies in a row
    // Only available if the outline was drawn in the current transaction and not moved since; otherwise null.
    const WallsAround* getWallsWhenDrawn() const { return m_wallsWhenDrawn.get(); }
    // Like setOutline, but keeps the walls stored when the room was drawn.
    bool followWalls(Owner<CurveLoop> outline);
    bool hasFollowedWalls() const { return m_hasFollowedWalls; }
    void forgetWalls();  // called at the end of a transaction
    double getHeight() const { return m_height; }
    Err setHeight(double height);  // Err_InvalidInput, without changes, if the height is invalid
    double getBase() const;
    double getOutlineArea() const;
    const Outline& getFloorBox() const;     // empty for a damaged room
    bool contains(const XYZ& point) const;  // including its boundary

    // Element
    ElementId getCategoryId() const override { return OST_Rooms; }  // also for rooms stored without a category
    bool supportAssocLevelId() const override { return true; }
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    void fieldsReplaced_() override;

private:
    RoomElem();
    RoomElem(ADocument* doc, Owner<CurveLoop> outline, double height);
    friend class RoomMoveHelper;
    friend class RoomHeightHelper;
    const Geometry& getFloor() const;
    Err transformRoom(const Trf& trf, Arr<Atom>* atoms);
    bool transformOutline(const Trf& trf);

    Owner<CurveLoop> m_oOutline;
    double m_height = 0.0;
    double m_heightAboveLevel = 0.0;  // of the outline
    std::shared_ptr<const WallsAround> m_wallsWhenDrawn;
    bool m_hasFollowedWalls = false;
    static const RegisterPendingState s_wallsWhenDrawn, s_hasFollowedWalls;
    mutable Owner<Geometry> m_oFloor;  // the area inside the outline, created on demand
    mutable Outline m_floorBox;        // for fast rejection: all rooms are queried for most points
};
