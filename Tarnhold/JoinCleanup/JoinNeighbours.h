// Finds the neighbours of a member in a joint: the next members when turning to the left and to the right about the
// joint.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class CurveDriver;
class FamilyInstance;

// The direction out of the member at its end; zero if it has none.
XYZ getOutwardDirection(const CurveDriver& driver, int end);

// Another member of the joint, described by the angle between the two directions. There are two angles, because a
// neighbour along the member is beyond both of its sides, and one that runs past the joint is on both sides.
struct JoinNeighbour {
    int index = -1;  // in the joint
    ElementId id;
    double angleAsFirst = 0, angleAsSecond = 0;
    double overlap = 0;  // common height
    bool isSide = false, isStraightOn = false;
};

class ViewFromEnd {
public:
    ViewFromEnd(const FamilyInstance& member, int end);
    // False if it doesn't count. Columns are optional.
    bool find(int index, const EndInfo& info, bool withColumns, JoinNeighbour* found) const;

private:
    const FamilyInstance& m_member;
    XYZ m_point, m_direction, m_normal;
    double m_span[2] = {0, 0};
};

// The positions of the two neighbours in `records`; -1 if there are none, and the same if there is only one. The first
// neighbour is nearest to three quarters of a turn, the second to one quarter. `hasOpenSide`: all members meet at their
// ends, and more than half a turn opposite the member is free.
void findJoinNeighbourIndices(const FamilyInstance* member, EndInfoListRef records, int end, int* first, int* second,
                              bool* hasOpenSide);
