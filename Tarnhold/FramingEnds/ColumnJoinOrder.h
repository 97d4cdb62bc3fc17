// Determines which member leads where columns that follow a curve meet beams. If two members followed each other, they
// would never settle.
#pragma once

class ADocument;
class AutoJoinFilter;
class CDJoinInfo;

struct StructColumnJoinOrderUtils {
    // A beam that runs past the joint leads, otherwise the member that is already primary; if there is neither, the
    // column leads. `changed` is set, never cleared. Nothing happens if the filter rejects a member; filter and flag
    // may be null.
    static void updateGeomStepsForSlantedColumnJoin(ADocument* doc, const CDJoinInfo& join,
                                                    const AutoJoinFilter* filter, bool* changed);
};
