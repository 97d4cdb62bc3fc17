// Who leads where columns along a curve meet beams. Two members that both follow the other would never come to rest.
#pragma once

class ADocument;
class AutoJoinFilter;
class CDJoinInfo;

struct StructColumnJoinOrderUtils {
    // A beam that carries the column leads, or else the one that leads already; without either the column does.
    // `changed` is set, never cleared. Nothing happens when the filter refuses a member; filter and flag may be null.
    static void updateGeomStepsForSlantedColumnJoin(ADocument* doc, const CDJoinInfo& join,
                                                    const AutoJoinFilter* filter, bool* changed);
};
