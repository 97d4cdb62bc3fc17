#include "Loadwise/AnalyticalModel.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(AnalyticalModel, Element, A_CREATE)
A_FIELDS(AnalyticalModel, 1, A_F(m_elementId))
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
