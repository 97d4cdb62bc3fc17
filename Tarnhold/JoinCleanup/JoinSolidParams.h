// Measures the end of a member relative to an element that it meets: the width of the end, how deep it must extend into
// the element, and which part of the element's curve it covers. Used to build the solids that concrete ends extend to.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GLine.h"

class CurveLoop;
class Element;
class FamilyInstance;
class Plane;

class JoinSolidParams {
public:
    // The other element may be a wall or a member, and its end may be 2 or 3. Values that can't be calculated are zero,
    // with a warning.
    JoinSolidParams(const FamilyInstance* member, int end, const Element* joined, int joinedEnd, double setback);

    // -1: the end is next to the other element. 0 or 1: it is past that end of it, so that they don't meet.
    int getStartBeyondEnd() const { return m_startBeyondEnd; }
    XYZ getMemberDirection() const { return m_memberDir; }  // pointing out of the member
    XYZ getJoinedDirection() const { return m_joinedDir; }  // at the point nearest to the end
    double getExtension() const { return m_extension; }     // how deep the end extends into the other
    double getMemberSpan() const { return m_memberSpan; }
    // The limits of the covered part: a raw parameter of the curve, or the distance beyond its end.
    double getFootprint(int end) const { return m_footprint[end]; }
    bool isBeyondEnd(int end) const { return m_beyondEnd[end]; }
    // The covered part of the curve. Extended straight beyond its ends, unless something else continues there.
    CurveLoop makePath(const GCurve& curve, bool leadsOn = true) const;

private:
    Err computeHalfWidths();
    Err computeSolidParams();
    Err getJoinPlane(Plane* plane) const;  // the plane in which the covered part is measured
    bool isBehindBent(double angle) const;
    double getLengthBeyondCrossing(const FamilyInstance& member) const;
    OwnerArr<GLine> getSideLines(double angle, double nearHalfWidth) const;
    Err computeFootprint(double angle, double nearHalfWidth);
    void keepWithinRoundWall();

    const FamilyInstance* m_pMember;
    const Element* m_pJoined;
    int m_end, m_joinedEnd;
    double m_setback;
    XYZ m_memberDir, m_joinedDir;
    double m_halfWidth0 = 0, m_halfWidth1 = 0;  // across the member, on both sides of its line
    double m_extension = 0, m_memberSpan = 0;
    double m_footprint[2] = {0, 0};
    bool m_beyondEnd[2] = {false, false};
    int m_startBeyondEnd = 0;
    Owner<GLine> m_oCrossLine;
};

// The diagonal of a member's section, the width of a wall, otherwise 0.
double getJoinElemSpan(const Element* element);
// The direction of the joined element nearest to an end of the member; false if one of them has no curve.
bool getJoinedDirectionAtEnd(const Element* joined, const Element* member, int end, XYZ* direction);
// From 0 to half a turn; 0 if both are parallel, in either sense.
double getAngleBetweenLines(const XYZ& first, const XYZ& second);
