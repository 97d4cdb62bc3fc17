// Records types of shared families that are added while another type is regenerated, so that they survive its rollback.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class FamilySymbolTracking : public AppInfo {
    A_CLASS(FamilySymbolTracking)
public:
    explicit FamilySymbolTracking(ADocument* doc) : AppInfo(doc) {}
    int getInfoType() const override { return AppInfoType::FamilySymbolTracking; }
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementSetTransient(ElementId id, ADocument* doc) override;

    void startTracking();
    void clearTrackedIds();
    bool hasNoIdsOutsideRegen() const;
    const kvo::Set<ElementId>& getTrackedIds() const { return m_familySymbolIds; }

    // Null if the document doesn't allow it.
    static FamilySymbolTracking* getOrCreate(ADocument* doc);

private:
    FamilySymbolTracking() = default;

    kvo::Set<ElementId> m_familySymbolIds;
    int m_familySymbolRegenDepth = 0;  // type regenerations in progress
};
