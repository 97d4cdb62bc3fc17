/*
 * Registers the style and its stored field, the leader style.
 */
#include "Kernova/Dimensions/SpotElevationStyle.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(SpotElevationStyle, ElementType, A_CREATE)
A_FIELDS(SpotElevationStyle, 1, A_F(m_leaderStyleId))
