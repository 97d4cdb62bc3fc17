// Draws independent lines in the views that can see them. Lines of sketches are shown as the element made from them.
#include "Formex/Plane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"

namespace {

// Tests only the midpoint between the ends, so a line is shown or hidden as a whole even if a
// limit cuts through it.
bool isInReach(const GCurve& curve, const DBView& view) {
    const XYZ middle = 0.5 * (curve.getEnd(0) + curve.getEnd(1));
    if (const Owner<GenericCutterBase> cutter = view.getConstCutter())
        for (const Plane& plane : cutter->getPlanes())
            if (vecDot(middle - plane.getOrigin(), plane.getNorm()) > kVecTolerance)
                return false;
    const auto* plan = asKindOf<DBViewPlan>(&view);
    // Only floor plans have a lower limit: with the level at 3 and a bottom offset of -1, a middle
    // at z 2 is drawn and one at 1.5 isn't.
    return !plan || plan->getViewType() != ViewType::FloorPlan ||
           middle.z > plan->getLevelElevation_() + plan->getBottomOffset() - kVecTolerance;
}

Owner<GRep> drawLine(const Element& element, const DBView& view) {
    const auto& line = static_cast<const CurveElem&>(element);
    const GCurve* curve = line.getCurve();
    // Lines that belong to a view skip the reach test.
    if (!curve || line.isReferenceLine() || line.getSketchAnyId().isValid() ||
        !(line.isElementViewSpecific() || isInReach(*curve, view)))
        return nullptr;
    Owner<GRep> graphics(new GRep);
    // The line's driver keeps its curve, so the graphics get a copy.
    graphics->attachSubNode(curve->copy());
    return graphics;
}

const ElementDrawer kLines(CurveElem::s_GetARunTimeClass(), drawLine);

}  // namespace
