// Faces that are made where a solid is cut for a view have tags of their own, from the first one downwards.
#pragma once

struct CutFaceTags {
    static constexpr int First = -9999, Last = -99998;
    static constexpr bool contains(int tag) { return tag <= First && tag >= Last; }
};
