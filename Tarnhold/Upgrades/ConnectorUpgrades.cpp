// Upgrades connectors of components. The oldest ones have their own classes; in later ones, the values lack a domain.
#define A_SOURCE "Connectors\\MEPFamilyConnectorDataModifier"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Files/Upgrade.h"

// Instances without a connector manager have nothing to upgrade.
static const Upgrade kUseModifiers("UpgradeConnectorsWithModifiers", 2640, [](FamilyInstance& instance) {
    if (ConnectorManager* connectors = instance.getConnectorManagerForWrite())
        connectors->upgradeConnectors();
});

// Gives each connector the data modifier that suits the domain of its calculation modifier.
// Documents owned by a family are left alone.
static void updateConnectorDomains(FamilyInstance& instance) {
    ConnectorManager* connectors = instance.getConnectorManagerForWrite();
    if (!connectors || instance.getDocument()->isFamilyOwned())
        return;
    for (Connector* connector : connectors->getConnectors(ConnectorType::MaskAll)) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
        const auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculation>(connector);
        // Only the calculation modifier knows the domain, so without it the connector stays as it
        // is. The warning is limited to connectors that have a data modifier; those with neither
        // are passed over silently.
        if (!calculation) {
            if (data)
                A_WARN(
                    "Unable to get the calculation modifier when upgrading the "
                    "family data modifier. The upgrade failed!");
            continue;
        }
        // The new modifier is made first, because its class shows whether the present one already
        // fits. If it does, the new one is dropped, so a second run changes nothing.
        Owner<ConnectorModifier> made = MEPConnectorUtils::createDataModifier(calculation->getDomainType());
        if (data && data->getRuntimeClass() == made->getRuntimeClass())
            continue;
        instance.preTouch();
        // The old modifier goes before the new one is added, so the connector never has both. A
        // connector without one simply gets its first.
        if (data)
            connector->removeModifier(data);
        connector->addModifier_(made);
    }
}
static const Upgrade kUpdateConnectorDomains("AddFamilyConnectorDataModDomain", ReleaseVersion::Release6,
                                             "0F84C5F1-3FB6-4CC9-B654-72C2C5E7CBAF", updateConnectorDomains);

// Nothing is left to do, but files list this upgrade, and unknown ones count as newer.
static const Upgrade kKeepLowerEdge("keepHeightsOfLowerEdges", ReleaseVersion::Release10,
                                    "3E3EA7C1-18D1-4325-BA06-2F972AACD230", [](ADocument&) {});
