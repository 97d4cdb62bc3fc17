// Ranks views by type to find the best one for a document's preview image, and stores the selected
// view, a forced update and the preferred type. kOrder serves both as the list of accepted types
// and as their ranking, so its order matters. The preferred type outlives the deletion of the
// selected view, which only clears the id.
#define A_SOURCE "Views\\DocumentPreviewSettings"
#include "TovelDB/Views/DocumentPreviewSettings.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>
#include <iterator>

A_CLASS_DEF(DocumentPreviewSettings, AppInfo, A_CREATE)
A_FIELDS(DocumentPreviewSettings, 0, A_F(m_viewId), A_F(m_isUpdateForced), A_F(m_preferredKind))

namespace {
constexpr ViewType::Enum kOrder[] = {ViewType::ThreeD, ViewType::FloorPlan, ViewType::CeilingPlan, ViewType::Section,
                                     ViewType::Drafting};
}

void DocumentPreviewSettings::setPreviewDBViewID(ElementId viewId) {
    if (viewId == m_viewId)
        return;
    preTouchAppInfo();
    m_viewId = viewId;
}

void DocumentPreviewSettings::setForceUpdatePreview(bool force) {
    if (force == m_isUpdateForced)
        return;
    preTouchAppInfo();
    m_isUpdateForced = force;
}

Err DocumentPreviewSettings::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    if (m_viewId.isValid() && ids.contains(m_viewId))
        setPreviewDBViewID(ElementId());
    return Err_Success;
}

bool DocumentPreviewSettings::isViewIdValidForPreview(const ADocument* doc, ElementId viewId) {
    const auto* view = doc ? doc->getElementAs<DBView>(viewId) : nullptr;
    return view && !view->isUnplaced_() && std::ranges::count(kOrder, view->getViewType()) > 0;
}

// Lower is better. With Section preferred, a section gets -1, a 3D view 0 and a floor plan 1; a
// type missing from kOrder gets 5, its length.
int DocumentPreviewSettings::getRank(const DBView* view) const {
    if (view->getViewType() == m_preferredKind)
        return -1;
    return static_cast<int>(std::ranges::find(kOrder, view->getViewType()) - std::begin(kOrder));
}

bool DocumentPreviewSettings::isBetterMatch4FSP(const DBView* view, ElementId candidateId, bool* isFinal) const {
    if (isFinal)
        *isFinal = false;
    if (!A_ASSERT(view))
        return false;
    const int rank = getRank(view);
    const auto* candidate = getADocument()->getElementAs<DBView>(candidateId);
    // Equal ranks keep the candidate. Without one, a type that is neither preferred nor in kOrder
    // is still refused.
    const bool isBetter = candidate ? rank < getRank(candidate) : rank < static_cast<int>(std::size(kOrder));
    // The best possible rank is -1 with a preferred type and 0 without.
    if (isFinal)
        *isFinal = isBetter && rank <= (m_preferredKind == ViewType::None ? 0 : -1);
    return isBetter;
}

ViewType::Enum DocumentPreviewSettings::getKind(ElementId viewId) const {
    const auto* view = getADocument()->getElementAs<DBView>(viewId);
    return view ? view->getViewType() : ViewType::None;
}

bool DocumentPreviewSettings::needsUpdate4FSP_(ElementId viewId) const { return getKind(viewId) != m_preferredKind; }

void DocumentPreviewSettings::updatePrefs4FSP_(ElementId viewId) {
    preTouchAppInfo();
    m_preferredKind = getKind(viewId);
}
