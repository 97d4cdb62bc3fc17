/*
 * Remembers the current sketch plane of each view in a map from view to plane. A view without a
 * plane has no entry, rather than one with an invalid id. The map is changed only after
 * preTouchAppInfo, and calls that would change nothing leave it untouched.
 */
#include "TovelDB/Views/SketchPlaneInfo.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

A_CLASS_DEF(SketchPlaneInfo, AppInfo, A_CREATE)
A_FIELDS(SketchPlaneInfo, 1, A_F(m_planeByView))

ElementId SketchPlaneInfo::getCurSPId(const DBView* view, ElementId, ElementId, bool) const {
    // A null view is treated like one without an entry.
    auto found = view ? m_planeByView.find(view->getId()) : m_planeByView.end();
    return found == m_planeByView.end() ? ElementId() : found->second;
}

void SketchPlaneInfo::setCurSPId(const DBView* view, ElementId sketchPlaneId) {
    if (!view || getCurSPId(view) == sketchPlaneId)
        return;
    preTouchAppInfo();
    // An invalid id removes the entry.
    if (sketchPlaneId.isValid())
        m_planeByView[view->getId()] = sketchPlaneId;
    else
        m_planeByView.erase(view->getId());
}

bool SketchPlaneInfo::isSketchPlaneAssocWithView(ElementId sketchPlaneId) const {
    // The map is keyed by view, so finding a plane means looking through the entries.
    return std::any_of(m_planeByView.begin(), m_planeByView.end(),
                       [&](const auto& pair) { return pair.second == sketchPlaneId; });
}

Err SketchPlaneInfo::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    // An entry goes when either its view or its plane is deleted; a plane shared by three views
    // takes three entries with it.
    const auto isGone = [&](const auto& pair) { return ids.contains(pair.first) || ids.contains(pair.second); };
    if (std::any_of(m_planeByView.begin(), m_planeByView.end(), isGone)) {
        preTouchAppInfo();
        std::erase_if(m_planeByView, isGone);
    }
    return Err_Success;
}

const SketchPlaneInfo* getSketchPlaneInfo(const ADocument* doc) {
    return asKindOf<SketchPlaneInfo>(AppInfo::getAppInfo(doc, AppInfoType::SketchPlaneInfo));
}

SketchPlaneInfo* getOrCreateSketchPlaneInfo(ADocument* doc) {
    return AppInfo::getOrCreate<SketchPlaneInfo>(doc, AppInfoType::SketchPlaneInfo);
}
