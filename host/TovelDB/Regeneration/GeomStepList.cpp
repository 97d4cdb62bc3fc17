/*
 * Owns an element's geometry steps and gives each its id and its pointer back to the element. No
 * geometry is built here: adding, removing, replacing or swapping a step touches atoms, and
 * getDetermRegenSteps makes the regeneration steps that later do the work. The changing methods
 * find a step by id with a linear search over the lists and then work on its list number and
 * index. GeomStepListIter gives the running order, which is list by list and then by index.
 */
#include "TovelDB/Regeneration/GeomStepList.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

#include <algorithm>

A_RECORD_DEF(GeomStepList)
A_FIELDS(GeomStepList, 1, A_F(m_pElement), A_F(m_idCounter), A_F_OPT(m_gLists, 1, 0, 0))

GeomStepList::GeomStepList() = default;
// Defined here because the header only forward-declares GeomStep, and deleting the owned steps
// needs the complete type.
GeomStepList::~GeomStepList() = default;

// List numbers start at 1, array indices at 0. A number out of range is clamped, so 0 gives the
// first list and 9 the sixth.
OwnerArr<GeomStep>& GeomStepList::list(int number) { return m_gLists[std::clamp(number, 1, kNumLists) - 1]; }
const OwnerArr<GeomStep>& GeomStepList::getGList(int number) const {
    return m_gLists[std::clamp(number, 1, kNumLists) - 1];
}

// ---- Changing ----------------------------------------------------------------------------------------------------

int GeomStepList::addGStep(Owner<GeomStep> step) { return addGStep(step.release()); }

// The counter is raised before use, so the first id is 1. Id and element must be set before the
// atom is touched, because the atom identifies the step by both.
int GeomStepList::addGStep(GeomStep* step) {
    if (!step)
        return -1;
    step->setGeneratorId(++m_idCounter);
    step->setElement(m_pElement);
    OwnerArr<GeomStep>& steps = list(step->getGStepType());
    // Steps that run after the others stay at the end.
    int place = steps.size();
    // With [A, B, Z], where only Z runs after the others, an ordinary step moves from place 3 to 2
    // and lands before Z. A step that itself runs after the others stays at 3.
    while (!step->runsAfterOthers() && place > 0 && steps[place - 1]->runsAfterOthers())
        --place;
    steps.insertAt(place, Owner<GeomStep>(step));
    step->markMyAtomTouched();
    return step->getId();
}

// Hands the step over to the caller, or returns null for an unknown id. The step keeps its id and
// element pointer, which removeGStep still needs for the atom.
Owner<GeomStep> GeomStepList::nukeGStep(int stepId) {
    int index = 0, number = 0;
    if (!findGStepIdxAndList(stepId, &index, &number))
        return nullptr;
    Owner<GeomStep> step = list(number).release(index);
    list(number).removeAt(index);
    m_pElement->getGeomSnapshotsForWrite().forgetFrom(number);  // they include the result of this step
    return step;
}

bool GeomStepList::removeGStep(int stepId) {
    int index = 0, number = 0;
    // The position must be read before the removal, since the id can't be found afterwards.
    findGStepIdxAndList(stepId, &index, &number);
    const Owner<GeomStep> step = nukeGStep(stepId);
    if (!step)
        return false;
    noteRemovedGeomStep(*m_pElement, *step);
    step->markMyAtomTouched();
    // Touch the next step, which now works on different input; if there is none, the last remaining one rebuilds the
    // solid.
    GeomStepListIter next(*this, number, index);
    // The index now denotes the successor. If [10, 11] loses 10, index 0 is step 11; if it loses
    // 11, index 1 is past the end and the iterator has moved on to the next list that isn't empty.
    if (!next.isDone())
        next.getGStep()->markMyAtomTouched();
    else if (const GeomStep* last = findGStep(lastBRepGStep()))
        last->markMyAtomTouched();
    return true;
}

namespace {

// Holds ids instead of pointers, because the element or the step may be gone when the callback
// runs. It checks for the step first and asks for write access only if there is something to
// remove.
class RemoveStepCallback : public AfterExecutionCallback {
public:
    RemoveStepCallback(ElementId element, int stepId) : m_elementId(element), m_stepId(stepId) {}
    Err operator()(ADocument* doc) const override {
        if (Element* element = doc->getElement(m_elementId); element && element->getGeomSteps().findGStep(m_stepId))
            element->getGeomStepsForWrite().removeGStep(m_stepId);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        const auto& other = static_cast<const RemoveStepCallback&>(earlier);
        return other.m_elementId == m_elementId && other.m_stepId == m_stepId;
    }

private:
    ElementId m_elementId;
    int m_stepId;
};

}  // namespace

// The callback needs a document and a valid element id to find the element again. Without them the
// step is removed at once, so callers can't rely on it still existing after this call.
void GeomStepList::removeGeomStepDeferred(int stepId) {
    ADocument* doc = m_pElement ? m_pElement->getDocument() : nullptr;
    if (doc && m_pElement->getId().isValid())
        doc->postAfterExecutionCallback(new RemoveStepCallback(m_pElement->getId(), stepId), nullptr);
    else
        removeGStep(stepId);
}

bool GeomStepList::removeGStepByIdx(int number, int index) {
    return index >= 0 && index < getGList(number).size() && removeGStep(getGList(number)[index]->getId());
}

// Takes ownership right away, so the new step is also deleted if it can't be placed. The id
// counter doesn't change, as the old id is used again.
bool GeomStepList::replaceGStep(int stepId, GeomStep* step) {
    Owner<GeomStep> replacement(step);
    int index = 0, number = 0;
    if (!step || !findGStepIdxAndList(stepId, &index, &number))
        return false;
    step->setGeneratorId(stepId);
    step->setElement(m_pElement);
    list(number).set(index, std::move(replacement));
    step->markMyAtomTouched();
    return true;
}

void GeomStepList::swapGSteps(int number, int index, int otherIndex) {
    OwnerArr<GeomStep>& steps = list(number);
    if (index == otherIndex || std::min(index, otherIndex) < 0 || std::max(index, otherIndex) >= steps.size())
        return;
    // The ids move along with the steps. Both steps are touched because each now runs at a
    // different point.
    std::swap(steps.ownerAt(index), steps.ownerAt(otherIndex));
    steps[index]->markMyAtomTouched();
    steps[otherIndex]->markMyAtomTouched();
}

void GeomStepList::exchangeObjects(GeomStepList& a, GeomStepList& b, int stepId) {
    int indexOfA = 0, listOfA = 0, indexOfB = 0, listOfB = 0;
    if (!a.findGStepIdxAndList(stepId, &indexOfA, &listOfA) || !b.findGStepIdxAndList(stepId, &indexOfB, &listOfB))
        return;
    Owner<GeomStep>& stepOfA = a.list(listOfA).ownerAt(indexOfA);
    Owner<GeomStep>& stepOfB = b.list(listOfB).ownerAt(indexOfB);
    if (stepOfA->getRuntimeClass() != stepOfB->getRuntimeClass())
        return;
    // Swapping the owners moves each object with its contents to the other list, and swapping the
    // fields brings the contents back. This needs two objects of the same class. Each list ends up
    // with the other's object and its own data, so the element pointers are set last.
    std::swap(stepOfA, stepOfB);
    swapFields(*stepOfA, *stepOfB);
    stepOfA->setElement(a.m_pElement);
    stepOfB->setElement(b.m_pElement);
}

void GeomStepList::setElement(Element* element) {
    m_pElement = element;
    for (OwnerArr<GeomStep>& steps : m_gLists) {
        for (int i = 0; i < steps.size(); ++i)
            steps[i]->setElement(element);
    }
}

// ---- Finding -----------------------------------------------------------------------------------------------------

bool GeomStepList::findGStepIdxAndList(int stepId, int* index, int* number) const {
    for (int n = 1; n <= kNumLists; ++n) {
        const OwnerArr<GeomStep>& steps = getGList(n);
        for (int i = 0; i < steps.size(); ++i) {
            if (steps[i]->getId() != stepId)
                continue;
            if (index)
                *index = i;
            if (number)
                *number = n;
            return true;
        }
    }
    // The outputs are left as they were, so callers must test the result before using them.
    return false;
}

const GeomStep* GeomStepList::findGStep(int stepId) const {
    int index = 0, number = 0;
    return findGStepIdxAndList(stepId, &index, &number) ? getGList(number)[index] : nullptr;
}
GeomStep* GeomStepList::findGStepForWrite(int stepId) { return const_cast<GeomStep*>(findGStep(stepId)); }

int GeomStepList::findGStepType(int stepId) const {
    int number = 0;
    return findGStepIdxAndList(stepId, nullptr, &number) ? number : 0;
}

bool GeomStepList::isEmpty() const {
    return std::all_of(std::begin(m_gLists), std::end(m_gLists), [](const auto& steps) { return steps.size() == 0; });
}

int GeomStepList::firstBRepGStep() const {
    for (int n = GStepType::Element; n <= kNumLists; ++n) {
        if (getGList(n).size() > 0)
            return getGList(n)[0]->getId();
    }
    return -1;
}

int GeomStepList::lastBRepGStep() const { return lastBRepGStepFromType(kNumLists); }

// If only lists 2 and 4 have steps, number 3 gives the last step of list 2, and number 1 gives -1.
int GeomStepList::lastBRepGStepFromType(int number) const {
    for (int n = std::min(number, kNumLists); n >= GStepType::Element; --n) {
        if (const int size = getGList(n).size())
            return getGList(n)[size - 1]->getId();
    }
    return -1;
}

void GeomStepList::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    for (GeomStepListIter it(*this); !it.isDone(); it.increment())
        steps->append(makeGeomRegenStep(*m_pElement, *it.getGStep()));
}

// ---- Iterating ---------------------------------------------------------------------------------------------------

GeomStepListIter::GeomStepListIter(const GeomStepList& list, int number, int index)
    : m_steps(list), m_list(number), m_index(index) {
    // The start may lie past the end of its list, as after the removal of a last step.
    skipEmptyLists();
}

void GeomStepListIter::increment() {
    ++m_index;
    skipEmptyLists();
}

const GeomStep* GeomStepListIter::getGStep() const { return m_steps.getGList(m_list)[m_index]; }

// isDone must be tested first: past the last list, getGList would clamp the number 7 back to 6 and
// the loop would look at that list again.
void GeomStepListIter::skipEmptyLists() {
    while (!isDone() && m_index >= m_steps.getGList(m_list).size()) {
        ++m_list;
        m_index = 0;
    }
}
