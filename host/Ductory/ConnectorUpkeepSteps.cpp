/*
 * Runs three regeneration steps that keep what depends on an element's connectors up to date. Each
 * executeOrGetParents is called in two ways: with a list it names the atoms the step depends on,
 * with null it does the work. The work goes through findConnectors, and if the element or its
 * connectors are gone, the step succeeds without doing anything.
 */
#include "Ductory/ConnectorUpkeepSteps.h"

#include "Ductory/MEPConnectorCalculation.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"

static ConnectorManager* findConnectors(const ADocument* doc, ElementId owner) {
    Element* element = doc->getElement(owner);
    return element ? element->getConnectorManagerForWrite() : nullptr;
}

Err HylConnectorCheckPhaseDemolishedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    if (parents) {
        parents->append(Atom(AtomType::Param, getElementId(), PHASE_DEMOLISHED));
        return Err_Success;
    }
    ConnectorManager* connectors = findConnectors(doc, getElementId());
    if (!connectors)
        return Err_Success;
    // Touching the atom of each neighbour makes the steps that depend on it run again. The mask
    // limits this to physical connections.
    for (const ElementId id : connectors->getConnectedObjects(ConnectorType::MaskPhysical))
        doc->markAtomTouched(Atom(AtomType::ConnectorReferences, id));
    return Err_Success;
}

Err MEPUpdateCalculatedParamsStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    ConnectorManager* connectors = findConnectors(doc, getElementId());
    for (int i = 0; connectors && i < connectors->numConnectors(); ++i) {
        Connector* connector = connectors->getAt(i);
        // The atom takes the connector's own index, not the loop position. A connector without a
        // calculation is still a parent, but is skipped when the step runs.
        if (parents)
            parents->append(Atom(AtomType::ConnectorCalculated, getElementId(), connector->connectorId().m_index));
        else if (auto* calculation = findConnectorModifier<MEPConnectorCalculation>(connector))
            calculation->updateCalculatedParams();
    }
    return Err_Success;
}

// Boilers, pumps and valves are chosen for their function, regardless of the connected pipe.
static bool isChosenBySize(const Element& element) {
    return isOneOf(element.getCategoryId(),
                   {OST_DuctFitting, OST_PipeFitting, OST_CableTrayFitting, OST_ConduitFitting});
}

Err CommitDelayedWriteParamsRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    // Null while parents are asked for, so the loop is skipped and none are reported. Otherwise a
    // non-null result proves that the element exists, which the next line needs to dereference it.
    ConnectorManager* connectors = parents ? nullptr : findConnectors(doc, getElementId());
    const bool isFitting = connectors && isChosenBySize(*doc->getElement(getElementId()));
    for (int i = 0; connectors && i < connectors->numConnectors(); ++i)
        if (auto* data = findConnectorModifier<MEPConnectorDataModifier>(connectors->getAt(i)))
            isFitting ? data->commitDelayedWriteParams() : data->clearDelayedWriteParams();
    return Err_Success;
}
