#define A_SOURCE "Kernova\\DimensionSteps"
#include "Kernova/Dimensions/DimensionSteps.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/HeldSegments.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"

FamilyBase* getFamilyOf(const Element* element) {
    ADocument* doc = element->getDocument();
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

void postContradiction(ADocument* doc, const kvo::Set<ElementId>& dimensions) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchConstraintsContradict));
    message->setRefsToShow(dimensions);
    message->addResolution(FailureResolutionType::UnlockConstraints, new UnlockConstraints(doc, dimensions));
    doc->postError(std::move(message));
}

// Somebody has dragged what a label of a family holds: the parameter follows. One with a formula keeps its value, and
// what was dragged comes back.
class TakeDraggedValueCallback : public AfterExecutionCallback {
public:
    TakeDraggedValueCallback(ElementId dimension, int seg) : m_dimensionId(dimension), m_seg(seg) {}
    Err operator()(ADocument* doc) const override {
        auto* dimension = doc->getElementAs<Dimension>(m_dimensionId);
        FamilyBase* family = dimension ? getFamilyOf(dimension) : nullptr;
        if (!family)
            return Err_Success;
        ElementEvaluator evaluator(dimension);
        double measured = 0.0;
        if (m_seg >= dimension->getNumSegs(evaluator) || dimension->measureSeg(m_seg, &measured) ||
            almostEqual(measured, dimension->getSegValue(evaluator, m_seg)))
            return Err_Success;
        if (family->setValue(dimension->getSegParamId(evaluator, m_seg), measured) != Err_Success)
            return family->applyDefaultParams();
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        const auto& other = static_cast<const TakeDraggedValueCallback&>(earlier);
        return other.m_dimensionId == m_dimensionId && other.m_seg == m_seg;
    }

private:
    ElementId m_dimensionId;
    int m_seg;
};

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
            if (element && element->getCurveDriver() && !dimension->getSketchAnyId().isValid())
                parents->push_back(Atom(AtomType::Finish, element->getId()));
        }
        return Err_Success;
    }
    const FamilyBase* family = getFamilyOf(dimension);
    for (int seg = 0; family && seg < dimension->getNumSegs(evaluator); ++seg)
        turnHeldLine(*dimension, seg);
    dimension->followReferences();
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
        bool isSettled = isSegHeld(*dimension, seg);
        if (isSettled && !dimension->getSketchAnyId().isValid())
            isSettled =
                bringToSegValue(*dimension, seg, getRegeneratingAtoms()) || family;  // planes follow in families
        double driven = 0.0, measured = 0.0;
        if (isSettled && family && dimension->getSegParamId(evaluator, seg).isValid() &&
            !dimension->getSketchAnyId().isValid() && family->getId() == doc->getOwnerFamilyId() &&
            getRegeneratingAtoms().count(Dimension::valueAtom(getElementId())) == 0 &&
            dimension->measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            doc->postAfterExecutionCallback(
                Owner<AfterExecutionCallback>(new TakeDraggedValueCallback(getElementId(), seg)), nullptr);
        if (isSettled ||
            (family && family->evalDrivenDimSeg(getElementId(), seg, &driven, nullptr, nullptr) == Err_Success))
            continue;
        if (dimension->measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, dimension->getSegValue(evaluator, seg)))
            dimension->writeMeasuredValue(seg, measured);
    }
    return Err_Success;
}
