#include "Ductory/HylSystem.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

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

// ---- Members ---------------------------------------------------------------------------------------------------

Err HylSystem::addMember(Connector* connector) {
    return connector && connector->getDomainType() == m_domain ? connector->addRef(m_oConnectors->getAt(0))
                                                               : Err_InvalidInput;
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
