/*
 * Looks up the thermal values of a glazing or door construction by name in a fixed table and
 * copies them to the caller's properties.
 */
#include "Thermion/DLLAccess_Thermion.h"

#include "TovelDB/Families/FamilyThermalProperties.h"

DLLAccess_Thermion* DLLAccess_Thermion::s_pInstance = nullptr;

namespace {
DLLAccess_Thermion s_access;

struct Construction {
    const char* name;
    const char* typeId;
    double heatTransfer;  // W/(m2 K)
    double solarHeatGain;
    double visualLight;
};
// The doors have zeros for solar gain and light, as they let neither through.
constexpr Construction kConstructions[] = {
    {"Single glazing, clear", "SGC", 5.8, 0.86, 0.90},
    {"Double glazing, clear", "DGC", 2.8, 0.76, 0.81},
    {"Double glazing, low emissivity", "DGL", 1.4, 0.60, 0.78},
    {"Triple glazing, low emissivity", "TGL", 0.7, 0.50, 0.71},
    {"Timber door", "TD", 2.2, 0.0, 0.0},
    {"Insulated metal door", "IMD", 1.2, 0.0, 0.0},
};
}  // namespace

bool DLLAccess_Thermion::findAnalyticConstruction(const ADocument*, const AString& name,
                                                  FamilyThermalProperties* out) const {
    for (const Construction& row : kConstructions) {
        // The first row with an equal name wins, so names must stay distinct. "Double glazing,
        // clear" sets DGC, 2.8, 0.76 and 0.81; an unknown name leaves the properties unchanged.
        if (name != row.name)
            continue;
        out->setAnalyticConstructionName(row.name);
        out->setAnalyticConstructionTypeId(row.typeId);
        out->setHeatTransferCoefficient(row.heatTransfer);
        out->setSolarHeatGainCoefficient(row.solarHeatGain);
        out->setVisualLightTransmittance(row.visualLight);
        return true;
    }
    return false;
}
