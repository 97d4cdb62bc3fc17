// What is opened and printed as one drawing. Each view has a drawing of its own, with a viewport that shows it; the
// drawing of a sheet has more viewports, for the views on the sheet.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/Element.h"

class Viewport;

class DBDrawing : public Element {
    A_CLASS(DBDrawing)
public:
    DBDrawing(ADocument* doc, ElementId viewId) : Element(doc), m_viewId(viewId) {}
    ElementId getViewId() const { return m_viewId; }
    const Viewport* getBaseViewport() const;  // that of the drawing's own view; null when it is gone
    Arr<ElementId> getElementIds() const;     // of all viewports, ascending

    // Gives each view that has none its drawing. They belong to the document, also when a family owns it.
    static void makeMissing(ADocument* doc);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    DBDrawing() = default;

private:
    ElementId m_viewId;
};
