// Keeps the connectors of a placed component in step with the connector cells of its family.
// createDefaultConnectors pairs cells and connectors by index, then creates, replaces, converts or
// removes connectors until they agree; changeSymbolId prepares connections and systems for another
// type. A surface connector is a master whose slaves are the seats for joining connectors, and a
// slave's index encodes its master's. Warnings about lost connections are posted before the
// connector is changed, because they read the connections it still has.
#define A_SOURCE "Connectors\\FamilyInstanceConnectorManager"
#include "Connectors/FamilyInstanceConnectorManager.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyConnectorPosition.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(FamilyInstanceConnectorManager, ConnectorManager, A_CREATE)
A_FIELDS(FamilyInstanceConnectorManager, 0)

namespace {
class FamilyInstanceConnectorHelper : public ConnectorHelper {
    A_CLASS(FamilyInstanceConnectorHelper)
};
}  // namespace
A_CLASS_DEF(FamilyInstanceConnectorHelper, ConnectorHelper, A_CREATE)
A_FIELDS(FamilyInstanceConnectorHelper, 0)

FamilyInstanceConnectorManager::~FamilyInstanceConnectorManager() = default;

const FamilyInstance* FamilyInstanceConnectorManager::getInstance() const {
    return asKindOf<FamilyInstance>(getElement_());
}

// False for content of a family. While a family is edited in place, the surrounding components still belong to the
// project.
bool FamilyInstanceConnectorManager::isValidFamily() const {
    const FamilyInstance* instance = getInstance();
    const bool isContent = instance && instance->isInAFamily() && getDocument_() && getDocument_()->isFamilyOwned();
    // A null type makes the result false, so a true result also means that the instance, document
    // and type exist. createDefaultConnectors relies on this and uses them without further tests.
    const FamilySymbol* type = instance && getDocument_() && !isContent ? instance->getComputedSymbol() : nullptr;
    return type && DLLAccess_Ductory::getInstance().carriesConnectors(type->getCategoryId());
}

// ---- Connectors of the type --------------------------------------------------------------------------------------

namespace {

// Types may have more array members than the family had when it was saved. The additional members use the connector
// data of their original.
void addDataOfCopies(FamilyBase* family, const FamilySymbol& type) {
    kvo::Map<int, const ConnectorDataCell*> known;
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(&type, &cells);
    for (const ConnectorDataCell* cell : cells)
        known.emplace(cell->m_connectorIdx, cell);
    for (const ConnectorData& place : type.getConnectorData()) {
        // A place that already has a cell is skipped, so it gets no second copy. One whose
        // original has no cell is skipped too, as there is nothing to copy.
        const auto original = known.find(ConnectorElem::getOriginalIndex(place.getConnectorIdx()));
        if (known.count(place.getConnectorIdx()) || original == known.end())
            continue;
        // The copy needs its own index before it is added, or it would stand for the original's
        // place a second time. The family takes ownership.
        Owner<ConnectorDataCell> copy = copyObject(original->second);
        copy->m_connectorIdx = place.getConnectorIdx();
        family->addCell(copy.release());
    }
}

// The family's connectors that also have a position in the type.
Arr<const ConnectorDataCell*> getPlacedCells(const FamilySymbol& type) {
    // The result keeps the order of the cells and doesn't own them. A cell whose index has no
    // place in the type is left out, so no connector is made for it.
    Arr<const ConnectorDataCell*> cells, placed;
    MEPConnectorUtils::getConnectorDataCells(&type, &cells);
    const Arr<ConnectorData>& places = type.getConnectorData();
    for (const ConnectorDataCell* cell : cells)
        if (std::any_of(places.begin(), places.end(),
                        [cell](const ConnectorData& place) { return place.getConnectorIdx() == cell->m_connectorIdx; }))
            placed.append(cell);
    return placed;
}

// Physical connections take precedence: if there are some, they share one warning and the systems
// aren't mentioned. Otherwise there is one warning for each system. Call this while the
// connections still exist.
void warnAboutLostConnection(const FamilyInstanceConnectorManager& manager, ADocument* doc, const ConnectorId& lost) {
    Arr<ElementId> connected;
    manager.getConnectedObjects(lost, &connected, ConnectorType::MaskPhysical);
    if (!connected.empty()) {
        warnAboutLostConnection(doc, connected);
        return;
    }
    manager.getConnectedObjects(lost, &connected, ConnectorType::Logical);
    for (const ElementId system : connected)
        warnAboutLostSystem(doc, lost.m_elementId, system);
}

constexpr FailureDefinitionId kLeavesSystem{"5D0C9A3E-71F6-4B28-9E47-C2A8B36F150D"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kLeavesSystem, FailureSeverity::Warning, {"Failure_LeavesSystem"});

}  // namespace

// One message covers the whole list, and its resolution deletes the elements that were connected,
// not the component.
void warnAboutLostConnection(ADocument* doc, const Arr<ElementId>& connected) {
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::FamilyConnectorDeletedWarning));
    message->setRefsToShow(kvo::Set<ElementId>(connected.begin(), connected.end()));
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(connected));
    doc->postError(std::move(message));
}

// The system must still exist in the document, since its name is read for the message.
void warnAboutLostSystem(ADocument* doc, ElementId component, ElementId system) {
    AString name;
    Owner<FailureMessage> message(new FailureMessage(kLeavesSystem, {component, system}));
    message->setMessageString(doc->getElement(system)->getName(&name));
    doc->postFailure(std::move(message));
}

// Returns false if the component can't carry connectors or no cell has a place in the type. It
// returns true when there are placed cells, and also when the type has yet to be regenerated and
// nothing was done.
bool FamilyInstanceConnectorManager::createDefaultConnectors() {
    if (!isValidFamily())
        return false;
    const FamilyInstance* instance = getInstance();
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type->getGRep() && type->getConnectorData().empty())
        return true;  // the type isn't regenerated yet; this is called again then
    // The family is completed first, with missing data and then with the copies that build on it.
    // getPlacedCells has to come later, or it would miss the new cells.
    if (auto* family = const_cast<FamilyBase*>(instance->getFamInstFamilyBase())) {
        MEPConnectorUtils::computeMissingConnectorData(family);
        addDataOfCopies(family, *type);
    }
    const Arr<const ConnectorDataCell*> cells = getPlacedCells(*type);
    kvo::Set<int> familyIndices;
    for (const ConnectorDataCell* cell : cells) {
        const int index = cell->m_connectorIdx;
        const auto kind = static_cast<ConnectorType::Enum>(cell->m_connectorType);
        const auto domain = static_cast<ConnectorDomainType::Enum>(cell->m_domain);
        familyIndices.insert(index);
        Connector* connector = getConnectorFromConnectorId({ownerId(), index, ConnectorType::MaskFamily});
        // A connector can't change its kind, so it is removed together with its slaves, and the
        // null pointer makes the next step create a new one. Slaves are warned about separately
        // because they hold connections of their own.
        if (connector && connector->connectorType() != kind) {
            warnAboutLostConnection(*this, getDocument_(), connector->connectorId());
            for (const Connector* slave : getSlaveConnectors(index))
                warnAboutLostConnection(*this, getDocument_(), slave->connectorId());
            removeMasterConnector(connector->connectorId());
            connector = nullptr;
        }
        if (!connector || !MEPConnectorUtils::isFamilyConnector(connector)) {
            Connector* made = kind == ConnectorType::Surface
                                  ? MEPConnectorUtils::createFamilySurfaceConnector(getElement_(), kind, domain)
                                  : MEPConnectorUtils::createFamilyConnector(getElement_(), ConnectorType::End, domain);
            if (connector)  // from an older document, without the domain data
                replaceAt(connectorIdToIndex(connector->connectorId()), Owner<Connector>(made));
            else
                addConnector(made, index);
            // The manager now owns the new connector. The old pointer must not be used after the
            // replacement, and the domain test below needs the current one.
            connector = made;
        }
        // A connector made just above was given this domain already, so this concerns existing
        // ones. Their references are dropped before the modifiers are exchanged.
        if (connector->getDomainType() != domain) {
            warnAboutLostConnection(*this, getDocument_(), connector->connectorId());
            connector->removeAllRefs();
            refreshConnectorDomain(connector, domain);
        }
    }
    // By now each cell has its connector, so a different count points to connectors without a
    // cell, or to slaves. Slaves raise the count as well, but removeObsolete keeps those whose
    // master is still in the set.
    if (getConnectors(ConnectorType::MaskFamily).size() != cells.size())
        removeObsolete(familyIndices);
    DLLAccess_Ductory::getInstance().onConnectorsRebuilt(getElement_());
    return !cells.empty();
}

void FamilyInstanceConnectorManager::warnAboutLostConnections() const {
    for (const Connector* connector : getConnectors(ConnectorType::MaskFamily))
        warnAboutLostConnection(*this, getDocument_(), connector->connectorId());
}

// With an empty set this removes all family connectors, which changeSymbolId uses for a type
// without cells.
void FamilyInstanceConnectorManager::removeObsolete(const kvo::Set<int>& familyIndices) {
    for (const Connector* connector : getConnectors(ConnectorType::MaskFamily)) {
        // The id is copied because it is needed for the removal, after the warning has read the
        // connections. For a slave the division gives the master's index, so it stays or goes with
        // its master.
        const ConnectorId id = connector->connectorId();
        const bool isSlave = id.m_type == ConnectorType::SurfaceSlave;
        if (familyIndices.contains(isSlave ? id.m_index / FamilySurfaceConnectorIndex::SurfaceConnectorBase
                                           : id.m_index))
            continue;
        warnAboutLostConnection(*this, getDocument_(), id);
        removeConnector(id);
    }
}

void FamilyInstanceConnectorManager::refreshConnectorDomain(Connector* connector, ConnectorDomainType::Enum domain) {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
    const auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculation>(connector);
    // Both modifiers must be present before either is removed; otherwise the connector stays as it
    // is. What the old ones held isn't carried over to the new ones.
    if (!data || !calculation) {
        A_WARN("Unable to find the connector modifiers.");
        return;
    }
    if (data->getDomainType() == domain)
        return;
    // Has to come before the first modifier is removed, so that the element is told while it is
    // still unchanged.
    preTouchElement();
    connector->removeModifier(data);
    connector->removeModifier(calculation);
    MEPConnectorUtils::addDomainModifiers(connector, domain);
}

// ---- Changing the type -------------------------------------------------------------------------------------------

bool FamilyInstanceConnectorManager::isNewFamily(ElementId newTypeId) const {
    const FamilyInstance* instance = getInstance();
    const auto* newType = getDocument_() ? getDocument_()->getElementAs<FamilySymbol>(newTypeId) : nullptr;
    // If the instance, its type or the new type is missing, this stays null and the answer is
    // false. Another type of the same family also gives false.
    const FamilySymbol* master =
        instance && newType && instance->getComputedSymbol() ? instance->getMasterFamilySymbol() : nullptr;
    return master && master->getSymbolFamily() != newType->getSymbolFamily();
}

namespace {

// Whether a connector of the old family has no counterpart in the new one.
bool hasUnmatched(const Arr<Connector*>& connectors, const FamilySymbol& newType) {
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(&newType, &cells);
    // A match needs the same index, domain and profile. If connector 2 is round and cell 2 of the
    // new type is rectangular, the connector is unmatched. One without a data modifier is
    // unmatched as well, while an empty list gives false.
    return std::any_of(connectors.begin(), connectors.end(), [&](const Connector* connector) {
        const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connector);
        return std::none_of(cells.begin(), cells.end(), [&](const ConnectorDataCell* cell) {
            return cell->m_connectorIdx == connector->connectorId().m_index && data &&
                   data->getDomain() == cell->m_domain && data->profileType() == cell->m_profile;
        });
    });
}

}  // namespace

// Must run while the instance still has its old type, because that is what the new one is compared
// with. Err_Failure is returned only when a different family is work plane based and the instance
// isn't, or the reverse; the other paths return Err_Success, even if there was nothing to do.
Err FamilyInstanceConnectorManager::changeSymbolId(ElementId newTypeId) {
    const FamilyInstance* instance = getInstance();
    if (!instance || instance->isTransient())
        return Err_Success;
    ADocument* doc = getDocument_();
    const bool isNew = isNewFamily(newTypeId);
    const auto* newType = doc ? doc->getElementAs<FamilySymbol>(newTypeId) : nullptr;
    const FamilyBase* newFamily = newType ? newType->getSymbolFamilyBase() : nullptr;
    const FamilySymbol* oldType = instance->getComputedSymbol();
    if (oldType && newFamily && oldType->getSymbolFamilyId() != newType->getSymbolFamilyId() &&
        newFamily->isWorkPlaneBased() != instance->isWorkPlaneBasedInst()) {
        Owner<FailureMessage> message(new FailureMessage(HostObjFailures::HostMismatch));
        message->setRefsToShow(instance->getId());
        doc->postError(std::move(message));
        return Err_Failure;
    }
    if (!isOccupied(ConnectorType::MaskAll))
        return Err_Success;

    DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    const ElementId id = ownerId();
    // Determined before the connectors are removed below, since afterwards there would be none
    // left to compare.
    const bool losesConnectors =
        isNew && newFamily && hasUnmatched(getConnectors(ConnectorType::MaskPhysical), *newType);
    if (isNew && instance->getCategoryId() == OST_ElectricalFixtures) {
        Arr<const ConnectorDataCell*> cells;
        if (newFamily)
            MEPConnectorUtils::getConnectorDataCells(newType, &cells);
        // Membership in a system is read now, because removing the connections below would make it
        // false and updateSystems would be skipped.
        const bool hasNone = newFamily && cells.empty(), isInSystem = isOccupied(ConnectorType::Logical);
        if (hasNone) {
            // The family connectors go first, so that their warnings can still see the
            // connections. Then the remaining ones, such as logical connectors, are disconnected
            // and removed.
            removeObsolete({});
            removeAllConnections(ConnectorType::MaskAll);
            while (numConnectors() > 0)
                removeAt(0);
        }
        if (hasNone && isInSystem)
            systems.updateSystems(doc, id, ElementId());
    }
    constexpr int kFollowsSystems = 0x400;
    const DesignPropertyManager* properties = instance->getDesignPropertyManager();
    if (properties && (properties->getFlags() & kFollowsSystems) && losesConnectors) {
        // Read again because the branch above may have removed everything, and both before
        // updateSystems runs. If that call succeeds the work is done; otherwise physical
        // connections get the update for a type change.
        const bool isInSystem = isOccupied(ConnectorType::Logical),
                   isConnected = isOccupied(ConnectorType::MaskPhysical);
        if (isInSystem && systems.updateSystems(doc, id, ElementId()))
            return Err_Success;
        if (isConnected)
            systems.updateSystemsAfterTypeChange(doc, id, ElementId());
    }
    return Err_Success;
}

// ---- Additional connectors -----------------------------------------------------------------------------------------

ConnectorId FamilyInstanceConnectorManager::addConnector(Connector* connector, int index) {
    // For a logical connector the given index is ignored and the next free system index is used.
    // The check below merely warns, so the connector is added in either case, and a document that
    // is being loaded skips it.
    if (!(connector->connectorType() & ConnectorType::Logical))
        return ConnectorManager::addConnector(connector, index);
    const ADocument* doc = getDocument_();
    if (!(doc && doc->isLoading()) && !DLLAccess_Ductory::getInstance().canHaveLogicalConnectors(getElement_()))
        A_WARN("Trying to add a logical connector to a family instance");
    return ConnectorManager::addConnector(connector, getNextSystemConnectorIndex());
}

int FamilyInstanceConnectorManager::getNextSystemConnectorIndex() const {
    kvo::Set<int> taken;
    for (const Connector* connector : getConnectors(ConnectorType::Logical))
        taken.insert(connector->connectorId().m_index);
    // Takes the lowest free index, so gaps are filled: with 50000 and 50002 taken, the result is
    // 50001.
    int index = 50000;
    while (taken.contains(index))
        ++index;
    return index;
}

// Compares the master index in the connector's data, not the index in its id. Without a match the
// default id is returned.
ConnectorId FamilyInstanceConnectorManager::getMasterConnector(int masterIndex) const {
    for (const Connector* connector : getConnectors(ConnectorType::Surface))
        if (const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
            data && data->getMasterIndex() == masterIndex)
            return connector->connectorId();
    return ConnectorId();
}

// The slaves of master m have indices from m times the base up to just below the next multiple, so
// integer division gives m back. The array is a separate list, which lets callers remove
// connectors while they go through it.
Arr<Connector*> FamilyInstanceConnectorManager::getSlaveConnectors(int masterIndex) const {
    Arr<Connector*> slaves;
    for (Connector* connector : getConnectors(ConnectorType::SurfaceSlave))
        if (connector->connectorId().m_index / FamilySurfaceConnectorIndex::SurfaceConnectorBase == masterIndex)
            slaves.append(connector);
    return slaves;
}

// Counts on from the highest slave and leaves gaps open, unlike system indices. For master 3 and a
// base of B, the first slave gets 3B + 1, and after 3B + 1 and 3B + 4 comes 3B + 5.
int FamilyInstanceConnectorManager::getNextSlaveConnectorIndex(int masterIndex) const {
    int last = masterIndex * FamilySurfaceConnectorIndex::SurfaceConnectorBase;
    for (const Connector* slave : getSlaveConnectors(masterIndex))
        last = std::max(last, slave->connectorId().m_index);
    return last + 1;
}

// Changes nothing, so both overloads of addSlaveSurfaceConnector can call it first. A master is
// full when its next index would fall into the range of the following one: after 3B + (B - 1)
// comes 4B, which divides to 4 instead of 3.
bool FamilyInstanceConnectorManager::canTakeSlave(const Connector* slave, const Connector* master) const {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(master);
    const char* reason = nullptr;
    if (!slave || !master)
        reason = "Invalid Face Connector";
    else if (!data)
        reason = "Invalid surface connector data modifier.";
    else if (!findConnectorModifier<MEPFamilySurfaceConnectorPosition>(slave))
        reason = "Invalid surface connector position modifier.";
    else if (getNextSlaveConnectorIndex(data->getMasterIndex()) / FamilySurfaceConnectorIndex::SurfaceConnectorBase !=
             data->getMasterIndex())
        reason = "No room on the surface connector";
    if (reason)
        A_WARN(reason);
    return !reason;
}

// An invalid id means that the slave wasn't added and still belongs to the caller; after success
// the manager owns it. The offsets are set beforehand, so the slave is already in position when it
// is added.
ConnectorId FamilyInstanceConnectorManager::addSlaveSurfaceConnector(Connector* slave, const Connector* master,
                                                                     double x, double y) {
    if (!canTakeSlave(slave, master))
        return ConnectorId();
    auto* position = findConnectorModifier<MEPFamilySurfaceConnectorPosition>(slave);
    position->setXOffset(x);
    position->setYOffset(y);
    const int index = findConnectorModifier<MEPFamilyConnectorDataModifier>(master)->getMasterIndex();
    return addConnector(slave, getNextSlaveConnectorIndex(index));
}

ConnectorId FamilyInstanceConnectorManager::addSlaveSurfaceConnector(Connector* slave, const Connector* master,
                                                                     const XYZ& point) {
    if (!canTakeSlave(slave, master))
        return ConnectorId();
    const int index = findConnectorModifier<MEPFamilyConnectorDataModifier>(master)->getMasterIndex();
    // Here the slave is added first, since its origin is turned into offsets through the master
    // frame, which is looked up from the connector's element and data.
    const ConnectorId id = addConnector(slave, getNextSlaveConnectorIndex(index));
    findConnectorModifier<MEPFamilySurfaceConnectorPosition>(slave)->setOrigin(point);
    return id;
}

Connector* FamilyInstanceConnectorManager::getSeatFor(const Connector& joining, Connector* connector) {
    if (connector->connectorType() != ConnectorType::Surface)
        return connector;
    // A connector that is already joined gets its existing seat back, so asking twice doesn't
    // create a second slave.
    for (Connector* slave : getSlaveConnectors(connector->connectorId().m_index))
        for (const ConnectorId& ref : slave->getAllRefs())
            if (ref.names(joining.connectorId()))
                return slave;
    XYZ point;  // a connector along a pipe is at its seat
    // The joining connector's own origin is used if it has one. For a curve connector, or if the
    // origin can't be read, the seat goes to the master's origin.
    if (joining.connectorType() == ConnectorType::Curve || joining.getOrigin(&point) != Err_Success)
        connector->getOrigin(&point);
    Owner<Connector> slave(MEPConnectorUtils::createFamilySurfaceConnector(getElement_(), ConnectorType::SurfaceSlave,
                                                                           connector->getDomainType()));
    // Ownership is given up only once the slave has been added. If the master has no room, the
    // owner deletes the slave and the caller gets null.
    return addSlaveSurfaceConnector(slave.get(), connector, point).isValid() ? slave.release() : nullptr;
}

// Larger indices belong to slaves, so they are refused and nothing is removed. A connector that
// isn't a surface has no slaves and is simply removed. Pointers to the master and its slaves are
// invalid afterwards.
void FamilyInstanceConnectorManager::removeMasterConnector(const ConnectorId& id) {
    if (id.m_index > FamilySurfaceConnectorIndex::SurfaceConnectorBase) {
        A_WARN("Invalid Master Index");
        return;
    }
    const Arr<Connector*> slaves = getSlaveConnectors(id.m_index);
    for (int i = slaves.size() - 1; i >= 0; --i)
        removeConnector(slaves[i]->connectorId());
    removeConnector(id);
}
