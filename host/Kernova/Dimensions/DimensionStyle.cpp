/*
 * Resolves the arrowhead of a dimension style by reading its LEADER_ARROWHEAD parameter and
 * looking up the stored id, with null if the parameter is absent or holds no id.
 */
#include "Kernova/Dimensions/DimensionStyle.h"

#include "Kernova/Dimensions/LeaderStyle.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(DimensionStyle, ElementType, A_CREATE)
A_FIELDS(DimensionStyle, 1)

LeaderStyle* DimensionStyle::getLeaderStyle() const {
    const Owner<ParameterValue> value = getParameterValue(LEADER_ARROWHEAD);
    return value && value->isElementId() ? getDocument()->getElementAs<LeaderStyle>(value->asElementId()) : nullptr;
}
