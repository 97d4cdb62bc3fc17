// Reads old family connectors, whose data sits in one domain record, and converts them to a
// Connector with separate position, data and calculation modifiers. On loading, values once kept
// in the connector itself move into a duct record, which is made on demand.
// upgradeConnectorWithModifier then picks the modifiers by that record, and FamilySurfaceConnector
// replaces just the position step to carry its offsets. The conversion reads the old connector and
// leaves it unchanged.
#define A_SOURCE "Connectors\\FamilyConnector"
#include "Connectors/FamilyConnector.h"

#include "Connectors/FamilyConnectorPosition.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Document/Element.h"

namespace {

// Fields stored in the connector itself before it had a domain record. The pressure drop was always recomputed.
struct OldFields {
    double m_dLossCoefficient = 0.0;
    int m_eSystemType = 0;
    int m_nSection = 0;
};

}  // namespace

// The upgrader calls getHvacDomain for its side effect, which gives a connector without a record a
// duct record. The retired fields go through the same method, so it doesn't matter which of these
// steps comes first.
A_CLASS_DEF(FamilyConnector, Connector, A_CREATE)
A_FIELDS(FamilyConnector, 5, A_F(m_pDomain),
         A_UPGRADER(3, [](FamilyConnector& connector, const ClassUpgradeContext&) { connector.getHvacDomain(); }),
         A_RETIRED(OldFields, m_dLossCoefficient,
                   [](FamilyConnector& connector, double value, const ClassUpgradeContext&) {
                       // Null means that the record belongs to another domain; the old value is
                       // then dropped.
                       if (ConnectorDomainHvac* duct = connector.getHvacDomain())
                           duct->m_dLossCoefficient = value;
                   }),
         A_RETIRED(OldFields, m_nSection,
                   [](FamilyConnector& connector, int value, const ClassUpgradeContext&) {
                       if (ConnectorDomainHvac* duct = connector.getHvacDomain())
                           duct->m_nSection = value;
                   }),
         A_OBSOLETE("m_eSystemType"), A_OBSOLETE("m_dPressureDrop"))
A_CLASS_DEF(FamilySurfaceConnector, FamilyConnector, A_CREATE)
A_FIELDS(FamilySurfaceConnector, 1, A_F(m_dXOffset), A_F(m_dYOffset))

void FamilyConnector::setDomain(ConnectorDomain* domain) {
    // A default-constructed connector has no owner, and then there is no element to announce the
    // change to.
    if (ownerPtr())
        ownerPtr()->preTouch();
    m_pDomain.reset(domain);
}

ConnectorDomainHvac* FamilyConnector::getHvacDomain() {
    if (!m_pDomain)
        m_pDomain.reset(new ConnectorDomainHvac(this));
    return asKindOf<ConnectorDomainHvac>(m_pDomain.get());
}

// ---- Conversion to the current connector ---------------------------------------------------------------------------

Owner<ConnectorModifier> FamilyConnector::createPositionModifier() const {
    return Owner<ConnectorModifier>(new FamilyConnectorPosition);
}
Owner<ConnectorModifier> FamilySurfaceConnector::createPositionModifier() const {
    return Owner<ConnectorModifier>(new MEPFamilySurfaceConnectorPosition(m_dXOffset, m_dYOffset));
}

// The class of the record picks the branch: a pipe record fails the duct test, and its flow,
// demand and coefficient go into a piping modifier. A record of none of the four classes gives an
// empty owner.
Owner<ConnectorModifier> FamilyConnector::createCalculationModifier() const {
    ConnectorModifier* made = nullptr;
    if (const auto* duct = asKindOf<ConnectorDomainHvac>(m_pDomain.get()))
        made = new MEPFamilyConnectorCalculationHvac(duct->m_dFlow, duct->m_dLossCoefficient, duct->m_idSystem,
                                                     duct->m_systemType, duct->m_eDirection, duct->m_nSection);
    else if (const auto* pipe = asKindOf<ConnectorDomainPiping>(m_pDomain.get()))
        made = new MEPFamilyConnectorCalculationPiping(pipe->m_dFlow, pipe->m_dDemand, pipe->m_dCoefficient,
                                                       pipe->m_idSystem, pipe->m_eSystemType, pipe->m_eDirection,
                                                       pipe->m_nSection);
    else if (const auto* wire = asKindOf<ConnectorDomainElectrical>(m_pDomain.get()))
        made = new MEPFamilyConnectorCalculationElectrical(wire->m_idDownstreamCircuit);
    else if (const auto* tray = asKindOf<ConnectorDomainCableTrayConduit>(m_pDomain.get()))
        made = new MEPFamilyConnectorCalculationCtc(tray->m_systemType);
    return Owner<ConnectorModifier>(made);
}

Owner<Connector> FamilyConnector::upgradeConnectorWithModifier() {
    Owner<ConnectorModifier> position = createPositionModifier(), calculation,
                             data = MEPConnectorUtils::createDataModifier(m_pDomain ? m_pDomain->type()
                                                                                    : ConnectorDomainType::Undefined);
    // Without a data modifier the upgrade ends here, and the warning tells a missing record from
    // one whose type has no modifier.
    if (!data)
        return A_WARNED(nullptr, m_pDomain
                                     ? "Undefined domain type when upgrading the family connector modifiers."
                                     : "Empty domain pointer in the original family connector. The upgrade failed.");
    try {
        calculation = createCalculationModifier();
    } catch (const ArgumentException& refused) {  // the file is damaged
        // Refused values cost just this connector: the caller gets null instead of the exception.
        A_WARN(refused.what());
        return nullptr;
    }
    // Created after the early returns, so a failed upgrade leaves no half-filled connector. Owner
    // and connector type carry over from the old one.
    Owner<Connector> connector(new Connector(ownerPtr(), connectorType()));
    for (Owner<ConnectorModifier>* modifier : {&position, &data, &calculation})
        connector->addModifier_(*modifier);
    return connector;
}
