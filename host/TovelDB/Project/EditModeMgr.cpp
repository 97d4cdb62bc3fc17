/*
 * Counts the nested edit modes of a document in an AppInfo that the first push creates.
 */
#include "TovelDB/Project/EditModeMgr.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(EditModeMgr, AppInfo, A_CREATE)
A_FIELDS(EditModeMgr, 1, A_F(m_depth))

void EditModeMgr::pushOrPopAll(ADocument* doc, bool push) {
    // Ending a mode when none is open does nothing, so the depth doesn't fall below 0.
    if (!push && getDepth(doc) == 0)
        return;
    auto* modes = AppInfo::getOrCreate<EditModeMgr>(doc, kInfoType);
    modes->preTouchAppInfo();
    modes->m_depth += push ? 1 : -1;
}

int EditModeMgr::getDepth(const ADocument* doc) {
    const auto* modes = asKindOf<EditModeMgr>(AppInfo::getAppInfo(doc, kInfoType));
    return modes ? modes->m_depth : 0;
}
