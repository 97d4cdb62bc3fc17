/*
 * Registers the grips and supplies what they share: a deletion rule, entry into the document and
 * an icon. EndControl is abstract and holds all the fields; the four classes derived from it add
 * none. A control is constructed first and then passed to finishCreatingControl, which gives it a
 * view and an id.
 */
#include "Kernova/Views/Controls.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(EndControl, Element, A_ABSTRACT)
A_FIELDS(EndControl, 1, A_F(m_controlledId), A_F(m_end), A_F(m_origin))
A_CLASS_DEF(CurveElemEndControl, EndControl, A_CREATE)
A_FIELDS(CurveElemEndControl, 1)
A_CLASS_DEF(WallEndControl, EndControl, A_CREATE)
A_FIELDS(WallEndControl, 1)
A_CLASS_DEF(MemberEndControl, EndControl, A_CREATE)
A_FIELDS(MemberEndControl, 1)
A_CLASS_DEF(DimControl, EndControl, A_CREATE)
A_FIELDS(DimControl, 1)

EndControl::EndControl(const ControlledDocAccess& doc, ElementId controlled, int end, const XYZ& origin)
    : Element(doc), m_controlledId(controlled), m_end(end), m_origin(origin) {}

void EndControl::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The controlled element is a parent, not just a reference, so that its deletion takes the
    // grip along.
    parents->insert(m_controlledId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void finishCreatingControl(Element* control, const ControlledDocAccess& doc, Arr<ElementId>* created,
                           ElementId viewId) {
    // Has to precede addElement. The list may be null if the caller doesn't need the id.
    control->setTransientBeforeAddingToDocument();
    control->setOwnerDBViewId(viewId);
    const ElementId id = doc->addElement(control);
    if (created)
        created->push_back(id);
}

GBitmap* generateControlGRep(int bitmapType, const XYZ& origin, int command, bool, double, double) {
    auto* icon = new GBitmap(bitmapType);
    icon->setCoord(origin);
    icon->getGInfoForWrite().setControlCommand(command);
    return icon;
}
