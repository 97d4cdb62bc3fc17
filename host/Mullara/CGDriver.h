// Divides its host with a curtain grid, and knows all elements of the grid. The lines are separate elements; panels and
// mullions are instances of the types specified by the host's type, unless they are unlocked and have a different type.
//
// A regeneration step updates the grid when the face, a line, a mullion or the type changes, and panels and mullions
// follow it. Afterwards, missing panels are created.
#pragma once

#include "Mullara/CurtainGrid.h"
#include "TovelDB/Document/CellInterface.h"

class CurtainHostAttr;
class HostObj;
class HostObjAttr;
class VWall;

class CGDriver : public Cell {
    A_CLASS(CGDriver)
public:
    CGDriver() = default;
    // Null for hosts without a grid. Changing the driver touches its host.
    static CGDriver* find(const ADocument* doc, ElementId hostId);
    HostObj* getHost() const;
    const CurtainHostAttr* getType() const;
    const CurtainGrid& getCurtainGrid() const { return m_grid; }
    void requestLayout() const;  // touches the grid
    // The face of the host, in the frame from which the distances of lines are measured. The frame stays the same when
    // the curve of a wall is reversed; pass the previous frame to onReversed in that case.
    bool getFace(Trf* frame, double (*spans)[2]) const;
    void onReversed(const Trf& hostFrameBefore);

    // ---- Lines --------------------------------------------------------------------------------------------------
    ElementId getGridLineId(int tag) const;  // -1 for the border
    Arr<ElementId> getGridLineIds() const;
    void addGridLine(ElementId lineId);

    // ---- Panels and mullions ------------------------------------------------------------------------------------
    ElementId getMemberId(const GridPlace& place) const;          // -1 if there is none
    bool takeMember(const GridPlace& place, ElementId memberId);  // false if the grid has no such place
    Arr<ElementId> getMullionsOnLine(const GridPlace& mullion) const;
    // The parameter of the host's type that specifies the type for this place.
    ElementId getTypeParam(const GridPlace& place) const;
    ElementId getDrivingTypeId(const GridPlace& place) const;
    // The master of a computed type. Only the master has its own values.
    static ElementId getMasterTypeId(const Element* type);
    // Unlocked members keep their type when the host's type changes.
    bool isUnlocked(ElementId memberId) const { return m_unlockedIds.count(memberId) != 0; }
    void setUnlocked(ElementId memberId, bool isUnlocked);

    // ---- Walls that replace the panel of a cell (WallsInCells.cpp) --------------------------------------------
    ElementId getWallInCell(ElementId panelId) const;  // -1 if there is none
    Arr<ElementId> getWallsInCells() const;
    // If `wallType` is null, the wall is removed, and the panel is visible again. Fails if the cell has no room.
    Err fillCellWithWall(const GridPlace& place, const HostObjAttr* wallType);

    // ---- Regeneration -------------------------------------------------------------------------------------------
    CurtainGrid makeGrid() const;
    void addGridParents(Arr<Atom>* parents) const;
    bool setGrid(const CurtainGrid& grid);  // false if nothing has changed
    Err fillWithMembers();
    void deleteAll();  // all elements of the grid
    // Copies take over the grid of their original. Their own new elements, such as mullions of a new type, are deleted.
    static void deleteReplaced(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);

    // Cell
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void getAllAtoms(const Element* host, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* host, Arr<RegenStep*>* steps) const override;
    void addFinishParents(const Element* host, Arr<Atom>* parents) const override;
    Err onFinishStep(Element* host) override;
    void addDeletionParents(const Element* host, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* host, UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(const Element* host, DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

private:
    bool isEmptied(const GridPlace& place) const;
    void noteEmptied(const kvo::Closure1<ElementId, bool>& isDeleted);
    void endBesideWalls(const VWall& wall, double (&span)[2]) const;
    struct Change;
    Arr<Change> findChanges() const;  // between the actual members and those required by grid and host type
    struct Seat;
    bool getSeat(const GridPlace& place, Seat* seat) const;
    kvo::Set<ElementId> getElementIds() const;  // lines, panels, mullions, and walls in cells
    Trf getFrameForWalls() const;
    bool areWallsInPlace() const;
    void positionWalls();

    kvo::Map<int, ElementId> m_lineIds;  // by tag
    int m_nextTag = GridLineTag::FirstDrawn;
    bool m_isReversed = false;                             // the host's frame was reversed
    double m_shift = 0.0;                                  // offset from its origin along its X axis
    kvo::Map<GridPlace::Lines, ElementId> m_memberIds[3];  // by kind of place
    kvo::Set<ElementId> m_unlockedIds;
    kvo::Map<GridPlace::Lines, ElementId> m_emptiedFor[2];  // mullions deleted by the user, and their type then
    kvo::Map<ElementId, ElementId> m_wallIds;               // by panel
    Trf m_frameOfWalls;                                     // frame of the grid when the walls were last positioned
    CurtainGrid m_grid;
};
