// Updates after a family was loaded: its driven dimensions, and its existing instances.
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPServerGUIDUtils.h"
#include "Family/Family.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Loading/FamilyLoad.h"
#include "Loading/FamilyLoadFailures.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

// Updates the loose labeled dimensions in the family's own document if it has one, then purges the
// driven dimension data of the loaded family in the host. False means that the content document is
// corrupt or the update failed; in both cases the purge is not reached.
bool updateDimRelatedStuff(Family* family) {
    if (family->isFamilyContentDocCorrupt())
        return false;
    ADocument* host = family->getDocument();
    Family* working = family;
    // Without a FamilyDocument record, `working` remains the loaded family, and the update below
    // runs in the host document itself.
    if (const FamilyDocument* record = family->getFamilyDocument()) {
        ADocument* contentDoc = ContentDocAccessorMutable(host, record->getGUID()).getContentDoc();
        // Has to come before the update, which changes the content document and not the host.
        FamilyDocument::startDrivenTransactionIfNeeded(host, contentDoc, "FamilyLoad__updateDimRelatedStuff");
        working = getOwnerFamily(contentDoc);
    }
    {
        // The block limits the life of this object to the update; it is gone before the loaded
        // family is purged.
        const FamIdSetter newElementsJoin(working->getDocument(), working->getId());
        // The conditions are tested from left to right, so a rebar shape, or a family that doesn't
        // allow direct manipulation, skips the update and counts as a success.
        if (!family->isRebarShape() && allowDirectManipulationOfFamilyParamsForFamily(working) &&
            working->updateForLooseLabeledDimensions(true, false) != Err_Success) {
            host->postFailure(new FailureMessage(FamilyLoadFailures::LooseLabelsNotUpdated));  // visible to the user
            return false;
        }
    }
    family->purgeDrivenDimDataInLoadedFamily();
    // The record has to be asked for again, since `record` ended with its if statement. The atom
    // is touched just for families that have one.
    if (family->getFamilyDocument())
        family->markAtomTouched(AtomType::FamilyDocument);
    return true;
}

// Walks two levels of dependents: from the family to its types, and from these to whatever depends
// on them. The set keeps an id that is reached through two types from being appended twice. `ids`
// is not cleared first.
void collectFamilyInstanceIds(const ADocument* doc, ElementId familyId, Arr<ElementId>* ids) {
    kvo::Set<ElementId> users;
    for (ElementId typeId : ElemDepFunctions::getChildren(doc, familyId))
        for (ElementId id : ElemDepFunctions::getChildren(doc, typeId))
            users.insert(id);
    for (ElementId id : users) {
        // Dependents of a type can be other things than instances, and an instance can depend on a
        // type without being of that type. So the instance's own type has to belong to the family.
        // Callers may therefore rely on getComputedSymbol() not being null for the ids they get.
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        if (type && type->getSymbolFamilyId() == familyId)
            ids->append(id);
    }
}

// ---- Connections ---------------------------------------------------------------------------------------------------

FamilyConnectionRepair::FamilyConnectionRepair(ADocument* host, const Arr<ElementId>& familyIds)
    : m_host(host), m_connections(KeptConnections::Change::NewVersion) {
    for (const ElementId familyId : familyIds) {
        Arr<ElementId> all;
        collectFamilyInstanceIds(host, familyId, &all);
        kvo::Map<kvo::Set<int>, Arr<ElementId>> connected;  // by the connectors of their type, which may hide some
        for (const ElementId id : all) {
            const auto* instance = host->getElementAs<FamilyInstance>(id);
            const ConnectorManager* connectors = instance->getConnectorManager();
            // An instance without occupied connectors has no connection to restore.
            if (!connectors || !connectors->isOccupied(ConnectorType::MaskAll))
                continue;
            // The key is the set of connector indices, whatever their order. If one type has the
            // connectors 1, 2 and 3 and another has 1 and 3, their instances form two groups; two
            // types that both have 1 and 3 share a group. A group is created together with its
            // first id, so add() can read instances[0].
            kvo::Set<int> indices;
            for (const ConnectorData& connector : instance->getComputedSymbol()->getConnectorData())
                indices.insert(connector.getConnectorIdx());
            connected[indices].append(id);
        }
        for (const auto& [indices, ids] : connected)
            add(ids);
    }
}

// All types of a family have their connectors in the same order, so the type of the first instance shows how it has
// changed. It still has the connectors of the old version.
void FamilyConnectionRepair::add(const Arr<ElementId>& instances) {
    const FamilySymbol* type = m_host->getElementAs<FamilyInstance>(instances[0])->getComputedSymbol();
    if (!type->isActive() || type->getConnectorData().empty())
        return;
    const Arr<ConnectorData> before = type->getConnectorData();
    Arr<ConnectorData> after;
    // The new type is made from the parameters of the existing one and is lent to the callback,
    // which takes the connectors out of it. `after` stays empty if the callback isn't called.
    tryFamilySymbol(m_host, type->getSymbolFamily(), FamilyTypePair("New version", type->getParams()),
                    [&](const FamilySymbol& made) { after = made.getConnectorData(); });
    for (const ElementId id : instances)
        m_connections.add(m_host->getElementAs<FamilyInstance>(id), before, *type, after);
    m_instances.append(instances);
}

// To be called once the instances have the new version of their types. The default connectors are
// created first, because restore() needs connectors to attach the kept connections to. Instances
// are looked up again by id, and those that are gone or have lost their connector manager are
// passed over.
void FamilyConnectionRepair::exec() {
    for (const ElementId id : m_instances)
        if (auto* instance = m_host->getElementAs<FamilyInstance>(id); instance && instance->getConnectorManager())
            instance->getConnectorManagerForWrite()->createDefaultConnectors();
    m_connections.restore(m_host);
}

// ---- Instances -----------------------------------------------------------------------------------------------------

namespace {

// Repairs the instances of one family one at a time: followCategory() if the category has changed,
// then completeParts() in either case. It holds a reference to the list of ids, which must outlive
// it.
class InstanceRepair {
public:
    InstanceRepair(ADocument* doc, const Arr<ElementId>& ids, ElementId categoryId)
        : m_doc(doc), m_ids(ids), m_categoryId(categoryId) {}

    // Compares one bit of the two behaviors. If FixedPlacement was set and no longer is, the
    // instance leaves its systems; if it is newly set, the instance gets a default connector
    // manager; if it is equal in both, neither happens. An instance without a connector manager
    // returns before that and is left to completeParts().
    void followCategory(FamilyInstance* instance, int oldBehavior, int newBehavior) const {
        createFamInstUserData(instance, m_categoryId);
        setLossMethod(instance);
        if (!instance->getConnectorManager())
            return;
        const bool was = oldBehavior & MEPBehaviorBits::FixedPlacement,
                   is = newBehavior & MEPBehaviorBits::FixedPlacement;
        if (was && !is)
            leaveSystems(*instance->getConnectorManager());
        else if (!was && is)
            instance->createDefaultConnectorManager();
        notifyOfCategoryChange(instance->getId());
    }

    void completeParts(FamilyInstance* instance) {
        DLLAccess_Ductory::getInstance().onConnectorsRebuilt(instance);
        const FamilySymbol* type = instance->getComputedSymbol();
        if (type && !type->getConnectorData().empty() && !instance->getConnectorManager()) {
            instance->createDefaultConnectorManager();
            // The whole list is handled while its first instance gets its connector manager. Doing
            // this for each instance would send nine notices for three instances instead of three.
            if (instance->getId() == m_ids[0] && DLLAccess_Ductory::getInstance().carriesConnectors(m_categoryId))
                for (ElementId id : m_ids)
                    notifyOfCategoryChange(id);
        }
        // Asked for again here, so that a manager created just above gets its connectors too. An
        // existing instance spec is kept.
        if (ConnectorManager* connectors = instance->getConnectorManagerForWrite()) {
            connectors->createDefaultConnectors();
            if (!instance->getFamInstSpec())
                instance->initInstSpec();
        }
        instance->createDefaultDesignPropertyManager();
        makeHosts2CutConsistent(m_doc, instance, {});
    }

private:
    // Applies to four categories, the fittings and accessories of ducts and pipes. A duct
    // accessory with a connector manager gets the server of method 1 in the duct parameter;
    // without one it gets that of method 0.
    void setLossMethod(FamilyInstance* instance) const {
        const bool isDuct = isOneOf(m_categoryId, {OST_DuctFitting, OST_DuctAccessory});
        if (!isDuct && !isOneOf(m_categoryId, {OST_PipeFitting, OST_PipeAccessory}))
            return;
        const int method = instance->getConnectorManager() ? 1 : 0;
        const StringParameterValue server(MEPServerGUIDUtils::getMEPServerId(m_categoryId, method).toString());
        instance->setParameterValue(
            isDuct ? HYL_DUCT_FITTING_LOSS_METHOD_SERVER_PARAM : HYL_PIPE_FITTING_LOSS_METHOD_SERVER_PARAM, &server);
    }
    // The systems are collected before the first removal, so the loop doesn't depend on a list
    // that the removals change. Each physical connector is paired with each system: two systems
    // and three connectors give six calls.
    void leaveSystems(const ConnectorManager& connectors) const {
        kvo::Set<ElementId> systems;
        connectors.getSystems(&systems);
        for (const ElementId system : systems)
            for (const Connector* connector : connectors.getConnectors(ConnectorType::MaskPhysical))
                DLLAccess_Ductory::getInstance().removeFromSystem(m_doc, connector->connectorId(), system);
    }
    // Removes the instance from its systems, and adds it to those of the new category.
    void notifyOfCategoryChange(ElementId instanceId) const {
        DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
        systems.onCategoryChanged(m_doc, instanceId, false);
        if (systems.carriesConnectors(m_categoryId))
            systems.onCategoryChanged(m_doc, instanceId, true);
    }

    ADocument* m_doc;
    const Arr<ElementId>& m_ids;
    ElementId m_categoryId;
};

}  // namespace

// Without instances this succeeds and skips the regeneration. Otherwise the result is that of a
// single regeneration after the last instance.
Err repairFamilyInstances(ADocument* host, ElementId familyId, ElementId oldCategoryId, ElementId newCategoryId,
                          int oldBehavior, int newBehavior) {
    Arr<ElementId> ids;
    collectFamilyInstanceIds(host, familyId, &ids);
    if (ids.empty())
        return Err_Success;
    // Stays in force until the function returns, and so covers the regeneration as well.
    const UserChangeSetter byUser(host, 2);
    InstanceRepair repair(host, ids, newCategoryId);
    for (ElementId id : ids) {
        auto* instance = host->getElementAs<FamilyInstance>(id);
        if (!instance)
            continue;
        // An invalid old category means that there is nothing to compare with, and is not treated
        // as a change.
        if (oldCategoryId.isValid() && oldCategoryId != newCategoryId)
            repair.followCategory(instance, oldBehavior, newBehavior);
        repair.completeParts(instance);
    }
    return host->regenerate(RegenerateOptions("repairFamilyInstances"));
}
