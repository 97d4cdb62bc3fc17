/*
 * Holds the default behaviour of the helpers that connect physical elements with analytical lines,
 * along with the geometry for projecting points onto planes and for outlining a changed curve.
 */
#include "Loadwise/AnalyticalHelper.h"

#include "Formex/Plane.h"
#include "Loadwise/AnalyticalOutline.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomStep.h"

#include <cmath>

Owner<AnalyticalHelper> AnalyticalHelper::newAnalyticalHelper(const Element* physical) {
    return createElementHelper<AnalyticalHelper>(const_cast<Element*>(physical));
}

AnalyticalHelper::AnalyticalHelper(Element* element, const OwnerArr<GCurve>& curves) : m_element(element) {
    for (const GCurve* curve : curves)
        m_curves.append(curve->copy());
}

Owner<AnalyticalRegenHelper> AnalyticalHelper::getAnalyticalRegenHelper(GeomStep*) const {
    return Owner<AnalyticalRegenHelper>(new AnalyticalRegenHelper);
}

// By default a step keeps the version that it has.
int AnalyticalHelper::getGStepUpgradeVersion(const GeomStep* step) const { return int(step->getVersion()); }

// Each plane removes its normal from the remaining free directions.
XYZ AnalyticalHelper::projectAMPointToPlanesIntersection(const XYZ& point, const Plane* first, const Plane* second,
                                                         const Plane* third) {
    XYZ found = point;
    Arr<XYZ> taken;
    for (const Plane* plane : {first, second, third}) {
        if (!plane)
            continue;
        XYZ free = plane->getNorm();
        for (const XYZ& direction : taken)
            free = free - vecDot(free, direction) * direction;
        constexpr double parallel = 1e-6;  // sine of the angle below which two planes count as parallel
        if (vecLength(free) < parallel || vecUnit(&free))
            continue;
        // Moving along the free direction keeps the point in the earlier planes. From (5, 5, 5),
        // the plane z = 0 gives (5, 5, 0), then x = 2 gives (2, 5, 0); a third plane z = 3 has no
        // free direction left and is skipped.
        found = found + (vecDot(plane->getOrigin() - found, plane->getNorm()) / vecDot(free, plane->getNorm())) * free;
        taken.push_back(free);
    }
    return found;
}

bool AnalyticalOutline::determineCurveChangeOutlines(const GCurve* oldCurve, const GCurve* newCurve,
                                                     Arr<Outline>* outlines) {
    outlines->clear();
    // Gives up to two boxes, the old one first. A null curve or an empty box adds none.
    for (const GCurve* curve : {oldCurve, newCurve})
        if (Outline box; curve && (curve->addToBBox(&box), !box.isEmpty()))
            outlines->push_back(box);
    return !outlines->empty();
}
