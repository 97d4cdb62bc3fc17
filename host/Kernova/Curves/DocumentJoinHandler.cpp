/*
 * Collects changed elements and joins them with whatever they meet, and answers searches by
 * position. onElementChanged feeds two independent lists: m_places uses its own to refresh the
 * boxes from getPlace at the next search, while m_toJoin waits for a call of forceAutojoin without
 * elements. As the handler is created on first request, its constructor marks the whole document
 * for joining.
 */
#include "Kernova/Curves/DocumentJoinHandler.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>

A_CLASS_DEF(DocumentJoinHandler, AppInfo, A_CREATE)
A_FIELDS(DocumentJoinHandler, 1)

DocumentJoinHandler* DocumentJoinHandler::get(ADocument* doc) {
    return getOrCreate<DocumentJoinHandler>(doc, kInfoType);
}

DocumentJoinHandler::DocumentJoinHandler(ADocument* doc) : AppInfo(doc) {
    for (ElemIter it(*doc); !it.isDone(); it.increment())
        m_toJoin.add(it.elementId());  // changes made before now were not recorded
}

Outline DocumentJoinHandler::getPlace(const Element& element) {
    Outline box;
    const CurveDriver* driver = element.getCurveDriver();
    if (!driver || !driver->getCurve()) {
        if (isStructuralMember(element) || element.getCategoryId() == OST_Columns)
            element.getBBox(&box);
        return box;
    }
    driver->getCurve()->addToBBox(&box);
    // Reusing x and y of the box's corner stretches it only in height. A curve at height 0 with
    // join heights 0 and 3 gets a box from 0 to 3 before the margin is added.
    if (double heights[2]; driver->getJoinHeights(&element, nullptr, heights))
        for (const double z : heights)
            box.addPoint({box.getMin().x, box.getMin().y, z});
    // Half the width on each side of the curve covers the member; the vertex tolerance on top lets
    // boxes overlap when members only just touch.
    box.addMargin_(0.5 * driver->getJoinWidth(&element) + TessEpsCntrl().getVertexEps());
    return box;
}

Outline DocumentJoinHandler::getBox(const Element& element) {
    Outline box;
    return element.getBBox(&box) && !box.isEmpty() ? box : getPlace(element);
}

Err DocumentJoinHandler::forceAutojoin(const Arr<ElementId>* elements) {
    Arr<ElementId> ids;
    if (elements) {
        ids = *elements;
    } else {
        for (int number : m_toJoin.take())
            ids.push_back(ElementId(number));
        // Sorted ids make the result independent of the order in which the changes arrived.
        std::sort(ids.begin(), ids.end());
    }
    Arr<CDAutoJoin> joins;
    if (const Err err = joinCurves(getADocument(), ids, &joins))
        return err;
    // Runs second because it takes the curve joins just found; if those failed, it is skipped.
    joinStructure(getADocument(), ids, joins);
    if (!elements)
        m_toJoin.clear();  // joining has changed them
    return Err_Success;
}

void DocumentJoinHandler::findAll(kvo::Set<ElementId>* ids) { m_places.findAll(getADocument(), ids); }

void DocumentJoinHandler::findNear(const Outline& place, kvo::Set<ElementId>* ids) {
    kvo::Set<ElementId> candidates;
    m_places.findNear(getADocument(), place, &candidates);
    // Content of a family that isn't being edited is only visible through the family's instances, so it must not be
    // joined.
    for (const ElementId id : candidates)
        if (m_places.getPlaceOf(id).intersects(place) && !getADocument()->getElement(id)->isInUserInaccessibleFamily())
            ids->insert(id);
}

void DocumentJoinHandler::findAcross(const Plane& plane, kvo::Set<ElementId>* ids) {
    m_places.findAcross(getADocument(), plane, ids);
}
