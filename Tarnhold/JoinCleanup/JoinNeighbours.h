// What is next to a member, to either side, when one turns about the place where several meet.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class CurveDriver;
class FamilyInstance;

// Where a member points at its end; null when it has no direction there.
XYZ getOutwardDirection(const CurveDriver& driver, int end);

// Another one who meets there, by the angles from where the member points to where it does. One that lies along the
// member is beyond both of its sides, and one that goes on both ways is on both: they have an angle for either.
struct JoinNeighbour {
    int index = -1;  // among those who meet
    ElementId id;
    double angleAsFirst = 0, angleAsSecond = 0;
    double overlap = 0;  // in height
    bool isSide = false, isStraightOn = false;
};

class ViewFromEnd {
public:
    ViewFromEnd(const FamilyInstance& member, int end);
    // False: it does not count. Columns only count for some.
    bool find(int index, const EndInfo& info, bool withColumns, JoinNeighbour* found) const;

private:
    const FamilyInstance& m_member;
    XYZ m_point, m_direction, m_normal;
    double m_span[2] = {0, 0};
};

// The places of both among the records; -1: nobody is joined. Both are the same when the member meets one only. The
// first neighbour lies nearest to three quarters of a turn, the second to one quarter. `hasOpenSide`: all meet by their
// ends, and more than half a turn beyond the member is free.
void findJoinNeighbourIndices(const FamilyInstance* member, EndInfoListRef records, int end, int* first, int* second,
                              bool* hasOpenSide);
