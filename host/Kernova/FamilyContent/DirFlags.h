// The directions in which a picked part can be moved, with one flag per axis.
#pragma once
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/VecOps.h"

class DirFlags {
    A_RECORD(DirFlags)
public:
    DirFlags() = default;  // all directions
    DirFlags(bool x, bool y, bool z) : m_flags{x, y, z} {}
    // A plane can be moved along every axis that isn't perpendicular to its normal.
    explicit DirFlags(const XYZ& normal);

    bool operator[](int axis) const { return m_flags[axis]; }
    bool operator==(const DirFlags&) const = default;

private:
    bool m_flags[3] = {true, true, true};
};

// The directions for a line in a type's geometry.
class GTagDirFlagsPair {
    A_RECORD(GTagDirFlagsPair)
public:
    GTagDirFlagsPair() = default;
    GTagDirFlagsPair(int tag, const DirFlags& flags) : m_geomTag(tag), m_dirFlags(flags) {}

    int m_geomTag = -1;
    DirFlags m_dirFlags;
};
