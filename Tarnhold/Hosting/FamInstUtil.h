// Helpers for instances: with all their parts, their planes, their joints and their hosts.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"
#include "Wallix/HostEnumerations.h"

class ADocument;
class DBView;
class Element;
class ElementSlowFilter;
class EndInfo;
class FamilyInstance;
class Outline;
class Trf;
class VWall;

struct FamInstUtil {
    // ---- Parts (FamInstUtil_Parts.cpp): these include all parts of the instance and their analytical models -------

    static void makeFamInstPermanent(ADocument* doc, FamilyInstance* instance);
    static void makeFamInstDummy(ADocument* doc, FamilyInstance* instance, bool dummy);

    // ---- Planes (FamInstUtil_Planes.cpp) -------------------------------------------------------------------------

    // The axes of the instance, with its insertion point as the origin. `point` may be null.
    static void getLocation(Trf& trf, const FamilyInstance* instance, XYZOut point = nullptr);

    // The sketch plane of an instance along a curve, or the plane computed by its curve driver.
    // `horizontalBeamUsesDriver`: use the computed plane for horizontal beams even if they have a sketch plane. Outputs
    // may be null.
    static Err getSketchOrComputedPlaneParams(const FamilyInstance* instance, XYZOut origin, XYZOut normal,
                                              bool horizontalBeamUsesDriver);

    // Projects vertically, or perpendicularly to vertical planes. The distance is negative if the plane is below the
    // point; it may be null.
    static Err projectVerticalyOntoPlane(const XYZ& planeOrigin, const XYZ& planeNormal, const XYZ& point,
                                         XYZOut result, double* distance = nullptr);

    // Elements closer than this count as touching.
    static double getSmallOverlap() { return 1.0 / 384; }

    // ---- Joints of framing (LogicalEndJoins.cpp) -----------------------------------------------------------------

    // Ends are 0 and 1; in joins, 2 and 3 stand for the sides of a member.

    // All ends that meet at an end of a member, including its own, then those joined along its side. `needsSideJoin`:
    // apart from direct joins, only include framing that is joined along another member. Err_InvalidInput for elements
    // without such joins.
    static Err getLogicalEndJoins(const FamilyInstance* instance, int end, Arr<EndInfo>* joint, bool needsSideJoin);
    // Framing that is related to the member and touches the point with an end. Err_NotApplicable if nothing depends on
    // the member.
    static Err getPossibleEndJoiners(const FamilyInstance* member, int end, const kvo::Set<ElementId>& excluded,
                                     const XYZ& point, Arr<EndInfo>* joiners, bool needsSideJoin);
    static bool isSideJoinReallyEndJoin(const FamilyInstance* member, const XYZ& point, EndInfo* joined);
    // Whether the height range of an end overlaps that of another instance or of a wall. `isInside`: whether it is
    // entirely within that range.
    static bool doesEndZSpanIntersectBBox(const FamilyInstance* framing, int end, const Element* other,
                                          double tolerance, bool* isInside);
    static bool doBBoxZSpansIntersect(const FamilyInstance* a, const FamilyInstance* b, double tolerance);
    static bool isEndPointInBBox(const FamilyInstance* framing, int end, const FamilyInstance* other, double tolerance);
    static bool isPointInBBox(const Outline& box, const XYZ& point, double tolerance);
    // The bounding box of the computed type or of the master, in type coordinates.
    static Err getSymbolBBox(const FamilyInstance* instance, Outline* box, bool computed);

    // ---- Choosing a host (HostChoice.cpp) ------------------------------------------------------------------------

    // Whether the element is a host of that kind, and at what height its inserts are placed. For a stacked wall, the
    // host is the part that is visible in the view. The view and the outputs may be null; outputs are only written on
    // success.
    static bool canPlaceInHostElem(const ADocument* doc, const DBView* view, FamHost::FamilyHosts kind,
                                   bool allowCurvedWalls, bool, ElementId hostId, Element** host, double* elevation,
                                   InsertHeightCondition::Enum* condition, int* surface);
    // The preferred host if it is at the point, otherwise the best one that passes the filter. The filter, the bounding
    // box of the pasted element and the outputs may be null. If there is no host, the outputs are unchanged.
    static void findHostForPaste(const ADocument& doc, const DBView* view, bool allowCurvedWalls, bool,
                                 const ElementSlowFilter* filter, const double* point, FamHost::FamilyHosts kind,
                                 const Outline* pastedBox, ElementId preferredId, ElementId* hostId, double* elevation);
};

// Curtain walls don't accept inserts, and curved walls only accept some.
class CanHostAcceptInserts : public kvo::Closure1<const VWall&, bool> {
public:
    CanHostAcceptInserts(bool allowCurvedWalls, bool) : m_allowCurvedWalls(allowCurvedWalls) {}
    bool operator()(const VWall& wall) const override;

private:
    bool m_allowCurvedWalls;
};
