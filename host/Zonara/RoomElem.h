// A room: what lies above its outline, up to its height. The outline is closed and level, and goes along with the level
// that it was drawn on. Its number and its name are parameters, which others show as theirs, and so is its area
// (HOST_AREA_COMPUTED), without that of rooms and columns which stand in it. Walls that end within the room, chimneys
// and linings count towards the area unless the outline goes round them.
#pragma once

#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"
#include "Zonara/RoomIds.h"

class CurveLoop;
class Geometry;
struct WallsAround;

class RoomElem : public Element {
    A_CLASS(RoomElem)
public:
    // Null for an outline that spans no level area, and for a height that isn't valid.
    static RoomElem* create(ADocument* doc, Owner<CurveLoop> outline, double height, ElementId phaseId = ElementId());
    ~RoomElem() override;

    const CurveLoop& getOutline() const { return *m_oOutline; }
    bool hasOutlineOf(const RoomElem& other) const;  // at whatever height
    bool setOutline(Owner<CurveLoop> outline);       // false, and no change, for one that spans no level area
    // Null except for outlines that were drawn in this change, and not moved since.
    const WallsAround* getWallsWhenDrawn() const { return m_oWallsWhenDrawn.get(); }
    // As setOutline, but the room still counts as drawn where it was before.
    bool followWalls(Owner<CurveLoop> outline);
    bool hasFollowedWalls() const { return m_hasFollowedWalls; }
    void forgetWalls();  // at the end of a change
    double getHeight() const { return m_height; }
    Err setHeight(double height);  // Err_InvalidInput, and no change, if it isn't valid
    double getBase() const;
    double getOutlineArea() const;
    const Outline& getFloorBox() const;     // empty for a damaged room
    bool contains(const XYZ& point) const;  // also on its boundary

    // Element
    ElementId getCategoryId() const override { return OST_Rooms; }  // also of rooms that were stored without one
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
    Owner<WallsAround> m_oWallsWhenDrawn;
    bool m_hasFollowedWalls = false;
    mutable Owner<Geometry> m_oFloor;  // the area inside the outline, made on demand
    mutable Outline m_floorBox;        // most points are asked of all rooms, and lie far from them
};
