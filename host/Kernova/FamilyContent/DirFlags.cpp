/*
 * Flags each axis along which the normal has a component, so (0.6, 0.8, 0) gives x and y but not
 * z.
 */
#include "Kernova/FamilyContent/DirFlags.h"

#include "Ostrel/ADDTable.h"

#include <cmath>

A_RECORD_DEF(DirFlags)
A_FIELDS(DirFlags, 1, A_F(m_flags))
A_RECORD_DEF(GTagDirFlagsPair)
A_FIELDS(GTagDirFlagsPair, 1, A_F(m_geomTag), A_F(m_dirFlags))

DirFlags::DirFlags(const XYZ& normal) {
    for (int axis = 0; axis < 3; ++axis)
        m_flags[axis] = std::abs(normal.data()[axis]) > kVecTolerance;
}
