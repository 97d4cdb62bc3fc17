// Chooses how a cut finds its place when it is pasted: the first kind of environment that accepts it.
#include "Copying/LevelBasedCutEnv.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Search/DebugTexts.h"

Owner<CuttingEnvironment> DLLAccess_TarnholdImpl::newCuttingEnvironment(ADocument* doc, const DBView* view,
                                                                        ElementCutting* cutting,
                                                                        Arr<ElementId>* /*requestedIds*/,
                                                                        const CuttingEnvRequest* /*request*/,
                                                                        CuttingEnvOptionsOut* /*messages*/) {
    const AllowUnplacedElemAccess unplaced(doc);
    Owner<CuttingEnvironment> environment;
    if (enableDummySketchPlaneCopy() != DummySketchPlaneCopyMode::Copied)
        environment = CurveCutEnv::createCurveCutEnv(doc, view, cutting);
    if (!environment)
        environment = LevelBasedCutEnv::createLevelBasedCutEnv(doc, view, cutting);
    return environment;
}
