// Operations on documents that stand in their headers and do nothing yet.
#define A_SOURCE "NotBuilt"
#include "Ostrel/NotBuilt.h"

#include "TovelDB/Document/NameEquivalenceClass.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Project/SymbolIdMgr.h"

Err findInstParamSetToMatch(const Element*, ParamSet*) { return notBuilt<Err>("findInstParamSetToMatch"); }

void setLastItemNumber(ADocument*, const NameEquivalenceClass&, ElementId, const AString&) {
    reportNotBuilt("setLastItemNumber");
}

AString formatValue(UnitType::Enum, const AUnits&, double, bool, bool, const FormatOptions*) {
    return notBuilt<AString>("formatValue");
}
AString formatAngle(const ADocument*, double) { return notBuilt<AString>("formatAngle"); }

Err SketchHelper::getHostsForWorkplaneViewerUtil(const ADocument*, const SketchPlane*, Arr<ElementId>*, Arr<GeomRef>*) {
    reportNotBuilt("SketchHelper::getHostsForWorkplaneViewerUtil");
    return Err_Failure;
}
Err SketchHelper::findPrimaryHostForWorkplaneViewerUtil(const ADocument*, const SketchPlane*, const Arr<ElementId>&,
                                                        const Arr<GeomRef>&, PrimaryHostLocation*) {
    reportNotBuilt("SketchHelper::findPrimaryHostForWorkplaneViewerUtil");
    return Err_Failure;
}
