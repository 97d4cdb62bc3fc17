#include "Ductory/HylSystem.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

A_CLASS_DEF(HylSystem, Element, A_CREATE)
A_FIELDS(HylSystem, 1, A_F(m_domain), A_F(m_classification), A_F(m_name), A_F(m_sourceId),
         A_F_OPT(m_oConnectors, 1, 0, 0))

HylSystem::HylSystem(ADocument* doc, ConnectorDomainType::Enum domain, SystemClassification::Enum classification,
                     const AString& name)
    : Element(doc),
      m_domain(domain),
      m_classification(classification),
      m_name(name),
      m_oConnectors(new ConnectorManager(this)) {
    m_oConnectors->addConnector(new Connector(this, ConnectorType::Logical), 0);
}

HylSystem::~HylSystem() = default;

const AString& HylSystem::getName(AString* name) const { return *name = m_name; }
void HylSystem::onSetName(const AString& name) {
    preTouch();
    m_name = name;
    markAtomTouched(AtomType::ElemName);
}

const ConnectorManager* HylSystem::getConnectorManager() const { return m_oConnectors.get(); }
ConnectorManager* HylSystem::getConnectorManagerForWrite() { return m_oConnectors.get(); }

// ---- Voltage and poles -------------------------------------------------------------------------------------------

static constexpr ElementId kCircuitParams[] = {HYL_ELEC_VOLTAGE, HYL_ELEC_NUMBER_OF_POLES};

bool HylSystem::isPowerCircuit() const {
    return m_domain == ConnectorDomainType::Electrical && m_classification == SystemClassification::Power;
}

bool HylSystem::isCircuitParam(ElementId param) const {
    return isPowerCircuit() && (param == HYL_ELEC_VOLTAGE || param == HYL_ELEC_NUMBER_OF_POLES);
}

Err HylSystem::listParams(Arr<ElementId>* ids) const {
    for (const ElementId param : kCircuitParams)
        if (isCircuitParam(param) && !ids->contains(param))
            ids->append(param);
    return Element::listParams(ids);
}

Owner<ParameterValue> HylSystem::getParameterValueImpl(ElementId paramId) const {
    if (isCircuitParam(paramId) && !getParameterStorage(paramId, nullptr))
        return Owner<ParameterValue>(new SpecialParameterValue(Err_NoValue));
    return Element::getParameterValueImpl(paramId);
}

bool HylSystem::isParameterModifiableImpl(ElementId paramId) const {
    return isCircuitParam(paramId) || Element::isParameterModifiableImpl(paramId);
}

Err HylSystem::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (!isCircuitParam(paramId))
        return Element::setParameterValueImpl(paramId, value);
    const bool isValid = value && (paramId == HYL_ELEC_VOLTAGE
                                       ? value->isDouble() && std::isfinite(value->asDouble()) && value->asDouble() >= 0
                                       : value->isInteger() && value->asInteger() >= 1 && value->asInteger() <= 3);
    if (!isValid)
        return Err_InvalidInput;
    ParamStorage current;
    if (getParameterStorage(paramId, &current) && current == value->asStorage())
        return Err_Success;
    setParameterStorage(paramId, value->asStorage());
    markAtomTouched(AtomType::Param, paramId);
    for (const ConnectorId& member : m_oConnectors->getAt(0)->getAllRefs())  // they tell it, too
        getDocument()->markAtomTouched(Atom(AtomType::Finish, member.m_elementId));
    return Err_Success;
}

// ---- Members ---------------------------------------------------------------------------------------------------

Err HylSystem::addMember(Connector* connector) {
    if (!connector || connector->getDomainType() != m_domain)
        return Err_InvalidInput;
    for (const ElementId param : kCircuitParams)
        if (isCircuitParam(param) && !getParameterStorage(param, nullptr))
            if (const Owner<ParameterValue> own = connector->getParameterValue(param))
                setParameterValueImpl(param, own.get());
    return connector->addRef(m_oConnectors->getAt(0));
}

void HylSystem::setSourceId(ElementId id) {
    preTouch();
    m_sourceId = id;
}

static Arr<ElementId> findSystems(const ConnectorManager& connectors, bool isFed) {
    kvo::Set<ElementId> ids;
    connectors.getSystems(&ids);
    Arr<ElementId> found;
    for (const ElementId id : ids)
        if (const auto* system = asKindOf<HylSystem>(connectors.getOtherElement_(id));
            system && system->isSource(connectors.ownerId()) == isFed)
            found.append(id);
    return found;
}

Arr<ElementId> HylSystem::getDependentSystems(const ConnectorManager& connectors) {
    return findSystems(connectors, true);
}
Arr<ElementId> HylSystem::getParentSystems(const ConnectorManager& connectors) {
    return findSystems(connectors, false);
}

void HylSystem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (referenced && m_sourceId.isValid())
        referenced->insert(m_sourceId);
}

void HylSystem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    if (m_sourceId.isValid() && isDeleted(m_sourceId))
        setSourceId(ElementId());
}
