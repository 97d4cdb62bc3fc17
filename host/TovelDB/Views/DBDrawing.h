// A drawing that can be opened or printed. Each view has its own drawing with a viewport for it. The drawing of a sheet
// has additional viewports for the views on the sheet.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/Element.h"

class Viewport;

class DBDrawing : public Element {
    A_CLASS(DBDrawing)
public:
    DBDrawing(ADocument* doc, ElementId viewId) : Element(doc), m_viewId(viewId) {}
    ElementId getViewId() const { return m_viewId; }
    const Viewport* getBaseViewport() const;  // the one of the drawing's own view; null if it was deleted
    Arr<ElementId> getElementIds() const;     // of all viewports, in ascending order

    // Creates missing drawings. They belong to the document, even if it is a family document.
    static void makeMissing(ADocument* doc);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    DBDrawing() = default;

private:
    ElementId m_viewId;
};
