#include "Kernova/Sketches/SketchSteps.h"

#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/VarSketch.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureMessage.h"

// What the sketch follows, but doesn't wait for if that waits for the sketch. Of two outlines that are locked to each
// other, the one drawn first comes first. In buildings, components may stand on the floor with this outline, or end at
// it.
static void addParentsThatMayFollow(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* parents) {
    const auto* sketch = doc->getElementAs<VarSketch>(id);
    if (!sketch)
        return;
    for (const OutsideRef& outside : listOutsideRefs(*sketch))
        if (asKindOf<Instance>(outside.element) ? !getFamilyOf(sketch) : id <= findSketchOf(outside.element))
            outside.ref->addPositionAtoms(parents, doc);
}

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

void PlaceSketchCurvesStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    addParentsThatMayFollow(doc, getElementId(), parents);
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

void SketchResultStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    addParentsThatMayFollow(doc, getElementId(), parents);
}
