// The interface to curtain grids for other modules. For instances that don't belong to a grid, the result is neutral.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Atom;
class Element;
class GCurve;
class HostObj;
class MovePickPredicate;
class Trf;
struct GridPlace;

class DLLAccess_Mullara {
public:
    static const DLLAccess_Mullara& getInstance();

    // ---- Types
    bool isCurtainPanelType(const Element* type) const;
    bool canFillCells(const Element* type) const;  // panels that are placed by their points can't
    bool isMullionType(const Element* type) const;
    bool isCornerMullionType(const Element* type) const;  // used where two grids meet
    // The profile that represents the mullion in plans and sections; -1 if there is none. It can be offset from the
    // mullion's line, and rotated.
    ElementId getProfileTypeId(const Element* mullionType) const;
    void getProfileOffset(const Element* mullionType, double* across, double* along) const;
    double getProfileAngle(const Element* mullionType) const;
    Owner<GCurve> getProfileCurve(const Element* mullionType) const;  // from the line to a side; null without geometry

    // The type that a member gets when another one is requested; null for none. If a panel is replaced with a wall, the
    // panel keeps its type, and `wallTypeId` must be passed to onTypeChanged. The same applies when the wall is removed
    // again.
    Element* getTypeForChange(const Element* instance, Element* target, ElementId* wallTypeId) const;
    void onTypeChanged(Element* instance, ElementId wallTypeId, ElementId* wallId) const;

    // ---- Positions of panels and mullions
    bool placesInGridCell(const Element* instance) const;  // a panel in a wall: the grid has its origin and X axis
    // If `parents` is given, only lists the dependencies.
    Err getGridCellAxis(const Element* instance, XYZOut origin, XYZOut x, Arr<Atom>* parents) const;
    bool computesTrf(const Element* instance) const;  // all other members: the grid determines the complete transform
    Err computeTrf(const Element* instance, Trf* trf) const;
    bool isFlipped(const Element* instance) const;  // same as the host
    // The width and height of a panel, or the length of a mullion and 0. False if there is no room.
    bool getPanelSize(const Element* instance, double* width, double* height) const;
    // Moving a mullion moves its line. If `atoms` is given, only lists what would be touched.
    Err moveMullion(const Element* mullion, const double* vector, Arr<Atom>* atoms) const;
    bool shouldSuppressMullionTrf(const Element* mullion, const MovePickPredicate& moved) const;

    // ---- Members of a grid
    // Registers a new panel or mullion at its place in the grid. If that doesn't exist or is occupied, the instance is
    // deleted by the commit.
    Err makeConsistent(ADocument* doc, const Element* instance) const;
    bool isGridMember(const Element* instance) const;  // a panel or mullion
    bool isGridHeldPanel(const Element* instance) const;
    // Whether it is locked and has the type given by the grid.
    bool isControlledByCurtainGrid(const Element* instance) const;
    bool setLocked(const Element* instance, bool lock) const;   // false if the grid gives it no type
    ElementId getDrivingTypeId(const Element* instance) const;  // -1 if there is none
    bool isPanelTypeRecursive(const Element* panel) const;      // for the panel type specified by its host's type
    // The element with the faces at this point: a panel, or the wall that replaces it; for hosts without a grid, the
    // host itself. Null if there are no panels.
    const Element* getPanelNear(const Element* host, const XYZ& point) const;
    ElementId getPanelCarrierId(const HostObj* hostPanel) const;
    ElementId getLineId(const GridPlace& place, const ADocument* doc, int direction) const;  // -1 for the border
    bool isHidden(const ADocument* doc, const GridPlace* place) const;  // the cell contains a wall, or has no room
};
