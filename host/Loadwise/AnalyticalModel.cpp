#include "Loadwise/AnalyticalModel.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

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
    Element::addDeletionParents(args, parents, dependencies, referenced);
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

ElementId AnalyticalModel::translateAndMigrateAnalyticalProjection(int, ElementId stored) { return stored; }

void AnalyticalModel::setOffset(int end, const XYZ& offset) {
    preTouch();
    (end ? m_endOffset : m_startOffset) = offset;
    m_isModified = true;
}
