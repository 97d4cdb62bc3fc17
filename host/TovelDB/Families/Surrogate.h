// Surrogates stand for elements that may be out of reach: they carry what lists show of them. Here everything is in
// reach, and a surrogate exists only where one was asked for.
#pragma once

#include "TovelDB/Document/Element.h"

class Surrogate : public Element {
    A_CLASS(Surrogate)
public:
    ElementId getElementIdOfKing() const { return m_elementId; }  // the element that it stands for
    void setElementIdOfKing(ElementId id);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Surrogate() = default;
    Surrogate(ADocument* doc, ElementId elementId) : Element(doc), m_elementId(elementId) {}

private:
    ElementId m_elementId;
};
