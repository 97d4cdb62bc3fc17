/*
 * Places a clickable control beside a connector of a family instance and decides which system
 * commands fit that connector. The connector is stored as an instance id and an index and looked
 * up at each use, giving null when a link in that chain is missing. The constructor calls
 * readSystems to take a snapshot of domain, system type and memberships. The methods that allow
 * adding, removing and creating start from this snapshot and treat electrical power and switch
 * connectors apart from the rest. generateGRep draws a flip arrow or a bitmap control, depending
 * on what setFlipControl has stored.
 */
#include "Connectors/FamilyConnectorControl.h"

#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/HylSystem.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GControl.h"
#include "Pictal/GElement.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Views/StyleSettings.h"

A_CLASS_DEF(ConnectorControlWithOffset, Element, A_ABSTRACT)
A_FIELDS(ConnectorControlWithOffset, 1)
A_CLASS_DEF(FamilyConnectorControl, ConnectorControlWithOffset, A_CREATE)
A_FIELDS(FamilyConnectorControl, 2, A_F(m_idFamInst), A_F(m_nIndex), A_F(m_nCommand), A_F(m_bitmapType),
         A_OBSOLETE("m_nBitmap"))
A_CLASS_DEF(FamilyFlipControl, FamilyConnectorControl, A_CREATE)
A_FIELDS(FamilyFlipControl, 1)

// ---- Controls beside a connector -----------------------------------------------------------------------------------

ConnectorControlWithOffset::ConnectorControlWithOffset(const ControlledDocAccess& doc, const XYZ* offset)
    : Element(doc), m_offset(offset ? *offset : XYZ()) {}

void ConnectorControlWithOffset::setOffset(const XYZ& offset) {
    // An offset equal within tolerance is no change, so rounding noise doesn't touch the element.
    if (vecAlmostEqual(offset, m_offset))
        return;
    preTouch();
    m_offset = offset;
}

// A non-null array asks for the parents: each connector adds an atom for its position, which makes
// the control depend on where the connector is. With null, the base alone does the work.
Err ConnectorControlWithOffset::finishOrGetParents(Arr<Atom>* parents) {
    if (parents) {
        Arr<ConnectorId> connectors;
        getParentConnectorIds(connectors);
        for (const ConnectorId& id : connectors)
            parents->append(Atom(AtomType::ConnectorPosition, id.m_elementId, id.m_index));
    }
    return Element::finishOrGetParents(parents);
}

// ---- The connector -------------------------------------------------------------------------------------------------

FamilyConnectorControl::FamilyConnectorControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command,
                                               int index, BitmapType::Enum bitmap)
    : ConnectorControlWithOffset(doc),
      m_idFamInst(famInst),
      m_nIndex(index),
      m_nCommand(command),
      m_bitmapType(bitmap) {
    // Comes last because the lookup needs the document, instance id and index set above.
    readSystems();
}

void FamilyConnectorControl::setFamInstId(ElementId id) {
    if (id == m_idFamInst)
        return;
    preTouch();
    m_idFamInst = id;
}

FamilyInstance* FamilyConnectorControl::getInstance() const {
    return getDocument() ? getDocument()->getElementAs<FamilyInstance>(m_idFamInst) : nullptr;
}

// Takes a position instead of using m_nIndex, so a flip control can reach its second connector
// too.
const Connector* FamilyConnectorControl::getConnectorAt(int position) const {
    const FamilyInstance* instance = getInstance();
    const ConnectorManager* manager = instance ? instance->getConnectorManager() : nullptr;
    return manager ? manager->getAt(position) : nullptr;
}

const Connector* FamilyConnectorControl::getConnector() const {
    const Connector* connector = getConnectorAt(m_nIndex);
    return MEPConnectorUtils::isFamilyConnector(connector) ? connector : nullptr;
}

bool FamilyConnectorControl::isConnected(int position) const {
    const Connector* connector = getConnectorAt(position);
    // isFamilyConnector also receives the null of a failed lookup and has to answer false for it,
    // or the next line would dereference it. A connector that was found implies an instance with a
    // manager, so these aren't tested again.
    return MEPConnectorUtils::isFamilyConnector(connector) &&
           getInstance()->getConnectorManager()->isOccupied(connector->connectorId(), ConnectorType::MaskPhysical);
}

XYZ FamilyConnectorControl::getConnectorOrigin() const {
    XYZ origin;
    if (const Connector* connector = getConnector())
        connector->getOrigin(&origin);
    return origin;
}

void FamilyConnectorControl::getParentConnectorIds(Arr<ConnectorId>& ids) const {
    if (const Connector* connector = getConnector())
        ids.append(connector->connectorId());
}

// The midpoint of both connectors: origins (0, 0, 0) and (4, 2, 0) give (2, 1, 0).
XYZ FamilyFlipControl::getConnectorOrigin() const {
    XYZ other;
    if (const Connector* connector = getConnectorAt(m_otherIndex))
        connector->getOrigin(&other);
    return 0.5 * (FamilyConnectorControl::getConnectorOrigin() + other);
}

// ---- Its systems ---------------------------------------------------------------------------------------------------

static ElementId getSystemTypeParam(ConnectorDomainType::Enum domain) {
    switch (domain) {
        case ConnectorDomainType::Hvac:
            return HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM;
        case ConnectorDomainType::Electrical:
            return HYL_ELEC_CIRCUIT_TYPE;
        case ConnectorDomainType::Piping:
            return HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM;
        // The invalid id makes readSystems leave the system type Undefined.
        default:
            return ElementId();
    }
}

// Fills the members that the command tests rely on. Without a data modifier it returns at once and
// their initial values stand.
void FamilyConnectorControl::readSystems() {
    const Connector* connector = getConnectorAt(m_nIndex);
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
    if (!data)
        return;
    m_domain = data->getDomainType();
    int type = SystemClassification::Undefined;
    if (const ElementId param = getSystemTypeParam(m_domain); param.isValid())
        data->getParam(param, type);
    m_systemType = static_cast<SystemClassification::Enum>(type);
    // This asks for logical connections, whereas isConnected asks for physical ones; the two
    // answers are independent.
    m_isInSystem = getInstance()->getConnectorManager()->isOccupied(connector->connectorId(), ConnectorType::Logical);
    for (const ConnectorId& ref : connector->getAllRefs()) {
        const auto* system = getDocument()->getElementAs<HylSystem>(ref.m_elementId);
        // A ref may lead to an element that is no system or to a system of another domain, and
        // neither may set the ids below.
        if (!system || system->getDomain() != m_domain)
            continue;
        m_systemId = system->getId();
        m_isHeldBySystem = system->isSource(m_idFamInst);
        // An electrical connector can be in a power circuit and a switch system at once, so each
        // kind gets its own id.
        if (m_domain != ConnectorDomainType::Electrical)
            continue;
        if (system->getClassification() == SystemClassification::Power)
            m_powerCircuitId = m_systemId;
        else if (system->getClassification() == SystemClassification::Switch)
            m_switchSystemId = m_systemId;
    }
    // The search covers the systems of the whole document and needs m_domain and m_systemType set
    // first. Outside ducts and pipes it is skipped, and m_hasSystemOfType keeps its initial value.
    if (m_domain == ConnectorDomainType::Hvac || m_domain == ConnectorDomainType::Piping)
        m_hasSystemOfType = isAnySystemOfType();
}

bool FamilyConnectorControl::isAnySystemOfType() const {
    const ADocument* doc = getDocument();
    for (const ElementId id : doc->getElementTable().getIds(HylSystem::s_GetARunTimeClass()))
        if (const auto* system = doc->getElementAs<HylSystem>(id);
            system->getDomain() == m_domain && system->getClassification() == m_systemType)
            return true;
    return false;
}

// Power and switch connectors have their own rules. Any other one needs an existing system of its
// type and must not be in a system yet: a duct connector outside any system gets true once the
// document has a duct system of the same classification.
bool FamilyConnectorControl::canAddToSystemGroup() const {
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Power)
        return canAddToPowerCircuit();
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Switch)
        return canAddToSwitchSystem();
    return m_hasSystemOfType && !m_isInSystem;
}

bool FamilyConnectorControl::canRemoveFromSystemGroup() const {
    // An instance that is the source of the system can't be taken out of it, whatever the domain,
    // so this test comes before the special cases.
    if (m_isHeldBySystem)
        return false;
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Power)
        return canRemoveFromPowerCircuit();
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Switch)
        return canRemoveFromSwitchSystem();
    return m_isInSystem;
}

bool FamilyConnectorControl::canCreateSystemGroup() const {
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Power)
        return canCreatePowerCircuit();
    // A switch connector creates no system by this way; canCreateSwitchSystem starts from a power
    // connector instead.
    if (m_domain == ConnectorDomainType::Electrical && m_systemType == SystemClassification::Switch)
        return false;
    return !m_isInSystem;
}

bool FamilyConnectorControl::canCreateSwitchSystem() const {
    return m_systemType == SystemClassification::Power && canAddToSwitchSystem();
}

// A circuit takes its number of poles and voltage from its first member, so the family must define them.
bool FamilyConnectorControl::canCreatePowerCircuit() const {
    if (m_systemType != SystemClassification::Power || !canAddToPowerCircuit())
        return false;
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector());
    for (const ElementId param : {HYL_ELEC_NUMBER_OF_POLES, HYL_ELEC_VOLTAGE}) {
        // Starts as true, so a parameter that can't be queried doesn't block the circuit. With
        // fixed poles but a voltage that isn't fixed, the second pass returns false.
        bool isFixed = true;
        if (data && data->isParamFixed(param, isFixed) == Err_Success && !isFixed)
            return false;
    }
    return true;
}

// ---- The element ---------------------------------------------------------------------------------------------------

GRep* FamilyConnectorControl::generateGRep(const DBView*, bool* visible) {
    *visible = true;
    Owner<GRep> graphics(new GElement);
    Owner<GNode> node;
    // A flip arrow takes its look from the projection style of its category, other controls from
    // their bitmap type.
    if (m_isFlipControl) {
        const ElementId style = getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(
            OST_IOSFlipControl, GStyleType::Projection);
        node.reset(new GBiFlipControl(getOrigin(), m_arrowDirection, style, m_nCommand));
    } else {
        node.reset(generateControlGRep(m_bitmapType, getOrigin(), m_nCommand));
    }
    node->setTag(m_nCommand);
    graphics->attachSubNode(std::move(node));
    return graphics.release();
}

void FamilyConnectorControl::getParentsAtomic(Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::Finish, m_idFamInst));
}

Err FamilyConnectorControl::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    FamilyInstance* instance = getInstance();
    // A drag moves the component, not the control; without an instance it succeeds and moves
    // nothing.
    return instance ? instance->movePick(vector, pick, atoms) : Err_Success;
}

void FamilyConnectorControl::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_idFamInst);
    const Connector* connector = getConnector();
    // A surface slave with exactly one ref depends on the element it refers to as well, so that
    // one becomes a second parent. With no ref or several, just the instance is added here.
    if (connector && connector->connectorType() == ConnectorType::SurfaceSlave && connector->getAllRefs().size() == 1)
        parents->insert(connector->getAllRefs()[0].m_elementId);
}

// Replaces the whole flip state in one call, so no value of an earlier call remains. generateGRep
// itself reads just the flag and the arrow direction.
void FamilyConnectorControl::setFlipControl(bool flip, const XYZ& axis, const XYZ& arrowDirection, const XYZ& centre,
                                            const Arr<int>& first, const Arr<int>& second) {
    m_isFlipControl = flip;
    m_flipAxis = axis;
    m_arrowDirection = arrowDirection;
    m_rotationCentre = centre;
    m_first = first;
    m_second = second;
}
