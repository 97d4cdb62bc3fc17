// Shows a view on a drawing. Each drawing shows its own view; sheets can have more.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class DBView;

class Viewport : public Element {
    A_CLASS(Viewport)
public:
    Viewport(ADocument* doc, ElementId drawingId, ElementId viewId)
        : Element(doc), m_drawingId(drawingId), m_viewId(viewId) {}
    ElementId getDBDrawingId() const { return m_drawingId; }
    ElementId getDBViewId() const { return m_viewId; }

    // Places a view on a sheet at its scale. Null for sheets and for lists, which use ScheduleInstance instead.
    static Viewport* placeOnSheet(const DBView* sheet, const DBView* view, const XYZ& middle);
    static Arr<const Viewport*> getAllOnSheet(const DBView& sheet);  // without the sheet's own viewport
    const XYZ& getMiddle() const { return m_middle; }                // the centre of the picture on the sheet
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
