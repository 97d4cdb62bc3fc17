#include "Loadwise/AnalyticalModel.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"

#include <algorithm>

A_CLASS_DEF(AnalyticalModel, Element, A_CREATE)
A_FIELDS(AnalyticalModel, 1, A_F(m_elementId), A_F(m_projectionPlanes), A_F(m_startOffset), A_F(m_endOffset),
         A_F(m_isModified))
A_CLASS_DEF(AnalyticalModelLink, Cell, A_CREATE)
A_FIELDS(AnalyticalModelLink, 1, A_F(m_modelId))

const Element* AnalyticalModel::getAnalyticalModelParent_() const {
    return getADocument() ? getADocument()->getElement(m_elementId) : nullptr;
}
Element* AnalyticalModel::getElementForWrite_() {
    auto* physical = const_cast<Element*>(getAnalyticalModelParent_());
    if (physical)
        physical->preTouch();
    return physical;
}

void AnalyticalModel::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_elementId);
    for (const auto& [direction, plane] : m_projectionPlanes)
        if (referenced && plane.getInt() >= 0)
            referenced->insert(plane);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void AnalyticalModel::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        ADocument* doc) {
    const auto isGone = [&](const auto& entry) { return entry.second.getInt() >= 0 && isDeleted(entry.second); };
    if (std::any_of(m_projectionPlanes.begin(), m_projectionPlanes.end(), isGone)) {
        preTouch();
        std::erase_if(m_projectionPlanes, isGone);
    }
    Element::updateForDeletion(args, isDeleted, doc);
}

Owner<GCurve> AnalyticalModel::makeCurve() const {
    const Element* physical = getAnalyticalModelParent_();
    const CurveDriver* driver = physical ? physical->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve())
        return nullptr;
    if (const auto* line = asKindOf<const GLine>(driver->getCurve()))
        return Owner<GCurve>(new GLine(line->getEnd(0) + m_startOffset, line->getEnd(1) + m_endOffset));
    return driver->getCurve()->copy();
}

ElementId AnalyticalModel::getProjectionDatumPlane(int direction) const {
    const auto at = m_projectionPlanes.find(direction);
    return at == m_projectionPlanes.end() ? ElementId() : at->second;
}

void AnalyticalModel::setProjectionDatumPlane(int direction, ElementId plane) {
    preTouch();
    m_projectionPlanes[direction] = plane;
}

ElementId AnalyticalModel::translateAnalyticalProjection(int kind) const { return getProjectionDatumPlane(kind); }

ElementId AnalyticalModel::translateAndMigrateAnalyticalProjection(int, ElementId stored) {
    return stored.getInt() < 0 || getADocument()->getElement(stored) ? stored : ElementId();
}

void AnalyticalModel::setOffset(int end, const XYZ& offset) {
    preTouch();
    (end ? m_endOffset : m_startOffset) = offset;
    m_isModified = true;
}
