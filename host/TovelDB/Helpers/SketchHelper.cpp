#include "TovelDB/Helpers/SketchHelper.h"

#include "Formex/Plane.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/OpeningAccessHelper.h"

A_CLASS_DEF(SketchHelper, AObject, A_KIND_ONLY)
A_CLASS_DEF(OpeningAccessHelper, AObject, A_KIND_ONLY)

SketchHelper::~SketchHelper() = default;
OpeningAccessHelper::~OpeningAccessHelper() = default;
GroupHelper::~GroupHelper() = default;

bool SketchHelper::hasOrCanHaveWorkPlaneParam(ElementId* planeId, Owner<Plane>*, bool) const {
    return hasWorkPlaneParam(planeId);
}

AString SketchHelper::getWorkPlaneText(int* code) const {
    if (code)
        *code = 0;
    return AString();
}

Err SketchHelper::getHostsForWorkplaneViewerImpl(Arr<ElementId>* ids, Arr<GeomRef>* refs, PrimaryHostLocation*) const {
    ids->clear();
    refs->clear();
    return Err_Success;
}

void OpeningAccessHelper::addCutoutSketchGStep(ElementId) { reportNotBuilt("OpeningAccessHelper::addCutoutSketchGStep"); }
void OpeningAccessHelper::removeSketchCutoutGStep(ElementId) {
    reportNotBuilt("OpeningAccessHelper::removeSketchCutoutGStep");
}
