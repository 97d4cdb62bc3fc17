// What energy analysis knows of a window, door or panel family, for all of its types at once.
#pragma once

#include "Ostrel/AString.h"

class ADocument;

namespace FamilyUtil {

struct UpdateThermalPropertiesData {
    double m_heatTransferCoefficient = 0.0;  // in display units, W/(m2 K)
    double m_solarHeatGainCoefficient = 0.0;
    double m_visualLightTransmittance = 0.0;
    AString m_analyticConstruction;  // which energy analysis must know
};

// Of the family that the document is about, in a transaction of its own. False, and no change, for other families, for
// an unknown construction, and when the family does not regenerate.
bool updateFamilyThermalProperties(ADocument* doc, const UpdateThermalPropertiesData& request);

}  // namespace FamilyUtil
