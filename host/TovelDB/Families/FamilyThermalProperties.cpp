/*
 * Checks thermal data: NaN, infinite or negative values and an empty type id fail, while zero
 * passes.
 */
#include "TovelDB/Families/FamilyThermalProperties.h"

#include <cmath>

bool FamilyThermalProperties::isValid() const {
    for (double value : {m_heatTransferCoefficient, m_solarHeatGainCoefficient, m_visualLightTransmittance})
        if (!std::isfinite(value) || value < 0.0)
            return false;
    return !m_typeId.empty();
}
