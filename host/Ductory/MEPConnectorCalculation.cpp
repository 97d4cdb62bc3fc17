#include "Ductory/MEPConnectorCalculation.h"

#include "Ductory/HylSystem.h"
#include "Ductory/MEPCurve.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(MEPConnectorCalculation, ConnectorModifier, A_CREATE)
A_FIELDS(MEPConnectorCalculation, 1)

const Element* MEPConnectorCalculation::getSystem() const {
    const Connector* connector = getConnector_();
    const ADocument* doc = connector ? connector->getDocument() : nullptr;
    if (!doc)
        return nullptr;
    const HylSystem* found = nullptr;
    for (const ConnectorId& ref : connector->getAllRefs())
        if (const auto* system = doc->getElementAs<HylSystem>(ref.m_elementId);
            system && system->getDomain() == connector->getDomainType())
            if (!found || (system->isPowerCircuit() && !found->isPowerCircuit()))  // a lamp also has its switch
                found = system;
    return found;
}

Err MEPConnectorCalculation::findTakeoffPlacementPoint(const Connector* sitting, const Element* element, XYZ* placement,
                                                       XYZ* direction, const XYZ* point) const {
    const auto* curve = asKindOf<MEPCurve>(element);
    XYZ from;
    if (!curve || (!point && (!sitting || sitting->getOrigin(&from) != Err_Success)))
        return Err_TakeoffNotPlaced;
    if (point)
        from = *point;
    bool isBeyond = false;
    *placement = curve->getNearestPoint(from, &isBeyond);
    *direction = from;
    return isBeyond ? Err_TakeoffMoved : Err_Success;
}

// ---- Told to the user --------------------------------------------------------------------------------------------

static constexpr FailureDefinitionId kTakeoffMoved{"5D0C1C0E-3A5C-4E0B-9C3A-7D4A2F8E6B19"};
static const RegisterFailureDefinition kTakeoffMovedRegistered =
    FailureDefinition::createFailureDefinition(kTakeoffMoved, FailureSeverity::Warning, {"Failure_TakeoffMoved", 60710},
                                               "Ductory\\MEPConnectorCalculation", __LINE__);

void MEPConnectorCalculation::postTakeoffPlacementPointWarning(const Connector* sitting) const {
    Owner<FailureMessage> message(new FailureMessage(kTakeoffMoved));
    message->setRefsToShow(sitting->ownerId());
    sitting->getDocument()->postFailure(std::move(message));
}
