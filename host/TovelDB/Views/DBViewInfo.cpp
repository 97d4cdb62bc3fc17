#include "TovelDB/Views/DBViewInfo.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GView.h"

A_CLASS_DEF(DBViewInfo, AppInfo, A_CREATE)
A_FIELDS(DBViewInfo, 0, A_F(m_projectViewId))

void DBViewInfo::setProjectViewId(ElementId viewId) {
    preTouchAppInfo();
    m_projectViewId = viewId;
}

const DBViewPlan* DBViewInfo::findPlanView(const GView& graphicsView) const {
    constexpr double kSameDirection = 1.0 - kVecTolerance;
    for (ElemIter it(*getADocument(), DBViewPlan::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* plan = static_cast<const DBViewPlan*>(it.getElement());
        XYZ direction;
        plan->getViewDirections(nullptr, nullptr, &direction);
        if (!plan->isUnplaced_() && vecDot(direction, graphicsView.getDirection()) > kSameDirection)
            return plan;
    }
    return nullptr;
}

Err DBViewInfo::onElementAddition(ElementId id, ADocument* doc) {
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
