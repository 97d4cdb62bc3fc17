#include "Ductory/ConnectorSteps.h"

#include "Ductory/MEPCurve.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(MEPConnectionBehaviorModifier, ConnectorManagerModifier, A_ABSTRACT)
A_FIELDS(MEPConnectionBehaviorModifier, 1)

HylRsConnectorCoordSystemChangedStep::HylRsConnectorCoordSystemChangedStep(const ConnectorId& connector,
                                                                           const Arr<Atom>& parents)
    : DoNothingStep(AtomType::ConnectorPosition, connector.m_elementId, connector.m_index) {
    setParents(parents);
}

// ---- Following -------------------------------------------------------------------------------------------------

HylRsConnectorKeepConnectedStep::HylRsConnectorKeepConnectedStep(const ConnectorId& from, const ConnectorId& to)
    : RegenStep(AtomType::ConnectorLink, to.m_elementId, to.m_index), m_from(from) {}

Err HylRsConnectorKeepConnectedStep::executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) {
    if (parents)
        parents->append(Atom(AtomType::ConnectorPosition, m_from.m_elementId, m_from.m_index));
    return Err_Success;
}

static Connector* findConnector(const ADocument* doc, ElementId elementId, int index) {
    const Element* element = doc->getElement(elementId);
    const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
    return manager ? manager->getConnectorFromConnectorId({elementId, index, ConnectorType::MaskAll}) : nullptr;
}

Connector* HylRsConnectorKeepConnectedStep::fromConnector(const ADocument* doc) const {
    return findConnector(doc, m_from.m_elementId, m_from.m_index);
}

Connector* HylRsConnectorKeepConnectedStep::connector(const ADocument* doc) const {
    Connector* own = findConnector(doc, getElementId(), getAtom().getOtherData());
    const auto isFrom = [this](const ConnectorId& ref) { return ref.names(m_from); };
    return own && std::any_of(own->getAllRefs().begin(), own->getAllRefs().end(), isFrom) ? own : nullptr;
}

// ---- What stands by itself --------------------------------------------------------------------------------------

bool standsByItself(const Element& element) {
    return !asKindOf<MEPCurve>(&element) &&
           !isOneOf(element.getCategoryId(),
                    {OST_DuctFitting, OST_PipeFitting, OST_CableTrayFitting, OST_ConduitFitting, OST_DuctAccessory,
                     OST_PipeAccessory, OST_DuctTerminal, OST_Sprinklers});
}

static constexpr FailureDefinitionId kLifted{"C7E1503A-96D8-4B2F-8A47-0F3B6E95D18C"};
static const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kLifted, FailureSeverity::Warning, {"Failure_LiftedByCurve", 60755}, "Ductory\\ConnectorSteps", __LINE__);

void HylRsConnectorKeepConnectedStep::tellIfLifted(const Element& element, double way) {
    if (std::abs(way) < 0.001 || !element.getAssocLevelId().isValid() || !standsByItself(element))
        return;
    Owner<FailureMessage> message(new FailureMessage(kLifted));
    message->setRefsToShow(element.getId());
    message->setShouldIgnoreAtoms(true);
    element.getDocument()->postFailure(std::move(message));
}

bool MEPConnectionBehaviorModifier::propagateStep_(const Element* owner, const Atom& atom,
                                                   RegenStepRepository* repository, bool secondPass, int) const {
    if (secondPass || atom.getType() != AtomType::ConnectorPosition || atom.getElementId() == owner->getId())
        return false;
    bool added = false;
    for (const Connector* connector : getConnectorManager_()->getConnectors(ConnectorType::MaskPhysical))
        for (const ConnectorId& ref : connector->getAllRefs())
            if (ref.m_elementId == atom.getElementId() && ref.m_index == atom.getOtherData())
                added = repository->addStep(getConnectorKeepConnectedStep(ref, connector->connectorId()),
                                            owner->getDocument()) == Err_Success ||
                        added;
    return added;
}
