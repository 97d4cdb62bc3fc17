#define A_SOURCE "Kernova\\DimensionSteps"
#include "Kernova/Dimensions/DimensionSteps.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"

FamilyBase* getFamilyOf(const Element* element) {
    ADocument* doc = element->getADocument();
    return doc ? doc->getElementAs<FamilyBase>(element->getFamilyId()) : nullptr;
}

Err makeFamilyParametric(const Element* element) {
    FamilyBase* family = getFamilyOf(element);
    if (!family || family->isParametric())
        return Err_Success;
    family->setIsParametric(true);
    return family->updateFamilyContentsForChangedParametricity();
}

DrivenDimensionStep::DrivenDimensionStep(ElementId dimension) : RegenStep(AtomType::DimensionValue, dimension) {}

Err DrivenDimensionStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* dimension = doc->getElementAs<Dimension>(getElementId());
    const FamilyBase* family = dimension ? getFamilyOf(dimension) : nullptr;
    if (!family)
        return Err_Success;
    if (parents) {
        parents->push_back(Atom(AtomType::DrivenDims, family->getId()));
        family->dimCanBeDriven(getElementId(), parents);
        return Err_Success;
    }
    ElementEvaluator evaluator(dimension);
    bool failed = false;
    setStepDidNothing(!family->updateDrivenDimension(evaluator, getElementId(), &getRegeneratingAtoms(), &failed));
    return Err_Success;
}

namespace {
// A component of a family goes where the dimension holds it. Planes and sketches have been solved before.
void moveHeldComponent(const Dimension& dimension, ElementEvaluator& evaluator, int seg, double way) {
    for (const int end : {1, 0}) {
        const GeomRef* ref = dimension.getWitnessRef(evaluator, seg + end)->getDefiningGeomRef();
        auto* component = ref ? dimension.getADocument()->getElementAs<Instance>(ref->getElementId()) : nullptr;
        Pick pick;
        if (!component || component->isLockedByElement() || !component->convertGeomRefToPick(*ref, &pick))
            continue;
        const XYZ vector = (end == 1 ? way : -way) * dimension.getDimDir();
        component->movePick(vector.data(), pick, nullptr);
        return;
    }
}
}  // namespace

RefreshDimensionStep::RefreshDimensionStep(ElementId dimension) : RegenStep(AtomType::DimensionRefs, dimension) {}

Err RefreshDimensionStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* dimension = doc->getElementAs<Dimension>(getElementId());
    if (!dimension)
        return Err_Success;
    ElementEvaluator evaluator(dimension);
    if (parents) {
        parents->push_back(Dimension::valueAtom(getElementId()));
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            ref->addPositionAtoms(parents, doc);
            // What it only measures on a wall or a beam is read from the finished solid.
            const Element* element = doc->getElement(ref->getDefiningGeomRef()->getElementId());
            if (element && element->getCurveDriver() && element->hasGeomSteps() &&
                !dimension->getSketchAnyId().isValid())
                parents->push_back(Atom(AtomType::Finish, element->getId()));
        }
        return Err_Success;
    }
    dimension->followReferences();
    const FamilyBase* family = getFamilyOf(dimension);
    const bool labelLocks = dimension->quilletProtoLockedWhenLabeled();
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
        const bool held =
            dimension->isSegLocked(evaluator, seg) || (labelLocks && dimension->isSegLabeled(evaluator, seg));
        double driven = 0.0, measured = 0.0;
        if (held && family && dimension->measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            moveHeldComponent(*dimension, evaluator, seg, dimension->getSegValue(evaluator, seg) - measured);
        if (held || (family && family->evalDrivenDimSeg(getElementId(), seg, &driven, nullptr, nullptr) == Err_Success))
            continue;
        if (dimension->measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            dimension->writeMeasuredValue(seg, measured);
    }
    return Err_Success;
}
