// Operations on documents that stand in their headers and do nothing yet.
#define A_SOURCE "NotBuilt"
#include "Ostrel/NotBuilt.h"

#include "TovelDB/Document/NameEquivalenceClass.h"
#include "TovelDB/Helpers/SketchHelper.h"

void setLastItemNumber(ADocument*, const NameEquivalenceClass&, ElementId, const AString&) {
    reportNotBuilt("setLastItemNumber");
}

Err SketchHelper::getHostsForWorkplaneViewerUtil(const ADocument*, const SketchPlane*, Arr<ElementId>*, Arr<GeomRef>*) {
    reportNotBuilt("SketchHelper::getHostsForWorkplaneViewerUtil");
    return Err_Failure;
}
Err SketchHelper::findPrimaryHostForWorkplaneViewerUtil(const ADocument*, const SketchPlane*, const Arr<ElementId>&,
                                                        const Arr<GeomRef>&, PrimaryHostLocation*) {
    reportNotBuilt("SketchHelper::findPrimaryHostForWorkplaneViewerUtil");
    return Err_Failure;
}
