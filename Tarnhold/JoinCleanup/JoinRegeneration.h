// What both clean-up steps have in common: preparing the list of joined elements, and reporting failures.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class FamilyInstance;

// For EndInfo and OffsetEndInfo. Updates the sides of side joins, because elements may have been reversed since they
// were recorded.
template <class Record>
void refreshSideJoinCodes(const FamilyInstance* inst, int end, Arr<Record>* records);
// An end that meets the side of an element doesn't meet anything behind it. `keepPassingMembers`: keeps members that
// pass above or below that element.
template <class Record>
void pruneSideJoinedElems(const FamilyInstance* inst, int end, bool keepPassingMembers, Arr<Record>* joined);
// Whether an end of another member has moved away, which means that the joint is about to be taken apart.
bool isJointSeparating(const FamilyInstance* inst, int end, EndInfoListRef joined);
// Posts an error whose resolution unjoins the end from the element before it in the joint.
Err reportFailedEnd(const FamilyInstance* inst, int end, EndInfoListRef joined);
