// How the end of a member lies to one that it meets: how wide it is there, how deep it has to run into the other, and
// which stretch of the other's curve it covers. The solids up to which concrete ends reach are made with it.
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
    // The other may be a wall or a member, and its end 2 or 3. What cannot be worked out is zero, after a warning.
    JoinSolidParams(const FamilyInstance* member, int end, const Element* joined, int joinedEnd, double setback);

    // -1: the end lies beside the other. 0 or 1: beyond that end of it, so that they do not meet.
    int getStartBeyondEnd() const { return m_startBeyondEnd; }
    XYZ getMemberDirection() const { return m_memberDir; }  // out of the member
    XYZ getJoinedDirection() const { return m_joinedDir; }  // at the point nearest to the end
    double getExtension() const { return m_extension; }     // how deep the end reaches
    double getMemberSpan() const { return m_memberSpan; }
    // Where the stretch ends: a raw parameter of the curve, or how far beyond its end.
    double getFootprint(int end) const { return m_footprint[end]; }
    bool isBeyondEnd(int end) const { return m_beyondEnd[end]; }
    // The stretch itself. It is led on straight beyond the ends of the curve, unless something else follows there.
    CurveLoop makePath(const GCurve& curve, bool leadsOn = true) const;

private:
    Err computeHalfWidths();
    Err computeSolidParams();
    Err getJoinPlane(Plane* plane) const;  // in which the stretch is measured
    bool isBehindBent(double angle) const;
    double getLengthBehind(const FamilyInstance& member) const;
    OwnerArr<GLine> getSideLines(double angle, double nearHalfWidth) const;
    Err computeFootprint(double angle, double nearHalfWidth);
    void keepWithinRoundWall();

    const FamilyInstance* m_pMember;
    const Element* m_pJoined;
    int m_end, m_joinedEnd;
    double m_setback;
    XYZ m_memberDir, m_joinedDir;
    double m_halfWidth0 = 0, m_halfWidth1 = 0;  // across the member, to both sides of its line
    double m_extension = 0, m_memberSpan = 0;
    double m_footprint[2] = {0, 0};
    bool m_beyondEnd[2] = {false, false};
    int m_startBeyondEnd = 0;
    Owner<GLine> m_oCrossLine;
};

// The diagonal of a member's section, the width of a wall, and 0 for all others.
double getJoinElemSpan(const Element* element);
// How the other runs where it is next to an end of the member; false when one has no curve.
bool getJoinedDirectionAtEnd(const Element* joined, const Element* member, int end, XYZ* direction);
// An angle in half a turn, from 0 where both run the same way or against each other.
double getAngleBetweenLines(const XYZ& first, const XYZ& second);
