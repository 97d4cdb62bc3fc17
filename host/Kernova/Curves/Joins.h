// How driving curves are joined: the order of members, the side on which a curve ends, the angle at which they meet.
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

// Joins the members in this order: later ones are cut by earlier ones. All members store the same list, and each is
// notified once. Former members that are not in the list leave the join.
Err setJoin(ADocument* doc, const Arr<EndInfo>& members);
// Reorders the members of an existing join. Returns Err_InvalidInput and changes nothing if the members differ.
Err setJoinOrder(ADocument* doc, const Arr<EndInfo>& members);
Err unjoinEnd(ADocument* doc, const EndInfo& member);
// Unjoins an end of an element, or the whole element including its sides. Err_Failure if it has no driving curve.
Err detachEntEnd(ADocument* doc, Element* element, int end, bool = true);
Err detachAll(ADocument* doc, Element* element, bool = false, kvo::Set<ElementId>* = nullptr);

// For an element outside a document, such as a copy: the other members are not notified.
void forgetJoins(Element* element);

// Makes the records of all members consistent. An entry is valid as long as its element exists and its end belongs to
// no other join. Returns true, with a warning, if anything was repaired.
bool repairJoins(ADocument* doc);

// The member's point, lowered to the height of the other's curve if the two may meet at that height.
XYZ lowerToCurve(const XYZ& point, const Element* member, const Element* other);

// A copy of the other's curve, at the height of the member's curve if the two may meet at any height: the location line
// of a wall can be anywhere within its height.
Owner<GCurve> copyCurveAtHeightOf(const Element& member, const Element& other);

// The side of the other's curve on which the member's body lies, seen from above along its direction: 0 left, 1 right,
// -1 if they are parallel or don't touch. Also returns the point on the curve and its raw parameter.
int whichSideIsJoinOn(const Element* member, int end, const Element* other, XYZ* point = nullptr,
                      double* param = nullptr);
int whichSideIsJoinOn(const ADocument* doc, ElementId member, int end, ElementId other, XYZ* point = nullptr,
                      double* param = nullptr);

// Whether the end of a beam or brace leans against another member in the same vertical plane, like a knee brace.
bool isStrutOn(const Element* member, int end, const Element* other);

// The angle between the member's outward direction and the other member, in (-pi, pi]: 0 straight on, positive to the
// left. `isSquare` requests a square cut, because the corner is sharper than the limit (in degrees) or because there is
// no corner. The other flags are set to false.
Err getJoinAngle(const Element* member, const CurveDriver* driver, int end, const Element* other,
                 const CurveDriver* otherDriver, int otherEnd, double* angle, bool* isSquare, bool* = nullptr,
                 bool* = nullptr, bool* = nullptr, double sharpLimit = 20.0, double = 30.0);

// Whether each point is within the sum of both half widths of the line through the other point.
bool isInsideIntersectingWidth(const XYZ& pointA, const XYZ& directionA, double halfWidthA, const XYZ& pointB,
                               const XYZ& directionB, double halfWidthB, bool = false);
// Whether the two ends touch, or lie beside each other within the sum of both half widths.
bool endIntersectsJoin(const Element* member, int end, const Element* other, int otherEnd);
// The same for a member's end and an end or side of an element. A negative width means the width from the member's
// driver.
bool joinIntersectsElem(const Element* element, int end, const Element* member, int memberEnd, double tolerance,
                        Arr<XYZ>* points = nullptr, double width = -1.0);
