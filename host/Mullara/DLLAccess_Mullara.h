// Curtain grids, as other modules ask about them. Instances that have no place in a grid get a neutral answer.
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
    bool isMullionType(const Element* type) const;
    bool isCornerMullionType(const Element* type) const;  // they stand where two grids meet
    // A mullion may name a profile that stands for it in plans and sections; -1 when it does not. It lies beside the
    // mullion's line, and turned.
    ElementId getProfileTypeId(const Element* mullionType) const;
    void getProfileOffset(const Element* mullionType, double* across, double* along) const;
    double getProfileAngle(const Element* mullionType) const;
    Owner<GCurve> getProfileCurve(const Element* mullionType) const;  // from the line to a side; null without a shape

    // Which type a member gets when somebody asks for another one; null for none. A panel that is to become a wall
    // keeps its type, and onTypeChanged gets that of the wall; so it is when the wall has to give way.
    Element* getTypeForChange(const Element* instance, Element* target, ElementId* wallTypeId) const;
    void onTypeChanged(Element* instance, ElementId wallTypeId, ElementId* wallId) const;

    // ---- Where panels and mullions stand
    bool placesInGridCell(const Element* instance) const;  // a panel in a wall: the grid knows its origin and X axis
    // With an array it names what these depend on.
    Err getGridCellAxis(const Element* instance, XYZOut origin, XYZOut x, Arr<Atom>* parents) const;
    bool computesTrf(const Element* instance) const;  // all others: the grid knows the whole frame
    Err computeTrf(const Element* instance, Trf* trf) const;
    bool isFlipped(const Element* instance) const;  // as the host is
    // A panel's width and height; a mullion's length, and 0. False when there is no room for it.
    bool getPanelSize(const Element* instance, double* width, double* height) const;
    // A mullion takes its line along. With atoms it only names what would be touched.
    Err moveMullion(const Element* mullion, const double* vector, Arr<Atom>* atoms) const;
    bool shouldSuppressMullionTrf(const Element* mullion, const MovePickPredicate& moved) const;

    // ---- Who belongs to a grid
    // A panel or a mullion that was added takes the place that it names. If there is none, or something is there, it
    // goes with the commit.
    Err makeConsistent(ADocument* doc, const Element* instance) const;
    bool isGridMember(const Element* instance) const;  // a panel or a mullion
    bool isGridHeldPanel(const Element* instance) const;
    // It is locked, and has the type that the grid gives.
    bool isControlledByCurtainGrid(const Element* instance) const;
    bool setLocked(const Element* instance, bool lock) const;   // false when its grid gives it no type
    ElementId getDrivingTypeId(const Element* instance) const;  // -1 when there is none
    bool isPanelTypeRecursive(const Element* panel) const;      // that which the type of its host names
    // What has the faces there: a panel, or the wall in its place; of hosts without a grid themselves. Null: no panels.
    const Element* getPanelNear(const Element* host, const XYZ& point) const;
    ElementId getPanelCarrierId(const HostObj* hostPanel) const;
    ElementId getLineId(const GridPlace& place, const ADocument* doc, int direction) const;  // -1 for the border
    bool isHidden(const ADocument* doc, const GridPlace* place) const;  // a wall fills the cell, or it has no room
};
