#include "TovelDB/Project/InEditModeInfoMgr.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(InEditModeInfoMgr, AppInfo, A_CREATE)
A_FIELDS(InEditModeInfoMgr, 1, A_F(m_editedInstanceId))

void InEditModeInfoMgr::setEditedInstanceId(ElementId id) {
    if (id == m_editedInstanceId)
        return;
    preTouchAppInfo();
    m_editedInstanceId = id;
}
