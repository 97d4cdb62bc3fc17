// What both steps that clean up an end do before it, and when it fails.
#pragma once

#include "JoinCleanup/JoinRecords.h"

class FamilyInstance;

// For EndInfo and OffsetEndInfo. Those along which the end stops may have been turned round since they were recorded.
template <class Record>
void refreshSideJoinCodes(const FamilyInstance* inst, int end, Arr<Record>* records);
// An end that meets the side of another meets nobody behind it. With the flag those stay that pass above or below that
// one.
template <class Record>
void pruneSideJoinedElems(const FamilyInstance* inst, int end, bool keepThosePassing, Arr<Record>* joined);
// Whether an end of another member lies elsewhere: one has moved away, and the joint is about to be taken apart.
bool isComingApart(const FamilyInstance* inst, int end, EndInfoListRef joined);
// An error whose way out takes the end off the one that stands before it in the joint.
Err reportFailedEnd(const FamilyInstance* inst, int end, EndInfoListRef joined);
