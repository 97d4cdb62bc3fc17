// The place on a drawing where a view is shown. Each drawing shows its own view; sheets have more.
#pragma once

#include "TovelDB/Document/Element.h"

class DBView;

class Viewport : public Element {
    A_CLASS(Viewport)
public:
    Viewport(ADocument* doc, ElementId drawingId, ElementId viewId)
        : Element(doc), m_drawingId(drawingId), m_viewId(viewId) {}
    ElementId getDBDrawingId() const { return m_drawingId; }
    ElementId getDBViewId() const { return m_viewId; }

    // On a sheet, as large as the scale of the view says. Null for a view that is a sheet itself, and for lists: those
    // have a ScheduleInstance there.
    static Viewport* placeOnSheet(const DBView* sheet, const DBView* view, const XYZ& middle);
    static Arr<const Viewport*> getAllOnSheet(const DBView& sheet);  // without that of the sheet itself
    const XYZ& getMiddle() const { return m_middle; }                // of what is shown, on the sheet
    void setMiddle(const XYZ& middle);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Viewport() = default;

private:
    ElementId m_drawingId;
    ElementId m_viewId;
    XYZ m_middle;
};
