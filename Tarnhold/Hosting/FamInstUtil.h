// Small services around whole instances: with all their parts, and with the plane that they lie in.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"
#include "Wallix/HostEnumerations.h"

class ADocument;
class CurveElem;
class DBView;
class Element;
class ElementSlowFilter;
class EndInfo;
class FamilyInstance;
class Outline;
class Trf;
class VWall;

struct FamInstUtil {
    // The instance with all its parts and their analytical models.
    static void makeFamInstPermanent(ADocument* doc, FamilyInstance* instance);
    static void makeFamInstDummy(ADocument* doc, FamilyInstance* instance, bool dummy);

    // The axes of the instance at the point by which it was placed. The point may be null.
    static void getLocation(Trf& trf, const FamilyInstance* instance, XYZOut point = nullptr);

    // The sketch plane of an instance along a curve, or the plane that its curve driver works out. With the flag that
    // is also taken for beams that lie flat, though they have a sketch plane. Outputs may be null.
    static Err getSketchOrComputedPlaneParams(const FamilyInstance* instance, XYZOut origin, XYZOut normal,
                                              bool horizontalBeamUsesDriver);

    // Straight up or down; onto upright planes the shortest way. The distance, which may be null, is negative for
    // planes below the point.
    static Err projectVerticalyOntoPlane(const XYZ& planeOrigin, const XYZ& planeNormal, const XYZ& point,
                                         XYZOut result, double* distance = nullptr);

    // How near things must come to count as touching.
    static double getSmallOverlap() { return 1.0 / 384; }

    // ---- Where framing meets (LogicalEndJoins.cpp) ---------------------------------------------------------------

    // Ends are 0 and 1; in joins 2 and 3 stand for the sides of a member.

    // All ends that meet at an end of a member, its own included, then those that are joined along it. With the flag
    // only framing that is joined along another member is looked for beside the joins. Err_InvalidInput: what has no
    // such joins.
    static Err getLogicalEndJoins(const FamilyInstance* instance, int end, Arr<EndInfo>* joint, bool needsSideJoin);
    // Framing that has something to do with the member and touches the point with an end. Err_NotApplicable: nothing
    // depends on it.
    static Err getPossibleEndJoiners(const FamilyInstance* member, int end, const kvo::Set<ElementId>& excluded,
                                     const XYZ& point, Arr<EndInfo>* joiners, bool needsSideJoin);
    static bool isSideJoinReallyEndJoin(const FamilyInstance* member, const XYZ& point, EndInfo* joined);
    // Whether the heights that an end takes up meet those of another instance or a wall; also whether they lie between.
    static bool doesEndZSpanIntersectBBox(const FamilyInstance* framing, int end, const Element* other,
                                          double tolerance, bool* isInside);
    static bool doBBoxZSpansIntersect(const FamilyInstance* a, const FamilyInstance* b, double tolerance);
    static bool isEndPointInBBox(const FamilyInstance* framing, int end, const FamilyInstance* other, double tolerance);
    static bool isPointInBBox(const Outline& box, const XYZ& point, double tolerance);
    // Of the computed or of the master type, in its own coordinates.
    static Err getSymbolBBox(const FamilyInstance* instance, Outline* box, bool computed);

    // ---- Choosing a host (HostChoice.cpp) ------------------------------------------------------------------------

    // Whether the element is a host of that kind, and how high its inserts stand then. Of a stacked wall, the part that
    // the view (may be null) shows is the host. Outputs may be null; they are written only when it can.
    static bool canPlaceInHostElem(const ADocument* doc, const DBView* view, FamHost::FamilyHosts kind,
                                   bool allowCurvedWalls, bool flag, ElementId hostId, Element** host,
                                   double* elevation, InsertHeightCondition::Enum* condition, int* surface);
    // The preferred host if it is at the point, else the best of all that pass the filter. The filter, the box of what
    // is pasted, and the outputs may be null. Without a host the outputs stay.
    static void findHostForPaste(const ADocument& doc, const DBView* view, bool allowCurvedWalls, bool flag,
                                 const ElementSlowFilter* filter, const double* point, FamHost::FamilyHosts kind,
                                 const Outline* pastedBox, ElementId preferredId, ElementId* hostId, double* elevation);
};

// Curtain walls take no inserts, and curved ones only some.
class CanHostAcceptInserts : public kvo::Closure1<const VWall&, bool> {
public:
    CanHostAcceptInserts(bool allowCurvedWalls, bool flag) : m_allowCurvedWalls(allowCurvedWalls), m_flag(flag) {}
    bool operator()(const VWall& wall) const override;

private:
    bool m_allowCurvedWalls;
    bool m_flag;  // decides nothing
};

// What keeps its distance from things near it: instances and drawn curves alike.
class FamilyInstanceCurveElemOffsetHelper {
public:
    explicit FamilyInstanceCurveElemOffsetHelper(Element* element);
    Element* ptr() const;  // null for other elements
    bool isSlantedColumn() const;
    bool getUseOffsetPos() const;
    void setUseOffsetPos(bool use);
    void clearOffsetPos();
    void updateOffsetPos(ADocument* doc);
    bool getMoveWithGrids(bool top) const;  // an end of a column that leans
    void setMoveWithGrids(bool top, bool moves);

    // Finds again what these elements keep their distances from.
    static void updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids);

private:
    FamilyInstance* m_instance;
    CurveElem* m_curve;
};
