// Joins that AdjustEndGSteps clean up: they are collected as requests for pairs of ends, and applied one after the
// other.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"

class ADocument;
class Element;
class FamilyInstance;

// Type 8 of auto joins is the clean-up of concrete. Ends of -1: all joints of the element.
inline constexpr int kCleanupJoinType = 8;
inline CDAutoJoin makeCleanupRequest(const EndInfo& first, const EndInfo& second, bool cutAnew = false) {
    return CDAutoJoin(first.getElementId(), second.getElementId(), first.getEnd(), second.getEnd(), cutAnew,
                      kCleanupJoinType, -1.0);
}
inline bool isCleanupRequest(const CDAutoJoin& join) { return join.getType() == kCleanupJoinType; }

// What an element still lacks at its joints.
void collectLegacyAutoJoins(const ADocument* doc, const Element* element, Arr<CDAutoJoin>* joins);
// Those for ends only. The filter, which may be null, says who may be joined; `changed`, which may be null, is set,
// never cleared.
void applyLegacyAutoJoins(ADocument* doc, const Arr<CDAutoJoin>& joins, const AutoJoinFilter* filter, bool* changed);
// Both for one joint, after the end was joined to the other.
void rejoinLegacyAtJoin(ADocument* doc, const Element* element, int end, const EndInfo& other);
// After an end of the member came to rest on a column or foundation. What rests there too is joined with it.
void reapplyLegacyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end, bool* changed);
