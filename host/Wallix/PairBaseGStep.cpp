#define A_SOURCE "Wallix\\PairBaseGStep"
#include "Wallix/PairBaseGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/Element.h"
#include "TovelDB/FailureIds.h"
#include "TovelDB/FailureMessage.h"
#include "TovelDB/GeomSnapshots.h"
#include "TovelDB/GeomStepList.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"

A_CLASS_DEF(PairBaseGStep, GeomStep, A_ABSTRACT)
A_FIELDS(PairBaseGStep, 1, A_F(m_withId))
A_CLASS_DEF(CutPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CutPairGStep, 1)
A_CLASS_DEF(CleanPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CleanPairGStep, 1)

namespace {

// After opening a document only the finished solid is known.
const Geometry* getOwnSolid(const Element& element) {
    const SharedConst<GRep>* own = element.getGeomSnapshots().get(GStepType::Element);
    return own && own->get() ? (*own)->getGeometry() : element.getGeometry();
}

}  // namespace

// ---- All pairs ----------------------------------------------------------------------------------------------------

void PairBaseGStep::getParents(Arr<Atom>* parents) const {
    const Element* other = getOtherElement(m_withId);
    if (!other || !other->hasGeomSteps())
        return;
    const int last = other->getGeomSteps().lastBRepGStepFromType(GStepType::Element);
    if (last >= 0)
        parents->push_back(Atom(AtomType::GeomStep, m_withId, last));
}

Err PairBaseGStep::takeOtherAway(Element* element) {
    const Element* other = getOtherElement(m_withId);
    const Geometry* tool = other ? getOwnSolid(*other) : nullptr;
    GRep* graphics = element->getGRepForWrite();
    Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    if (!tool || !solid || !solid->hasFaces())
        return Err_Success;
    Owner<Geometry> uncut(new Geometry(*solid));
    solid->setGenerator(this);
    const Err err = booleanSolidsCopySecondOperand(solid, *tool, BooleanOperation::Difference);
    if (!err && solid->hasFaces())
        return Err_Success;
    if (!solid->hasFaces())
        solid->acquireGeometry(std::move(uncut));
    Owner<FailureMessage> message(new FailureMessage(CreationFailures::CannotCreateCutoutWarn));
    message->setFailingElements({element->getId(), m_withId});
    getDocument()->postFailure(std::move(message));
    return Err_Success;
}

const PairBaseGStep* PairBaseGStep::findPairStep(const Element* element, ElementId withId,
                                                 const ARuntimeClass* stepClass) {
    if (!element || !element->hasGeomSteps())
        return nullptr;
    for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
        if (step->getRuntimeClass() == stepClass) {
            const auto* pair = static_cast<const PairBaseGStep*>(step);
            if (!withId.isValid() || pair->m_withId == withId)
                return pair;
        }
    return nullptr;
}

Err PairBaseGStep::addPairStep(Element* element, Owner<PairBaseGStep> step) {
    if (!element->getADocument()->getElement(step->m_withId) || step->m_withId == element->getId())
        return Err_InvalidInput;
    if (findPairStep(element, step->m_withId, step->getRuntimeClass()))
        return Err_Success;
    element->preTouch();
    element->getGeomStepsForWrite().addGStep(step.release());
    return Err_Success;
}

bool PairBaseGStep::removePairStep(Element* element, const PairBaseGStep* step) {
    if (!step)
        return false;
    element->preTouch();
    return element->getGeomStepsForWrite().removeGStep(step->getId());
}

void PairBaseGStep::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                            kvo::Set<ElementId>* referenced) const {
    if (referenced)
        referenced->insert(m_withId);
}

bool PairBaseGStep::updateForDeletionGStep(UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                           ADocument*) {
    return isDeleted(m_withId);
}

void PairBaseGStep::getGeneratingElementIds(kvo::Set<ElementId>* ids) const { ids->insert(m_withId); }

// ---- One cuts the other -------------------------------------------------------------------------------------------

const CutPairGStep* CutPairGStep::getCutPairStep(const Element* element, ElementId cutterId) {
    return findPairStep<CutPairGStep>(element, cutterId);
}
bool CutPairGStep::cuttingWith(const Element* element, ElementId cutterId) {
    return cutterId.isValid() && getCutPairStep(element, cutterId);
}

// Two elements cannot cut each other: nobody would keep what they share.
Err CutPairGStep::addCutPairStep(Element* element, ElementId cutterId) {
    if (cuttingWith(element->getADocument()->getElement(cutterId), element->getId()))
        return Err_InvalidInput;
    return addPairStep(element, Owner<PairBaseGStep>(new CutPairGStep(element, cutterId)));
}
bool CutPairGStep::removeCutPairStep(Element* element, ElementId cutterId) {
    return removePairStep(element, getCutPairStep(element, cutterId));
}
Err CutPairGStep::regen(Element* element) { return takeOtherAway(element); }

// ---- Both share the place -----------------------------------------------------------------------------------------

const CleanPairGStep* CleanPairGStep::getCleanPairStep(const Element* element, ElementId withId) {
    return findPairStep<CleanPairGStep>(element, withId);
}
bool CleanPairGStep::cleaningWith(const Element* element, ElementId withId) {
    return withId.isValid() && getCleanPairStep(element, withId);
}

Err CleanPairGStep::addCleanPair(Element* a, Element* b) {
    const Err err = addPairStep(a, Owner<PairBaseGStep>(new CleanPairGStep(a, b->getId())));
    return err ? err : addPairStep(b, Owner<PairBaseGStep>(new CleanPairGStep(b, a->getId())));
}
bool CleanPairGStep::removeCleanPair(Element* a, Element* b) {
    const bool wasThere = removePairStep(a, getCleanPairStep(a, b->getId()));
    return removePairStep(b, getCleanPairStep(b, a->getId())) || wasThere;
}

// The older element keeps what both fill.
Err CleanPairGStep::regen(Element* element) {
    return getWithId() < element->getId() ? takeOtherAway(element) : Err_Success;
}
