// Chooses how a cut finds its place when it is pasted: the first kind of environment that accepts it.
#include "Copying/DBViewCutEnv.h"
#include "Copying/LevelBasedCutEnv.h"
#include "Copying/SymbolCutEnv.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Search/DebugTexts.h"

namespace {

using IdSet = kvo::Set<ElementId>;

// Signs, lamps and ledges find the faces of their hosts by themselves.
IdSet findPlanesOfComponents(const ADocument& doc, const IdSet& ids) {
    IdSet planes;
    for (const ElementId id : ids)
        if (const auto* component = doc.getElementAs<FamilyInstance>(id))
            planes.insert(component->getSketchPlaneIdAny());
    return planes;
}

// What the plane stands on comes along, or the target has a level that stands for it. That may be a placeholder, as of
// the wall in which copied doors stand: then only sketches go over to what takes its place.
bool canBeCopied(const SketchPlane& plane, const ElementCutting& cutting, const IdSet& planesOfComponents) {
    const Element* carrier = plane.getRefElem_();
    if (plane.getSketchId_().isValid())
        return false;
    if (!carrier || asKindOf<const Level>(carrier))
        return true;
    return cutting.cutElements().count(carrier->getId()) &&
           (!cutting.cutParents().count(carrier->getId()) || !planesOfComponents.count(plane.getId()));
}

// Planes that nothing uses may be copied too, and then the cut needs them no more. Of those in use, others would miss
// what they stand on, and are found again instead.
bool askForPlanes(const ADocument& doc, const ElementCutting& cutting, Arr<ElementId>* requestedIds) {
    const int numBefore = requestedIds->size();
    const IdSet planesOfComponents = findPlanesOfComponents(doc, cutting.cutElements());
    for (const ElementId id : cutting.totalParents()) {
        const auto* plane = doc.getElementAs<SketchPlane>(id);
        if (!plane || (plane->isUsed_() && !canBeCopied(*plane, cutting, planesOfComponents)))
            continue;
        requestedIds->push_back(id);
        dbgPasteLine("QX_CP: patch1: add sketchPlane to cutting and try again");
        if (dbgPaste(false))
            plane->dumpElem(dbgOut(dbgPasteOutputCode()), false);
    }
    return requestedIds->size() > numBefore;
}

}  // namespace

Owner<CuttingEnvironment> DLLAccess_TarnholdImpl::newCuttingEnvironment(ADocument* doc, const DBView* view,
                                                                        ElementCutting* cutting,
                                                                        Arr<ElementId>* requestedIds,
                                                                        const CuttingEnvRequest* request,
                                                                        CuttingEnvOptionsOut* messages) {
    const AllowUnplacedElemAccess unplaced(doc);
    const bool isForTypesOnly = request->symbolCut && getPasteClipboardType(doc) == ClipboardType::TransferStandards &&
                                !isInElementGroupPropagation(doc, ElementId());
    if (cutting->totalParents().empty())
        dbgPasteLine("newCuttingEnvironment: no parents");
    Owner<CuttingEnvironment> environment;
    if (request->symbolCut)
        environment = SymbolCutEnv::createSymbolCutEnv(doc, view, cutting);
    if (!isForTypesOnly) {
        if (!environment)
            environment = DBViewCutEnv::createDBViewCutEnv(doc, view, cutting);
        if (!environment && enableDummySketchPlaneCopy() != DummySketchPlaneCopyMode::Copied)
            environment = CurveCutEnv::createCurveCutEnv(doc, view, cutting);
        if (!environment)
            environment = LevelBasedCutEnv::createLevelBasedCutEnv(doc, view, cutting, request->ignoredParents, false,
                                                                   request->sketchParentMap, messages);
    }
    const bool isRetryAsked =
        !environment && request->retryPass == 0 && requestedIds && askForPlanes(*doc, *cutting, requestedIds);
    if (!environment && !isForTypesOnly && !isRetryAsked)
        environment = LevelBasedCutEnv::createLevelBasedCutEnv(doc, view, cutting, request->ignoredParents, true,
                                                               request->sketchParentMap, nullptr);
    if (!environment)
        dbgPasteLine("newCuttingEnvironment failed to create CuttingEnvironment");
    return environment;
}
