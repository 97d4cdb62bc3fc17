// The modes in which a user edits a part of a document, such as a family that is drawn in place: one inside the other.
#pragma once

#include "TovelDB/Document/AppInfo.h"

class FamilyBase;

class EditModeMgr : public AppInfo {
    A_CLASS(EditModeMgr)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return kInfoType; }

    // Begins a mode in all views, or ends the innermost one, if there is any.
    static void pushOrPopAll(ADocument* doc, bool push);
    static int getDepth(const ADocument* doc);  // 0 while the document itself is edited

private:
    static constexpr int kInfoType = 1005;

    EditModeMgr() = default;
    int m_depth = 0;
};

// What else happens when a mode begins or ends, in an application with windows. Here there is nothing to show.
inline void markBrowserDirty(ADocument*) {}
struct ModScopeAccessUtil {
    static void getModScopeProjectionDB(ADocument*) {}
};
// Members of in-place families that were drawn before members could be hidden. There are none.
inline void upgradeInPlaceFamElemVisibilityAsNeeded(FamilyBase*) {}
