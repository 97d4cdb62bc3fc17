// Caches the slave types of each master in a document, because searching all types gets slower with each new one.
// Updated when types are added or deleted. Only contains masters that were queried before.
#pragma once

#include "Ostrel/ElementIdSetWrapperClass.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class FamSymGlobalSlaveCache : public AppInfo {
    A_CLASS(FamSymGlobalSlaveCache)
public:
    explicit FamSymGlobalSlaveCache(ADocument* doc) : AppInfo(doc) {}

    static void registerSlaves(ADocument* doc, ElementId masterId, const kvo::Set<ElementId>& slaves);
    static const kvo::Set<ElementId>* findSlavesOfMaster(const ADocument* doc, ElementId masterId);  // null: not cached

    // Records that an instance has stopped using a slave. Returns true if there may be more unused slaves than `limit`
    // and than slaves in use. The caller should then count them and pass the result to setNumUnusedSlaves.
    static bool noteSlaveLeft(ADocument* doc, ElementId masterId, int limit);
    static void setNumUnusedSlaves(ADocument* doc, ElementId masterId, int count);

    int getInfoType() const override { return AppInfoType::GlobalSlaveCache; }
    void mergeIntoSelf(const kvo::Set<ElementId>& doomed, const AppInfo* other,
                       const kvo::Set<ElementId>& skip) override;
    bool copyAppInfoForUndo() const override { return false; }
    void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementReplaced(ElementId id, ADocument* doc) override;

private:
    FamSymGlobalSlaveCache() = default;  // for reading documents
    void addSlaves(ElementId masterId, const kvo::Set<ElementId>& slaves, bool fromAddition);
    void removeFromMaster(ElementId masterId, ElementId slave);
    void clear();

    kvo::Map<ElementId, ElementIdSetWrapperClass> m_masterToSlavesMap;
    kvo::Map<ElementId, ElementId> m_slaveToMasterMap;
    kvo::Map<ElementId, int> m_numUnused;  // upper limit, by master; not stored, because undo changes it
};
