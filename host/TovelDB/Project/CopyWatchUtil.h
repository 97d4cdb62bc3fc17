// Elements that are copied from a linked document and watched there. No document can be linked.
#pragma once

#include "Ostrel/ElementId.h"

struct CopyWatchUtil {
    static bool isEligibleCategoryForFixtureCopyWatch(ElementId /*category*/) { return false; }
};
