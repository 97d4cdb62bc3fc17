/*
 * Holds the connectors of one element, finds them by id and reports or ends their connections. The
 * types argument is a bit mask: getConnectors tests it against the connector's own type, the calls
 * about connections against the type stored for the other end. Adding, replacing and removing
 * touch the element before the lists change. Much of the deletion and regeneration code passes the
 * call on to the modifiers of the manager or of its connectors.
 */
#include "TovelDB/Connectors/ConnectorManager.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include <algorithm>

A_CLASS_DEF(ConnectorManagerModifier, AObject, A_ABSTRACT)
A_FIELDS(ConnectorManagerModifier, 1, A_F(m_manager))
A_CLASS_DEF(ConnectorHelper, AObject, A_ABSTRACT)
A_FIELDS(ConnectorHelper, 0)
A_CLASS_DEF(ConnectorManager, CellInterface, A_CREATE)
A_FIELDS(ConnectorManager, 1, A_F(m_connectors), A_F(m_modifiers))

ConnectorManagerModifier::~ConnectorManagerModifier() = default;
Element* ConnectorManagerModifier::ownerPtr() const { return m_manager ? m_manager->getElement_() : nullptr; }

ConnectorManager::~ConnectorManager() = default;

void ConnectorManager::fieldsReplaced_() {
    m_connectors.removeNulls();
    m_modifiers.removeNulls();
}

void ConnectorManager::addModifier_(Owner<ConnectorManagerModifier>& modifier) {
    if (!modifier)
        return;
    preTouchElement();
    modifier->m_manager = this;
    m_modifiers.append(std::move(modifier));
}

// ---- Connectors ------------------------------------------------------------------------------------------------

ConnectorId ConnectorManager::addConnector(Connector* connector, int index) {
    // The caller picks the index, and it isn't checked here. With a duplicate of the same type,
    // lookups would find only the first.
    preTouchElement();
    connector->m_index = index;
    m_connectors.append(connector);
    return connector->connectorId();
}

Err ConnectorManager::removeConnector(const ConnectorId& id) {
    const int position = connectorIdToIndex(id);
    if (position < 0)
        return Err_NotFound;
    removeAt(position);
    return Err_Success;
}

// Other elements name this connector by element and index, so the index and the refs move over and
// their entries stay valid. Both must be read before set replaces the former connector. The type
// comes from the new connector, and no modifier is told about the refs.
void ConnectorManager::replaceAt(int position, Owner<Connector> connector) {
    preTouchElement();
    connector->m_index = m_connectors[position]->m_index;
    connector->m_refs = m_connectors[position]->m_refs;
    m_connectors.set(position, std::move(connector));
}

// After a null result, which may also mean failure, the connector stays as it is. Replacing in
// place keeps the positions, so the loop can go on counting.
void ConnectorManager::upgradeConnectors() {
    for (int i = 0; i < numConnectors(); ++i)
        if (Owner<Connector> connector = m_connectors[i]->upgradeConnectorWithModifier())
            replaceAt(i, std::move(connector));
}

void ConnectorManager::removeAt(int position) {
    Connector* connector = getAt(position);
    if (!connector)
        return;
    // Must come while the connector still has its owner and index, from which the other ends know
    // which entry to drop.
    connector->removeAllRefs();
    preTouchElement();
    m_connectors.removeAt(position);
}

// Also takes the -1 that connectorIdToIndex returns for no match, so lookups by id give null.
Connector* ConnectorManager::getAt(int position) const {
    return position >= 0 && position < m_connectors.size() ? m_connectors[position] : nullptr;
}

// Appends to what the array already holds. MaskFamily, 49, picks types 1, 16 and 32.
void ConnectorManager::getConnectors(Arr<Connector*>* connectors, int types) const {
    for (Connector* connector : m_connectors)
        if (connector->connectorType() & types)
            connectors->append(connector);
}

Arr<Connector*> ConnectorManager::getConnectors(int types) const {
    Arr<Connector*> connectors;
    getConnectors(&connectors, types);
    return connectors;
}

Connector* ConnectorManager::getConnectorFromConnectorId(const ConnectorId& id) const {
    return getAt(connectorIdToIndex(id));
}

// Element and index have to match, and the type in the id acts as a mask, so an id with type None
// finds nothing. The result is a position: if the first connector has index 7, an id with index 7
// gives 0.
int ConnectorManager::connectorIdToIndex(const ConnectorId& id) const {
    for (int i = 0; i < m_connectors.size(); ++i)
        if ((m_connectors[i]->connectorType() & id.m_type) && m_connectors[i]->connectorId().names(id))
            return i;
    return -1;
}

// ---- Connections -----------------------------------------------------------------------------------------------

void ConnectorManager::getConnectedObjects(const ConnectorId& id, Arr<ElementId>* elements, int types) const {
    // Refs whose element getOtherElement_ doesn't find are left out.
    if (const Connector* connector = getConnectorFromConnectorId(id))
        for (const ConnectorId& other : connector->getAllRefs())
            if ((other.m_type & types) && getOtherElement_(other.m_elementId))
                elements->append(other.m_elementId);
}

// An element joined at two connectors appears twice.
Arr<ElementId> ConnectorManager::getConnectedObjects(int types) const {
    Arr<ElementId> elements;
    for (const Connector* connector : m_connectors)
        getConnectedObjects(connector->connectorId(), &elements, types);
    return elements;
}

bool ConnectorManager::isOccupied(const ConnectorId& id, int types) const {
    Arr<ElementId> elements;
    getConnectedObjects(id, &elements, types);
    return !elements.empty();
}

bool ConnectorManager::isOccupied(int types) const { return !getConnectedObjects(types).empty(); }

Connector* ConnectorManager::findConnectorWhereConnected(ElementId other, int types) const {
    for (Connector* connector : m_connectors)
        for (const ConnectorId& ref : connector->getAllRefs())
            if (ref.m_elementId == other && (ref.m_type & types))
                return connector;
    return nullptr;
}

ConnectorId ConnectorManager::findConnectorIdWhereConnected(ElementId other, int types) const {
    const Connector* connector = findConnectorWhereConnected(other, types);
    return connector ? connector->connectorId() : ConnectorId();
}

// Connectors correspond if both index and type agree. Refs to elements in `inside` are left out.
void ConnectorManager::takeConnectionsOf(const ConnectorManager& former, const kvo::Set<ElementId>& inside) {
    for (const Connector* before : former.m_connectors) {
        const auto now = std::find_if(m_connectors.begin(), m_connectors.end(), [before](const Connector* connector) {
            return connector->m_index == before->m_index && connector->m_type == before->m_type;
        });
        for (const ConnectorId& ref : before->getAllRefs()) {
            if (inside.contains(ref.m_elementId))
                continue;
            // Only this side is written. The other end keeps its entry, which fits as long as the
            // element id is the same. Without a counterpart, the other end has to forget the
            // former connector, or it would go on naming it.
            if (now != m_connectors.end())
                (*now)->nameRef(ref);
            else if (Connector* other = before->findOther(ref))
                other->forgetRef(before->connectorId());
        }
    }
}

void ConnectorManager::removeAllConnections(int types) {
    for (Connector* connector : m_connectors)
        connector->removeAllRefs(types);
}

void ConnectorManager::removeAllConnections(const ConnectorId& id, int types) {
    if (Connector* connector = getConnectorFromConnectorId(id))
        connector->removeAllRefs(types);
}

void ConnectorManager::getSystems(kvo::Set<ElementId>* systems) const {
    for (const ElementId id : getConnectedObjects(ConnectorType::Logical))
        systems->insert(id);
}

// Systems without a valid type are passed over. The element can be dereferenced because
// getConnectedObjects returns only ids whose element was found.
ElementId ConnectorManager::getSystemTypeId() const {
    for (const ElementId id : getConnectedObjects(ConnectorType::Logical))
        if (const ElementId type = getOtherElement_(id)->getTypeId(); type.isValid())
            return type;
    return ElementId();
}

// ---- Deletion --------------------------------------------------------------------------------------------------

void ConnectorManager::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                          kvo::Set<ElementId>* referenced) const {
    if (!referenced)
        return;
    for (const Connector* connector : m_connectors) {
        for (const ConnectorId& ref : connector->getAllRefs())
            referenced->insert(ref.m_elementId);
        for (const ConnectorModifier* modifier : connector->getModifiers())
            modifier->addDeletionParents_(referenced);
    }
}

bool ConnectorManager::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                         const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    for (Connector* connector : m_connectors) {
        // A copy, because forgetRef shortens the list and still reads `ref` while it does so.
        const Arr<ConnectorId> refs = connector->getAllRefs();
        // Only this side is cleared, as the other element is going away.
        for (const ConnectorId& ref : refs)
            if (isDeleted(ref.m_elementId))
                connector->forgetRef(ref);
        for (ConnectorModifier* modifier : connector->getModifiers())
            modifier->updateForDeletion_(isDeleted);
    }
    return false;
}

// ---- Regeneration ----------------------------------------------------------------------------------------------

void ConnectorManager::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    for (const ConnectorManagerModifier* modifier : m_modifiers)
        modifier->getDetermRegenSteps_(element, steps);
}

void ConnectorManager::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    for (const ConnectorManagerModifier* modifier : m_modifiers)
        modifier->getAllAtoms_(element, atoms);
}

bool ConnectorManager::propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository,
                                     bool secondPass, int mode) const {
    bool added = false;
    // The call stands left of ||, so that each modifier is asked even when an earlier one has
    // already added something.
    for (const ConnectorManagerModifier* modifier : m_modifiers)
        added = modifier->propagateStep_(element, atom, repository, secondPass, mode) || added;
    return added;
}

void ConnectorManager::getNonDetermPropChildren(const Element*, kvo::Set<ElementId>* children) const {
    // MaskPhysical is 19 and lacks the Logical bit 4, so systems are left out.
    for (const ElementId id : getConnectedObjects(ConnectorType::MaskPhysical))
        children->insert(id);
}

// The first error ends the step, and the remaining modifiers aren't called.
Err ConnectorManager::onFinishStep(Element*) {
    for (Connector* connector : m_connectors)
        for (ConnectorModifier* modifier : connector->getModifiers())
            if (const Err err = modifier->onFinish_())
                return err;
    return Err_Success;
}
