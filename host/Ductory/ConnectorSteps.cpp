#include "Ductory/ConnectorSteps.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

#include <algorithm>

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
