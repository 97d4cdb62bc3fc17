#define A_SOURCE "Wallix\\PairBaseGStep"
#include "Wallix/PairBaseGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/CopyGeomToInstGStep.h"
#include "Kernova/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElementType.h"
#include "TovelDB/FailureIds.h"
#include "TovelDB/FailureMessage.h"
#include "TovelDB/GeomRebuild.h"
#include "TovelDB/GeomStepList.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostSolids.h"

A_CLASS_DEF(PairBaseGStep, GeomStep, A_ABSTRACT)
A_FIELDS(PairBaseGStep, 1, A_F(m_withId))
A_CLASS_DEF(CutPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CutPairGStep, 1)
A_CLASS_DEF(CleanPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CleanPairGStep, 1)

namespace {

// As they were before joins and cuts. An instance that has no solids of its own shows those of its type.
void findOwnSolids(Element& element, Arr<const Geometry*>* solids, Arr<Trf>* trfs) {
    const GFilterTestData fine(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed);
    const GRep* own = GeomRebuild::getStateAfter(element, GStepType::Element);
    if (own || element.getGRep())
        parseForGeometry(own ? own : element.getGRep(), fine, solids, trfs);
}

}  // namespace

// ---- All pairs ----------------------------------------------------------------------------------------------------

void PairBaseGStep::getParents(Arr<Atom>* parents) const {
    const Element* other = getOtherElement(m_withId);
    const int last =
        other && other->hasGeomSteps() ? other->getGeomSteps().lastBRepGStepFromType(GStepType::Element) : -1;
    if (last >= 0) {
        parents->push_back(Atom(AtomType::GeomStep, m_withId, last));
    } else if (const auto* instance = asKindOf<Instance>(other)) {
        parents->push_back(Atom(AtomType::TypeInUse, m_withId));
        parents->push_back(Atom(AtomType::InstanceTransform, m_withId));
        if (const ElementType* type = instance->getSymbol())
            parents->push_back(CopyGeomToInstGStep::getSolidsAtom(*type));
    }
}

OwnerArr<Geometry> PairBaseGStep::makeSolidsOfOther() const {
    OwnerArr<Geometry> copies;
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    if (Element* other = getOtherElement(m_withId))
        findOwnSolids(*other, &solids, &trfs);
    for (int i = 0; i < solids.size(); ++i) {
        Owner<Geometry> copy(new Geometry(*solids[i]));
        if (copy->hasFaces() && !copy->isGeometryOpen() && copy->transform(trfs[i]) == Err_Success)
            copies.append(std::move(copy));
    }
    return copies;
}

// A solid of which nothing would be left stays whole, and so does one that cannot be cut.
Err PairBaseGStep::takeOtherAway(Element* element) {
    const OwnerArr<Geometry> tools = makeSolidsOfOther();
    if (tools.empty() || !element->getGRep())
        return Err_Success;
    bool failed = false;
    for (Geometry* solid : findSolids(element)) {
        Owner<Geometry> uncut(new Geometry(*solid));
        solid->setGenerator(this);
        BooleanOptions options;
        for (int i = 0; i < tools.size() && solid->hasFaces(); ++i) {
            options.index = i - 1;
            failed |=
                booleanSolidsCopySecondOperand(solid, *tools[i], BooleanOperation::Difference, options) != Err_Success;
        }
        if (!solid->hasFaces()) {
            solid->acquireGeometry(std::move(uncut));
            failed = true;
        }
    }
    if (failed) {
        Owner<FailureMessage> message(new FailureMessage(CreationFailures::CannotCreateCutoutWarn));
        message->setFailingElements({element->getId(), m_withId});
        getDocument()->postFailure(std::move(message));
    }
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
