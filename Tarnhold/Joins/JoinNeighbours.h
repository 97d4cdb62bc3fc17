// Who stands next to a member, to either side, when one turns about the place where several meet.
#pragma once

#include "Joins/JoinRecords.h"

class FamilyInstance;

// The places of both among the records; -1: nobody is joined. Both are the same when the member meets one only. Angles are
// those from where the member points to where the others do: the first neighbour lies nearest to three quarters of a turn,
// the second to one quarter. `hasOpenSide`: all meet by their ends, and more than half a turn beyond the member is free.
void findJoinNeighbourIndices(const FamilyInstance* member, EndInfoListRef records, int end, int* first, int* second,
                              bool* hasOpenSide);
