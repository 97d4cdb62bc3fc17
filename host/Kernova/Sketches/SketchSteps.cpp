#include "Kernova/Sketches/SketchSteps.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/Sketch.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureMessage.h"

SketchPlaneModifiedStep::SketchPlaneModifiedStep(ElementId sketch)
    : DoNothingPropagationStep(AtomType::SketchPlaneModified, sketch) {}

Err SketchPlaneModifiedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* sketch = doc->getElementAs<Sketch>(getElementId());
    if (parents && sketch)
        parents->push_back(SketchPlane::atom_(sketch->getSketchPlaneId()));
    return Err_Success;
}

PlaceSketchCurvesStep::PlaceSketchCurvesStep(ElementId sketch) : RegenStep(AtomType::SketchAbsorbedCurves, sketch) {}

Err PlaceSketchCurvesStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* sketch = doc->getElementAs<Sketch>(getElementId());
    if (!sketch)
        return Err_Success;
    if (parents) {
        sketch->addPlacementParents(doc, parents);
        return Err_Success;
    }
    return sketch->placeCurves(getRegeneratingAtoms());
}

SketchResultStep::SketchResultStep(ElementId sketch) : RegenStep(AtomType::SketchResult, sketch) {}

Err SketchResultStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* sketch = doc->getElementAs<Sketch>(getElementId());
    if (!sketch)
        return Err_Success;
    if (parents) {
        // A curve moved from outside changes the loops even if nothing else has to be positioned.
        parents->push_back(Sketch::getAbsorbedCurvesAtom(getElementId()));
        sketch->addPlacementParents(doc, parents);
        return Err_Success;
    }
    if (sketch->updateResult() != Err_Success && sketch->isUsed()) {
        Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchIsNotClosed));
        message->setRefsToShow(sketch->getId());
        doc->postError(std::move(message));
    }
    return Err_Success;
}
