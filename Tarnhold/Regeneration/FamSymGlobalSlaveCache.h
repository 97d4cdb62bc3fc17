// Which slave types each master has, remembered for the whole document: asking all types for their masters would cost
// more with each type. It follows types that come and go; only masters that somebody asked about are in it.
#pragma once

#include "Ostrel/ElementIdSetWrapperClass.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class FamSymGlobalSlaveCache : public AppInfo {
    A_CLASS(FamSymGlobalSlaveCache)
public:
    explicit FamSymGlobalSlaveCache(ADocument* doc) : AppInfo(doc) {}

    static void registerSlaves(ADocument* doc, ElementId masterId, const kvo::Set<ElementId>& slaves);
    static const kvo::Set<ElementId>* findSlavesOfMaster(const ADocument* doc, ElementId masterId);  // null: not known

    // Instances leave slaves behind. True when there may be more unused ones than the limit, and than are in use: then
    // somebody should look, and say how many there are.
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
    FamSymGlobalSlaveCache() = default;  // when a document is read
    void addSlaves(ElementId masterId, const kvo::Set<ElementId>& slaves, bool fromAddition);
    void removeFromMaster(ElementId masterId, ElementId slave);
    void clear();

    kvo::Map<ElementId, ElementIdSetWrapperClass> m_masterToSlavesMap;
    kvo::Map<ElementId, ElementId> m_slaveToMasterMap;
    kvo::Map<ElementId, int> m_numUnused;  // at most, by master; not stored, as undo changes it
};
