// Nested modes in which parts of a document are edited, such as an in-place family.
#pragma once

#include "TovelDB/Document/AppInfo.h"

class FamilyBase;

class EditModeMgr : public AppInfo {
    A_CLASS(EditModeMgr)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return kInfoType; }

    // Starts a mode in all views, or ends the innermost one.
    static void pushOrPopAll(ADocument* doc, bool push);
    static int getDepth(const ADocument* doc);  // 0 while the document itself is edited

private:
    static constexpr int kInfoType = 1005;

    EditModeMgr() = default;
    int m_depth = 0;
};

// User interface updates when a mode starts or ends. This host has nothing to update.
inline void markBrowserDirty(ADocument*) {}
struct ModScopeAccessUtil {
    static void getModScopeProjectionDB(ADocument*) {}
};
// Upgrades in-place families from before members could be hidden. There are none.
inline void upgradeInPlaceFamElemVisibilityAsNeeded(FamilyBase*) {}
