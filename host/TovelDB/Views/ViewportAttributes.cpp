/*
 * Creates a type that carries a name and the id of the label shown beside the view.
 */
#include "TovelDB/Views/ViewportAttributes.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(ViewportAttributes, ElementType, A_CREATE)
A_FIELDS(ViewportAttributes, 1, A_F(m_labelTypeId))

ViewportAttributes::ViewportAttributes(ADocument* doc, const AString& name, ElementId labelTypeId)
    : ElementType(doc), m_labelTypeId(labelTypeId) {
    setName(name);
}
