// How driven curves are joined: who comes first, on which side of a curve another ends, at what angle they meet.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class ADocument;
class CurveDriver;
class Element;
class GCurve;

// Makes the members one join, in this order: those behind are cut by those before. Every member gets the same list, and
// is reported once. Ends that were in the join before and are not named any more leave it.
Err setJoin(ADocument* doc, const Arr<EndInfo>& members);
// The same for the members that are there already; Err_InvalidInput, and no change, when others are named.
Err setJoinOrder(ADocument* doc, const Arr<EndInfo>& members);
// Takes one end out of its join.
Err unjoinEnd(ADocument* doc, const EndInfo& member);
// Releases an end of an element, or the element as a whole with its sides, from whatever it is joined to. Err_Failure
// without a driving curve.
Err detachEntEnd(ADocument* doc, Element* element, int end, bool = true);
Err detachAll(ADocument* doc, Element* element, bool = false, kvo::Set<ElementId>* = nullptr);

// For an element that is in no document, such as a copy: nobody else is notified.
void forgetJoins(Element* element);

// Makes the members of each join agree again. An entry holds while its element is there and its end belongs to no other
// join. True, and a warning, when something was wrong.
bool repairJoins(ADocument* doc);

// Where a point of a member lies when heights at which both may meet count as that of the other's curve.
XYZ lowerToCurve(const XYZ& point, const Element* member, const Element* other);

// The other's curve, at the height of the member's when both may meet wherever their curves lie: the line of a wall is
// not always as high as the wall.
Owner<GCurve> copyCurveAtHeightOf(const Element& member, const Element& other);

// The side of the other's curve on which the member's body lies: 0 left, 1 right of its direction seen from above. -1
// when they are parallel or do not touch. Also gives the point of the curve and its raw parameter.
int whichSideIsJoinOn(const Element* member, int end, const Element* other, XYZ* point = nullptr,
                      double* param = nullptr);
int whichSideIsJoinOn(const ADocument* doc, ElementId member, int end, ElementId other, XYZ* point = nullptr,
                      double* param = nullptr);

// Whether the end of a beam or brace leans against another one in the same upright plane, as that of a knee brace does.
bool isStrutOn(const Element* member, int end, const Element* other);

// The angle by which the other turns off from the member's outward direction, in (-pi, pi]: 0 straight on, positive to
// the left. `isSquare` asks for a square cut: the corner is sharper than the limit in degrees, or there is none. The
// other flags are false.
Err getJoinAngle(const Element* member, const CurveDriver* driver, int end, const Element* other,
                 const CurveDriver* otherDriver, int otherEnd, double* angle, bool* isSquare, bool* = nullptr,
                 bool* = nullptr, bool* = nullptr, double sharpLimit = 20.0, double = 30.0);

// Whether each point lies within both half widths together of the line through the other.
bool isInsideIntersectingWidth(const XYZ& pointA, const XYZ& directionA, double halfWidthA, const XYZ& pointB,
                               const XYZ& directionB, double halfWidthB, bool = false);
// Whether the end reaches the other's end, or lies beside it within both half widths.
bool endIntersectsJoin(const Element* member, int end, const Element* other, int otherEnd);
// The same for a member's end and an end or side of an element. The width is the member's; negative: the one that its
// driver knows.
bool joinIntersectsElem(const Element* element, int end, const Element* member, int memberEnd, double tolerance,
                        Arr<XYZ>* points = nullptr, double width = -1.0);
