// Faces created by cutting a solid for a view have their own tags, which count down from the first one.
#pragma once

struct CutFaceTags {
    static constexpr int First = -9999, Last = -99998;
    static constexpr bool contains(int tag) { return tag <= First && tag >= Last; }
};
