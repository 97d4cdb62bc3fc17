/*
 * Draws a panel in two steps: adaptive points at the corners, then curves between neighbouring
 * points and a panel form bounded by them. The curves are made from the ids of the points, not
 * from coordinates. Each new element is also added to the document's owner family.
 */
#include "PanelFamilies.h"

#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Forms/PanelForm.h"
#include "Kernova/Sketches/CurveByPointsData.h"
#include "Kernova/Sketches/CurveElem.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

PanelForm* drawPanel(ADocument* doc, const std::vector<XYZ>& corners, double thickness, Arr<ReferencePoint*>* points) {
    addAdaptiveOwnerFamCell(doc);
    Arr<ReferencePoint*> drawn;
    for (const XYZ& corner : corners) {
        drawn.push_back(ReferencePoint::create(doc, Trf::translation(corner), 0, nullptr, nullptr, ElementId()));
        addNewElementToFamily(doc, doc->getOwnerFamilyBase(), drawn.back()->getId());
        // The point is already in the array, so the numbers start at 1.
        drawn.back()->setPointName(AString("Corner ") + std::to_string(drawn.size()));
        drawn.back()->setFlexiblePoint(true, true);
    }
    if (points)
        *points = drawn;
    return drawPanelBetween(doc, drawn, thickness);
}

PanelForm* drawPanelBetween(ADocument* doc, const Arr<ReferencePoint*>& points, double thickness) {
    Arr<ElementId> sides;
    for (int i = 0; i < points.size(); ++i) {
        // The remainder closes the outline: with four points, the last side runs from point 3 back
        // to point 0.
        const CurveElem* side = CurveByPointsData::createThroughPointsInOrder(
            doc, {points[i]->getId(), points[(i + 1) % points.size()]->getId()});
        addNewElementToFamily(doc, doc->getOwnerFamilyBase(), side->getId());
        sides.push_back(side->getId());
    }
    PanelForm* panel = PanelForm::create(doc, sides, thickness);
    addNewElementToFamily(doc, doc->getOwnerFamilyBase(), panel->getId());
    return panel;
}
