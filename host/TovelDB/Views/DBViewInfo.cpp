/*
 * Tracks the document's DBViewProject: the first one added is remembered, and deleting it resets
 * the id, so that one added later can take its place.
 */
#include "TovelDB/Views/DBViewInfo.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"

A_CLASS_DEF(DBViewInfo, AppInfo, A_CREATE)
A_FIELDS(DBViewInfo, 0, A_F(m_projectViewId))

void DBViewInfo::setProjectViewId(ElementId viewId) {
    preTouchAppInfo();
    m_projectViewId = viewId;
}

Err DBViewInfo::onElementAddition(ElementId id, ADocument* doc) {
    // While an id is set, further DBViewProject elements are ignored.
    if (!m_projectViewId.isValid() && doc->getElementAs<DBViewProject>(id))
        setProjectViewId(id);
    return Err_Success;
}

Err DBViewInfo::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    for (int i = 0; i < ids.size(); ++i)
        if (m_projectViewId.isValid() && ids[i] == m_projectViewId)
            setProjectViewId(ElementId());
    return Err_Success;
}
