/*
 * Registers both kinds of regeneration data with their positions as fields, one for a single point
 * and one for a pair.
 */
#include "Kernova/FamilyContent/SpatialElementCalculationPointRegenData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(SpatialElementCalculationPointRegenData, FamSymRegenData, A_CREATE)
A_FIELDS(SpatialElementCalculationPointRegenData, 1, A_F(m_position))
A_CLASS_DEF(SpatialElementFromToCalculationPointsRegenData, FamSymRegenData, A_CREATE)
A_FIELDS(SpatialElementFromToCalculationPointsRegenData, 1, A_F(m_from), A_F(m_to))
