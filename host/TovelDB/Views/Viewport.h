// The place on a drawing where a view is shown.
#pragma once

#include "TovelDB/Document/Element.h"

class Viewport : public Element {
    A_CLASS(Viewport)
public:
    Viewport(ADocument* doc, ElementId drawingId, ElementId viewId)
        : Element(doc), m_drawingId(drawingId), m_viewId(viewId) {}
    ElementId getDBDrawingId() const { return m_drawingId; }
    ElementId getDBViewId() const { return m_viewId; }

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Viewport() = default;

private:
    ElementId m_drawingId;
    ElementId m_viewId;
};
