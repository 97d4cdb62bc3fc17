// Chooses how a cut finds its position when pasted: the first kind of environment that accepts the cut.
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

// These components find the faces of their hosts themselves.
IdSet findPlanesOfComponents(const ADocument& doc, const IdSet& ids) {
    IdSet planes;
    for (const ElementId id : ids)
        if (const auto* component = doc.getElementAs<FamilyInstance>(id))
            planes.insert(component->getSketchPlaneIdAny());
    return planes;
}

// Whether the plane's host is copied, too, or can be replaced by a level of the target. The host may be a placeholder,
// such as the wall of copied doors; then only sketches can be moved to its replacement.
bool canBeCopied(const SketchPlane& plane, const ElementCutting& cutting, const IdSet& planesOfComponents) {
    const Element* carrier = plane.getRefElem_();
    if (plane.getSketchId_().isValid())
        return false;
    if (!carrier || asKindOf<const Level>(carrier))
        return true;
    return cutting.cutElements().count(carrier->getId()) &&
           (!cutting.cutParents().count(carrier->getId()) || !planesOfComponents.count(plane.getId()));
}

// Copies unused planes if possible, so that the cut no longer depends on them. Planes in use would lose their host, and
// are matched in the target instead.
bool requestSketchPlanes(const ADocument& doc, const ElementCutting& cutting, Arr<ElementId>* requestedIds) {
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
        !environment && request->retryPass == 0 && requestedIds && requestSketchPlanes(*doc, *cutting, requestedIds);
    if (!environment && !isForTypesOnly && !isRetryAsked)
        environment = LevelBasedCutEnv::createLevelBasedCutEnv(doc, view, cutting, request->ignoredParents, true,
                                                               request->sketchParentMap, nullptr);
    if (!environment)
        dbgPasteLine("newCuttingEnvironment failed to create CuttingEnvironment");
    return environment;
}
