// Divides its host by a curtain grid, and knows what is where. The lines are elements of their own; panels and
// mullions are instances of the types that the host's type names, unless they were unlocked and have one of their own.
//
// A regeneration step lays the grid again when the face, a line, a mullion or the type changes, and panels and mullions
// follow that. Afterwards cells get the panels that they lack.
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
    // Null for hosts without a grid. What changes the driver touches its host.
    static CGDriver* find(const ADocument* doc, ElementId hostId);
    HostObj* getHost() const;
    const CurtainHostAttr* getType() const;
    const CurtainGrid& getCurtainGrid() const { return m_grid; }
    void layAnew() const;  // with the next regeneration
    // The face of the host in the frame from which the distances of lines count. It stays when the curve of a wall is
    // reversed; the one before is given then.
    bool getFace(Trf* frame, double (*spans)[2]) const;
    void onReversed(const Trf& hostFrameBefore);

    // ---- Lines --------------------------------------------------------------------------------------------------
    ElementId getGridLineId(int tag) const;  // -1 for the border
    Arr<ElementId> getGridLineIds() const;
    void addGridLine(ElementId lineId);

    // ---- Panels and mullions ------------------------------------------------------------------------------------
    ElementId getMemberId(const GridPlace& place) const;          // -1 when there is none
    bool takeMember(const GridPlace& place, ElementId memberId);  // false when there is no place for it
    Arr<ElementId> getMullionsOnLine(const GridPlace& mullion) const;
    // The parameter of the host's type that names the type at the place.
    ElementId getTypeParam(const GridPlace& place) const;
    ElementId getDrivingTypeId(const GridPlace& place) const;
    // The type that was chosen, of one that is made for its size. It alone has values of its own.
    static ElementId getMasterTypeId(const Element* type);
    // Unlocked ones keep their type when the host's changes.
    bool isUnlocked(ElementId memberId) const { return m_unlockedIds.count(memberId) != 0; }
    void setUnlocked(ElementId memberId, bool isUnlocked);

    // ---- Walls that fill a cell in place of its panel (WallsInCells.cpp) --------------------------------------
    ElementId getWallInCell(ElementId panelId) const;  // -1 when there is none
    Arr<ElementId> getWallsInCells() const;
    // Null for the type of the wall that is there: the panel shows again. Fails when the cell has no room.
    Err fillCellWithWall(const GridPlace& place, const HostObjAttr* wallType);

    // ---- Regeneration -------------------------------------------------------------------------------------------
    CurtainGrid makeGrid() const;
    void addGridParents(Arr<Atom>* parents) const;
    bool setGrid(const CurtainGrid& grid);  // false when it is the same
    Err fillWithMembers();
    void deleteAll();  // of its elements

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
    Arr<Change> findChanges() const;  // by which the members come to be as the grid and the host's type want them
    struct Seat;
    bool getSeat(const GridPlace& place, Seat* seat) const;
    kvo::Set<ElementId> getElementIds() const;  // lines, panels, mullions, and walls in cells
    Trf getFrameForWalls() const;
    bool areWallsInPlace() const;
    void layWalls();

    kvo::Map<int, ElementId> m_lineIds;  // by tag
    int m_nextTag = GridLineTag::FirstDrawn;
    bool m_isReversed = false;                             // the host's frame has turned round
    double m_shift = 0.0;                                  // from its origin, along its X axis
    kvo::Map<GridPlace::Lines, ElementId> m_memberIds[3];  // by kind of place
    kvo::Set<ElementId> m_unlockedIds;
    kvo::Map<GridPlace::Lines, ElementId> m_emptiedFor[2];  // where the user took a mullion away, and of which type
    kvo::Map<ElementId, ElementId> m_wallIds;               // by panel
    Trf m_frameOfWalls;                                     // of the grid, when they were laid
    CurtainGrid m_grid;
};
