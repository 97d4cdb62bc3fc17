// Records which master types have slaves that can be made by stretching.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "Types/TypeEnumerations.h"

class FamilySymbol;

class StretchableSymMgr : public AppInfo {
    A_CLASS(StretchableSymMgr)
public:
    StretchableSymMgr() = default;
    explicit StretchableSymMgr(ADocument* doc) : AppInfo(doc) {}
    static StretchableSymMgr* getOrCreate(ADocument* doc);       // null if the document doesn't support it
    static const StretchableSymMgr* find(const ADocument* doc);  // null if there is none yet

    StretchVerdict::Enum getStretchVerification(ElementId masterId) const;
    void setStretchVerification(ElementId masterId, StretchVerdict::Enum verdict);

    // AppInfo
    int getInfoType() const override;
    void mergeIntoSelf(const kvo::Set<ElementId>& replaced, const AppInfo* other,
                       const kvo::Set<ElementId>& leftOut) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementSetTransient(ElementId id, ADocument* doc) override;

private:
    kvo::Map<ElementId, bool> m_verificationMap;  // no entry: undecided
};

// The verdict applies to all slaves of the master, starting after the current transaction.
void registerMasterStretchVerification(const FamilySymbol* type, StretchVerdict::Enum verdict);
