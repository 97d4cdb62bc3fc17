// Undo doesn't restore the maps. They are updated from its list of added and deleted types.
#define A_SOURCE "Elem\\FamSymGlobalSlaveCache"
#include "Regeneration/FamSymGlobalSlaveCache.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

// The two maps mirror each other: a slave in the set of master 10 has 10 as its entry in
// m_slaveToMasterMap and is in no other set. Each change must update both.
A_CLASS_DEF(FamSymGlobalSlaveCache, AppInfo, A_CREATE)
A_FIELDS(FamSymGlobalSlaveCache, 1, A_F_OPT(m_masterToSlavesMap, 0, 1, 0), A_F_OPT(m_slaveToMasterMap, 0, 1, 0))

void FamSymGlobalSlaveCache::registerSlaves(ADocument* doc, ElementId masterId, const kvo::Set<ElementId>& slaves) {
    if (auto* cache = AppInfo::getOrCreate<FamSymGlobalSlaveCache>(doc, AppInfoType::GlobalSlaveCache))
        cache->addSlaves(masterId, slaves, false);
}

// Doesn't create the cache. The result points into the map, so don't keep it while types are added
// or deleted.
const kvo::Set<ElementId>* FamSymGlobalSlaveCache::findSlavesOfMaster(const ADocument* doc, ElementId masterId) {
    const auto* cache = asKindOf<FamSymGlobalSlaveCache>(AppInfo::getAppInfo(doc, AppInfoType::GlobalSlaveCache));
    if (!cache)
        return nullptr;
    const auto found = cache->m_masterToSlavesMap.find(masterId);
    return found == cache->m_masterToSlavesMap.end() ? nullptr : &found->second.m_set;
}

bool FamSymGlobalSlaveCache::noteSlaveLeft(ADocument* doc, ElementId masterId, int limit) {
    auto* cache = AppInfo::getOrCreate<FamSymGlobalSlaveCache>(doc, AppInfoType::GlobalSlaveCache);
    const kvo::Set<ElementId>* slaves = cache ? findSlavesOfMaster(doc, masterId) : nullptr;
    if (!slaves)
        return false;
    // Without an earlier count, all slaves might be unused, so their total decides. After that,
    // the count must exceed both the limit and the slaves in use. With limit 10 and 30 slaves, the
    // first call returns true. If the caller then sets 4, later calls return false up to 15 (15
    // are in use) and true from 16 (14 in use).
    const auto [known, isNew] = cache->m_numUnused.emplace(masterId, 0);
    const int count = ++known->second;
    const int most = static_cast<int>(slaves->size());
    return isNew ? most > limit : count > limit && count > most - count;
}

// Replaces the estimate with an exact count, from which noteSlaveLeft goes on. Nothing lowers it
// when a slave is used again, so it can become too high until the next count.
void FamSymGlobalSlaveCache::setNumUnusedSlaves(ADocument* doc, ElementId masterId, int count) {
    if (auto* cache = AppInfo::getOrCreate<FamSymGlobalSlaveCache>(doc, AppInfoType::GlobalSlaveCache))
        cache->m_numUnused[masterId] = count;
}

void FamSymGlobalSlaveCache::addSlaves(ElementId masterId, const kvo::Set<ElementId>& slaves, bool fromAddition) {
    // An empty set leaves no entry, so findSlavesOfMaster still returns null for that master.
    if (!masterId.isValid() || slaves.empty())
        return;
    preTouchAppInfo();
    const bool isNew = !m_masterToSlavesMap.contains(masterId);
    for (ElementId slave : slaves) {
        const auto known = m_slaveToMasterMap.find(slave);
        if (known != m_slaveToMasterMap.end()) {
            if (isNew)
                A_WARN("addSlavesForMaster: Slave already in map!");
            else if (fromAddition && known->second != masterId)
                A_WARN("FamSymGlobalSlaveCache::onElementAddition: Trying to add another master to existing slave!");
            // A slave has one master, so it leaves the old set before its entry is overwritten
            // below.
            if (known->second != masterId)
                removeFromMaster(known->second, slave);
        }
        m_slaveToMasterMap[slave] = masterId;
    }
    m_masterToSlavesMap[masterId].m_set.insert(slaves.begin(), slaves.end());
}

void FamSymGlobalSlaveCache::removeFromMaster(ElementId masterId, ElementId slave) {
    const auto master = m_masterToSlavesMap.find(masterId);
    if (master == m_masterToSlavesMap.end())
        return;
    master->second.m_set.erase(slave);
    // Drops the entry with its last slave, so that the next addition asks the master for its
    // slaves again.
    if (master->second.m_set.empty())
        m_masterToSlavesMap.erase(master);
}

Err FamSymGlobalSlaveCache::onElementAddition(ElementId id, ADocument* doc) {
    const FamilySymbol* type = doc->getElementAs<FamilySymbol>(id);
    const ElementId masterId = type ? type->getMasterSymbolId() : ElementId();
    if (!masterId.isValid() || masterId == id)
        return Err_Success;
    // When the first slave of a master is added, the others are added as well.
    const FamilySymbol* master =
        m_masterToSlavesMap.contains(masterId) ? nullptr : doc->getElementAs<FamilySymbol>(masterId);
    // An entry with just the new slave would pass for the full set. If 11 and 12 exist and 13 is
    // added, an uncached master gets all three, a cached one just 13.
    kvo::Set<ElementId> slaves{id};
    if (master) {
        Arr<ElementId> known;
        master->getSlaveIds(&known);
        slaves.insert(known.begin(), known.end());
    }
    addSlaves(masterId, slaves, true);
    return Err_Success;
}

Err FamSymGlobalSlaveCache::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    for (ElementId id : ids) {
        const auto slave = m_slaveToMasterMap.find(id);
        const auto master = m_masterToSlavesMap.find(id);
        // Most deleted elements needn't be types known here; those leave the cache untouched.
        if (slave == m_slaveToMasterMap.end() && master == m_masterToSlavesMap.end())
            continue;
        preTouchAppInfo();
        if (master != m_masterToSlavesMap.end()) {
            for (ElementId each : master->second.m_set)
                m_slaveToMasterMap.erase(each);
            m_masterToSlavesMap.erase(master);
        }
        if (slave != m_slaveToMasterMap.end()) {
            // Needs the slave's entry to find its master, so that entry is erased afterwards.
            removeFromMaster(slave->second, id);
            m_slaveToMasterMap.erase(slave);
        }
    }
    return Err_Success;
}

// The type may have another master now. Deleting it first removes the old link, so addSlaves
// doesn't warn about a second master. If it is a master itself, its own set is dropped too.
Err FamSymGlobalSlaveCache::onElementReplaced(ElementId id, ADocument* doc) {
    onElementDeletion({id}, doc);
    return onElementAddition(id, doc);
}

void FamSymGlobalSlaveCache::rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) {
    m_numUnused.clear();
    // Without both lists the changes are unknown, so everything is dropped.
    if (!back || !gone) {
        clear();
        return;
    }
    for (ElementId id : *back)
        if (!gone->contains(id))
            onElementAddition(id, getADocument());
    // Deletions come last, so that a type that is gone doesn't stay if an addition above entered
    // it among its master's slaves.
    Arr<ElementId> ids;
    for (ElementId id : *gone)
        ids.append(id);
    onElementDeletion(ids, getADocument());
}

void FamSymGlobalSlaveCache::mergeIntoSelf(const kvo::Set<ElementId>&, const AppInfo*, const kvo::Set<ElementId>&) {
    clear();  // filled again on demand
}

void FamSymGlobalSlaveCache::clear() {
    if (m_masterToSlavesMap.empty() && m_slaveToMasterMap.empty())
        return;
    preTouchAppInfo();
    m_masterToSlavesMap.clear();
    m_slaveToMasterMap.clear();
}
