// Operations of the essential elements that stand in their headers and do nothing yet.
#define A_SOURCE "Kernova\\NotBuilt"
#include "Ostrel/NotBuilt.h"

#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriverSubstitution.h"
#include "Kernova/Curves/SplitCurve.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kernova/Sketches/SketchPlaneMoves.h"
#include "TovelDB/Parameters/ParameterValue.h"

// Gives callers functions to link against that report their own name and leave the document as it
// was. Parameters are unnamed because the bodies don't read them. Where notBuilt is used, it also
// supplies the return value; where reportNotBuilt is used, the function picks its own error code,
// so that callers don't take the call for a success. getCutoutSketchGStep is the exception: it
// reports nothing and does a real lookup.
bool OrphanedElementUtil::isOrphanedElement(const Element*) { return notBuilt<bool>("isOrphanedElement"); }

Owner<ParameterValue> ElemTypeLabelUtil::getParameterValue(const Element*) {
    return notBuilt<Owner<ParameterValue>>("ElemTypeLabelUtil::getParameterValue");
}
Err ElemTypeLabelUtil::setParameterValue(Element*, const ParameterValue*) {
    reportNotBuilt("ElemTypeLabelUtil::setParameterValue");
    // Callers can tell this from the Err_Failure that other operations here return.
    return Err_NotApplicable;
}

Err changeCurveInElem(double, Element*, const Element*) {
    reportNotBuilt("changeCurveInElem");
    return Err_Failure;
}

Err updateCurveDriverForSubstitution(ADocument*, Element*, ElementId, const Arr<ElementId>&, const void*,
                                     Arr<ElementId>*) {
    return notBuilt<Err>("updateCurveDriverForSubstitution");
}

Err splitHorizAtRuntime(ADocument*, Element*, Element*, double, ElementId, ElementId,
                        const kvo::Map<GeomRef, GeomRef>&) {
    reportNotBuilt("splitHorizAtRuntime");
    return Err_Failure;
}
// There is no return value, so the report is the only sign that the references in the map were not
// replaced.
void remapDimRefs(ADocument*, const kvo::Map<GeomRef, GeomRef>&) { reportNotBuilt("remapDimRefs"); }

Err SketchPlanePlaneRefWriteAccess::setPlaneRefOfAssociatedSketchPlane(Sketch*, Owner<PlaneRef>) {
    reportNotBuilt("SketchPlanePlaneRefWriteAccess::setPlaneRefOfAssociatedSketchPlane");
    return Err_Failure;
}
Err moveSketchCurvesToPlaneRef4export(Sketch*, const PlaneRef&) {
    reportNotBuilt("moveSketchCurvesToPlaneRef4export");
    return Err_Failure;
}

void OpeningBase::postOpeningPasteError() const { reportNotBuilt("OpeningBase::postOpeningPasteError"); }
// Passes host and sketch on to the search of the class itself; the bool has no influence on the
// result.
const CutoutSketchGStep* getCutoutSketchGStep(const Element* host, ElementId sketch, bool) {
    return CutoutSketchGStep::find(host, sketch);
}

Err createLengthSelfDim(ADocument*, ElementId, OwnerArr<Dimension>*, const Element*, const GLine&, double, double,
                        const GeomRef&, const GeomRef&, const XYZ&, int, const GView*) {
    return notBuilt<Err>("createLengthSelfDim");
}
double dimOffsetSetting(int, const DBView*) { return notBuilt<double>("dimOffsetSetting"); }
