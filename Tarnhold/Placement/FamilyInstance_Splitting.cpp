// Splits an instance that follows a line or is placed between levels.
#define A_SOURCE "Elem\\FamInst"
#include "Formex/TessEpsCntrl.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/SplitInfo.h"

bool FamilyInstance::canSplit() const {
    const Owner<SplitHelper> helper = SplitHelper::createHelper(const_cast<FamilyInstance*>(this));
    return helper && helper->allowElement(false);
}

Err FamilyInstance::split(ADocument* doc, double place, ElementId* newId) {
    const double tolerance = TessEpsCntrl().getVertexEps();
    if (!(place >= tolerance && place <= 1.0 - tolerance))
        return A_WARNED(Err_Failure, "Parameter should be greater than 0 and less than 1.");
    Owner<GCurve> curve;
    XYZ ends[2], point;
    if (m_pCurveDriver) {
        if (const GCurve* driving = m_pCurveDriver->getGeomCurve())
            curve = driving->copy();
    } else if (!getEnds(&ends[0], &ends[1])) {
        curve.reset(new GLine(ends[0], ends[1]));
    }
    const Owner<SplitHelper> helper = SplitHelper::createHelper(this);
    if (!curve || !helper)
        return Err_Failure;
    curve->evaluate(place, true, &point);
    SplitInfo info;
    // Uses a view from the side, because columns can't be split in a view from above.
    return helper->splitElem(doc, point, XYZ(1, 0, 0), tolerance, &info, newId);
}
