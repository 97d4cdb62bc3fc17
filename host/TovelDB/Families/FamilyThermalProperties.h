// Thermal data of a window, door or panel type for energy analysis. Conductances are in W/(m2 K), everything else is a
// fraction of 1.
#pragma once

#include "Ostrel/AString.h"

class FamilyThermalProperties {
public:
    double getHeatTransferCoefficient() const { return m_heatTransferCoefficient; }
    void setHeatTransferCoefficient(double value) { m_heatTransferCoefficient = value; }
    double getSolarHeatGainCoefficient() const { return m_solarHeatGainCoefficient; }
    void setSolarHeatGainCoefficient(double value) { m_solarHeatGainCoefficient = value; }
    double getVisualLightTransmittance() const { return m_visualLightTransmittance; }
    void setVisualLightTransmittance(double value) { m_visualLightTransmittance = value; }
    const AString& getAnalyticConstructionTypeId() const { return m_typeId; }
    void setAnalyticConstructionTypeId(const AString& id) { m_typeId = id; }
    const AString& getAnalyticConstructionName() const { return m_name; }
    void setAnalyticConstructionName(const AString& name) { m_name = name; }

    // Whether a construction is named and all values are finite and not negative.
    bool isValid() const;

private:
    double m_heatTransferCoefficient = 0.0;
    double m_solarHeatGainCoefficient = 0.0;
    double m_visualLightTransmittance = 0.0;
    AString m_typeId;
    AString m_name;
};
