#define A_SOURCE "Kernova\\DimensionSteps"
#include "Kernova/Dimensions/DimensionSteps.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureMessage.h"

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

// ---- Components and flip arrows go where dimensions of their family hold them. Planes and sketches are solved before

namespace {

bool isHeld(const Dimension& dimension, ElementEvaluator& evaluator, int seg) {
    return dimension.isSegLocked(evaluator, seg) ||
           (dimension.quilletProtoLockedWhenLabeled() && dimension.isSegLabeled(evaluator, seg));
}

// How far the second reference of a held segment is from where it should be.
double getWayToGo(const Dimension& dimension, ElementEvaluator& evaluator, int seg) {
    double measured = 0.0;
    const double wanted = dimension.getSegValue(evaluator, seg);
    return !isHeld(dimension, evaluator, seg) || dimension.measureSeg(seg, &measured) || almostEqual(measured, wanted)
               ? 0.0
               : wanted - measured;
}

// Null for what planes and sketches have put in its place.
Element* getComponent(const Dimension& dimension, ElementEvaluator& evaluator, int index) {
    const GeomRef* ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
    Element* element = ref ? dimension.getADocument()->getElement(ref->getElementId()) : nullptr;
    const bool isComponent = asKindOf<Instance>(element) ||
                             (element && element->overloadedGetCreateSimilarCommand() == CoreId::CreateControlIcon);
    return isComponent ? element : nullptr;
}

// A dimension with another segment that holds the component in the same direction, and is content.
ElementId findRival(const Dimension& dimension, int seg, const Element& component) {
    const ADocument* doc = component.getADocument();
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    std::vector<ElementId> referring = dependencies.getTotalChildren(component.getId());
    const std::vector<ElementId> outlasting = dependencies.getWeightedChildren(component.getId());
    referring.insert(referring.end(), outlasting.begin(), outlasting.end());  // those with further references
    for (ElementId id : referring) {
        const auto* other = doc->getElementAs<Dimension>(id);
        if (!other || !vecsAreParallel(other->getDimDir(), dimension.getDimDir()))
            continue;
        ElementEvaluator evaluator(other);
        for (int i = 0; i < other->getNumSegs(evaluator); ++i)
            if ((other != &dimension || i != seg) && isHeld(*other, evaluator, i) &&
                getWayToGo(*other, evaluator, i) == 0.0 &&
                (getComponent(*other, evaluator, i) == &component ||
                 getComponent(*other, evaluator, i + 1) == &component))
                return id;
    }
    return ElementId();
}

void moveHeldComponent(const Dimension& dimension, ElementEvaluator& evaluator, int seg) {
    const double way = getWayToGo(dimension, evaluator, seg);
    for (const int end : {1, 0}) {
        Element* component = way == 0.0 ? nullptr : getComponent(dimension, evaluator, seg + end);
        Pick pick;
        if (!component || component->isLockedByElement() ||
            !component->convertGeomRefToPick(*dimension.getWitnessRef(evaluator, seg + end)->getDefiningGeomRef(),
                                             &pick))
            continue;
        if (const ElementId rival = findRival(dimension, seg, *component); rival.isValid()) {
            postContradiction(dimension.getADocument(), {dimension.getId(), rival});
            return;
        }
        const XYZ vector = (end == 1 ? way : -way) * dimension.getDimDir();
        component->movePick(vector.data(), pick, nullptr);
        return;
    }
}

}  // namespace

void postContradiction(ADocument* doc, const kvo::Set<ElementId>& dimensions) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchConstraintsContradict));
    message->setRefsToShow(dimensions);
    message->addResolution(FailureResolutionType::UnlockConstraints, new UnlockConstraints(doc, dimensions));
    doc->postError(std::move(message));
}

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
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
        const bool held = isHeld(*dimension, evaluator, seg);
        if (held && family && !dimension->getSketchAnyId().isValid())
            moveHeldComponent(*dimension, evaluator, seg);
        double driven = 0.0, measured = 0.0;
        if (held || (family && family->evalDrivenDimSeg(getElementId(), seg, &driven, nullptr, nullptr) == Err_Success))
            continue;
        if (dimension->measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            dimension->writeMeasuredValue(seg, measured);
    }
    return Err_Success;
}
