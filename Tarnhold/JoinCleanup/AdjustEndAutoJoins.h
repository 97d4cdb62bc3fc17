// Automatic joins for ends that are cleaned up by AdjustEndGSteps. They are collected as requests for pairs of ends,
// then applied one by one.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"

class ADocument;
class Element;
class FamilyInstance;

// The type of auto-join that cleans up concrete joins. An end of -1 stands for all joints of the element.
inline constexpr int kCleanupJoinType = 8;
inline CDAutoJoin makeCleanupRequest(const EndInfo& first, const EndInfo& second, bool recut = false) {
    return CDAutoJoin(first.getElementId(), second.getElementId(), first.getEnd(), second.getEnd(), recut,
                      kCleanupJoinType, -1.0);
}
inline bool isCleanupRequest(const CDAutoJoin& join) { return join.getType() == kCleanupJoinType; }

// Collects the joins that are still missing at the element's joints.
void collectLegacyAutoJoins(const ADocument* doc, const Element* element, Arr<CDAutoJoin>* joins);
// Applies requests in which at least one side is an end. The filter decides which elements may be joined; `changed` is
// set, never cleared. Both may be null.
void applyLegacyAutoJoins(ADocument* doc, const Arr<CDAutoJoin>& joins, const AutoJoinFilter* filter, bool* changed);
// Collects and applies the requests for a single joint, after the end was joined to `other`.
void rejoinLegacyAtJoin(ADocument* doc, const Element* element, int end, const EndInfo& other);
// Called when an end of the member has been placed on a column or foundation. Joins the member to it, and to other
// members on the same column.
void reapplyLegacyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end, bool* changed);
