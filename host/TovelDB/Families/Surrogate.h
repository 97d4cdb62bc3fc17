// Surrogates represent elements that may not be accessible, and hold the data that lists show for them. In this host
// all elements are accessible, so surrogates exist only where requested explicitly.
#pragma once

#include "TovelDB/Document/Element.h"

class Surrogate : public Element {
    A_CLASS(Surrogate)
public:
    ElementId getElementIdOfKing() const { return m_elementId; }  // the element that it represents
    void setElementIdOfKing(ElementId id);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Surrogate() = default;
    Surrogate(ADocument* doc, ElementId elementId) : Element(doc), m_elementId(elementId) {}

private:
    ElementId m_elementId;
};
