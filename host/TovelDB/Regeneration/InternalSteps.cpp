/*
 * Wraps the work of an element in RegenStep objects: its finish, its geometry steps and its
 * appearance. executeOrGetParents has two modes: with an array it only reports the parents,
 * without one it does the work. The steps keep atoms instead of pointers and look up the element
 * on each call; if it is gone, they succeed without doing anything. The functions at the end
 * create these steps and remember the list of a removed geometry step, so that the snapshots after
 * it can still be found.
 */
#include "TovelDB/Regeneration/InternalSteps.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

namespace {

// Completes the element after its other steps. All other steps and atoms of the element are implicit parents; only
// additional ones are listed here.
class FinishStep : public RegenStep {
public:
    explicit FinishStep(ElementId element) : RegenStep(AtomType::Finish, element) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* element = doc->getElement(getElementId());
        if (!element)
            return Err_Success;
        if (parents)
            return element->finishOrGetParents(parents);
        bool didNothing = false;
        const Err result = GeomRebuild::finish(*element, getRegenStepExecutionData(), &didNothing);
        setStepDidNothing(didNothing);
        return result;
    }
    // The finish represents the whole element, which has changed if the finish had to run.
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// For elements that do all their work in a single call instead of through GeomRebuild. It uses the
// same Finish atom as FinishStep, so an element gets one or the other, as makeFinishStep decides.
class AtomicStep : public RegenStep {
public:
    explicit AtomicStep(ElementId element) : RegenStep(AtomType::Finish, element) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* element = doc->getElement(getElementId());
        if (!element)
            return Err_Success;
        if (!parents)
            return element->regenAtomic(getRegenStepExecutionData());
        element->getParentsAtomic(parents);
        return Err_Success;
    }
    // Only a definite False turns the criterion off; any other answer counts as yes, and so does a
    // missing element.
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess& doc) const override {
        const Element* element = doc->getElement(getElementId());
        return !element || element->usePretouchAsStepDidNothingCriterionAtomic() != TrueFalseMaybe::False;
    }
};

// Runs one geometry step. The other data of its atom is the step's id, with which the step is
// looked up each time, because it may have been removed or replaced since this object was created.
class GeomRegenStep : public RegenStep {
public:
    explicit GeomRegenStep(const Atom& atom, bool makesSolids) : RegenStep(atom), m_makesSolids(makesSolids) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* element = doc->getElement(getElementId());
        if (!element)
            return Err_Success;
        if (parents) {
            if (const GeomStep* step = find(doc))
                step->getParents(parents);
            return Err_Success;
        }
        bool didNothing = false;
        const Err result =
            GeomRebuild::runStep(*element, getAtom().getOtherData(), getRegenStepExecutionData(), &didNothing);
        setStepDidNothing(didNothing);
        return result;
    }

    // These parents put the steps of an element in sequence. The third step of list 4 has index 2,
    // so it gets the snapshot of list 3 and the atoms of the two steps before it in list 4,
    // besides those it names itself.
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override {
        const GeomStep* own = find(doc);
        if (!own)
            return;
        own->getOrderOnlyParents(parents);
        int index = 0, list = 0;
        const GeomStepList& steps = own->getElement()->getGeomSteps();
        steps.findGStepIdxAndList(own->getId(), &index, &list);
        // The snapshot stands for the lists before this one, so their steps needn't be added one
        // by one. List 1 has nothing before it.
        if (list > 1)
            parents->append(GeomStepList::snapshotAtom(getElementId(), list - 1));
        for (int i = 0; i < index; ++i)
            parents->append(steps.getGList(list)[i]->getAtom());
    }

    Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                            const kvo::Set<ElementId>& ids, bool error) const override {
        const GeomStep* step = find(doc);
        return step ? step->getFailureMessageForCircularChain(ids, error) : nullptr;
    }
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
    bool isBRepGeomStep() const override { return m_makesSolids; }

private:
    // Returns null if the element or the step no longer exists, which callers have to check.
    const GeomStep* find(const ControlledConstDocAccess& doc) const {
        const Element* element = doc->getElement(getElementId());
        return element ? element->getGeomSteps().findGStep(getAtom().getOtherData()) : nullptr;
    }
    bool m_makesSolids;
};

class AppearanceStep : public DoNothingPropagationStep {
public:
    explicit AppearanceStep(ElementId element) : DoNothingPropagationStep(AtomType::Appearance, element) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        // The element is looked up only when parents are wanted; execution has no work to do.
        if (const Element* element = parents ? doc->getElement(getElementId()) : nullptr)
            element->getRegenHelper()->addAppearanceParents(parents);
        return Err_Success;
    }
};

// Keeps the list number of a step that is no longer in the element, stored under the step's atom.
struct RemovedGeomStep : RegenTempDataEntry {
    explicit RemovedGeomStep(int list) : RegenTempDataEntry(true), list(list) {}
    int list;
};

}  // namespace

RegenStep* makeFinishStep(const Element& element) {
    if (element.isAtomic())
        return new AtomicStep(element.getId());
    return new FinishStep(element.getId());
}

// Whether the step makes solids is decided now and stored, so isBRepGeomStep can answer without a
// document.
RegenStep* makeGeomRegenStep(const Element&, const GeomStep& step) {
    return new GeomRegenStep(step.getAtom(), step.getGStepType() != GStepType::NonSolid);
}

// The helper is asked here only to see whether there are any parents, as the step would have
// nothing to pass on without them. The step asks again when its own parents are needed.
void addAppearanceStep(Element& element, Arr<RegenStep*>* steps) {
    Arr<Atom> parents;
    element.getRegenHelper()->addAppearanceParents(&parents);
    if (parents.size() > 0)
        steps->append(new AppearanceStep(element.getId()));
}

// The atom type is a cheap first test; the cast then confirms the class.
bool isAppearanceStep(const RegenStep& step) {
    return step.getAtom().getType() == AtomType::Appearance && dynamic_cast<const AppearanceStep*>(&step);
}

void noteRemovedGeomStep(const Element& element, const GeomStep& step) {
    if (ADocument* doc = element.getDocument())
        doc->setRegenTempDataEntry(step.getAtom(), new RemovedGeomStep(step.getGStepType()));
}

// A step that still exists takes precedence over the record of a removed one. After step 7 is
// removed from list 4, the element gives 0 for it and the record gives 4. The cast requires that
// entries under the atom of a geometry step are RemovedGeomStep objects.
int findGeomStepList(const Element& element, const Atom& geomStep) {
    if (const int list = element.hasGeomSteps() ? element.getGeomSteps().findGStepType(geomStep.getOtherData()) : 0)
        return list;
    const RegenTempDataEntry* removed = element.getDocument()->getRegenTempDataEntry(geomStep);
    return removed ? static_cast<const RemovedGeomStep*>(removed)->list : 0;
}

// The step's own list is included, since its snapshot is taken after the whole list has run. A
// step in list 4 gives the snapshots 4, 5 and 6; an unknown one gives 0, which is raised to 1, and
// so all six. A missing element gives none.
std::vector<Atom> getSnapshotsAfter(const ADocument& doc, const Atom& geomStep) {
    std::vector<Atom> snapshots;
    const Element* element = doc.getElement(geomStep.getElementId());
    if (!element)
        return snapshots;
    snapshots.reserve(GeomStepList::kNumLists);
    // If the list is unknown, it could be any.
    for (int later = std::max(findGeomStepList(*element, geomStep), 1); later <= GeomStepList::kNumLists; ++later)
        snapshots.push_back(GeomStepList::snapshotAtom(geomStep.getElementId(), later));
    return snapshots;
}
