// Thermal properties of a window, door or panel family for energy analysis, set for all of its types at once.
#pragma once

#include "Ostrel/AString.h"

class ADocument;

namespace FamilyUtil {

struct UpdateThermalPropertiesData {
    double m_heatTransferCoefficient = 0.0;  // in display units, W/(m2 K)
    double m_solarHeatGainCoefficient = 0.0;
    double m_visualLightTransmittance = 0.0;
    AString m_analyticConstruction;  // must be known to the energy analysis
};

// Updates the document's owner family in its own transaction. Returns false, without changes, for other families, for
// an unknown construction, and if the family can't be regenerated.
bool updateFamilyThermalProperties(ADocument* doc, const UpdateThermalPropertiesData& request);

}  // namespace FamilyUtil
