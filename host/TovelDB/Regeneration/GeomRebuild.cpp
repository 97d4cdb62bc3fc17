#include "TovelDB/Regeneration/GeomRebuild.h"

#include "Formex/GeomTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/ParallelizableExecutionData.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"

#define A_SOURCE "TovelDB\\GeomRebuild"

namespace {

class RunningScope {
public:
    RunningScope(GeomStep*& running, GeomStep* step) : m_running(running) { running = step; }
    ~RunningScope() { m_running = nullptr; }

private:
    GeomStep*& m_running;
};

// Detects a regeneration that was started by one of the element's geometry steps and has reached the element itself.
bool refuseReentry(const GeomRebuild* rebuild, const Element& element, bool* didNothing) {
    if (!rebuild || !rebuild->isRunning())
        return false;
    A_WARN(AString::format("A geometry step of element %d regenerates its own element", element.getId().getInt()));
    *didNothing = true;
    return true;
}

}  // namespace

GeomRebuild::GeomRebuild(Element& element)
    : m_element(element), m_oldGRep(element.getSharedGRep()), m_oldSnapshots(element.getGeomSnapshots()) {}

Err GeomRebuild::runStep(Element& element, int stepId, const RegenStepExecutionData* data, bool* didNothing) {
    int index = 0, list = 0;
    if (!element.getGeomSteps().findGStepIdxAndList(stepId, &index, &list))
        return Err_Success;  // it was removed in the meantime; touching its atom is enough
    std::unique_ptr<GeomRebuild>& rebuild = element.getGeomRebuild();
    if (refuseReentry(rebuild.get(), element, didNothing))
        return Err_Success;
    element.preTouch();
    const bool begins = !rebuild;
    const bool comesInOrder =
        rebuild && (list > rebuild->m_list || (list == rebuild->m_list && index >= rebuild->m_index));
    if (!comesInOrder) {
        if (!rebuild)
            rebuild = std::make_unique<GeomRebuild>(element);
        rebuild->startBefore(list, index);
    }
    const Err result = rebuild->runUpTo(list, index, data, didNothing);
    if (begins && *didNothing && !rebuild->m_isGivenUp && result == Err_Success) {
        rebuild->giveUp();  // the finish won't run, so the old graphics must stay
        rebuild = nullptr;
    }
    return result;
}

Err GeomRebuild::finish(Element& element, const RegenStepExecutionData* data, bool* didNothing) {
    std::unique_ptr<GeomRebuild>& rebuild = element.getGeomRebuild();
    if (refuseReentry(rebuild.get(), element, didNothing))
        return Err_Success;
    if (!rebuild && element.getGRep() && !element.hasGeomSteps() && element.getRegenHelper()->drawsOnlyReferences())
        return finishReferences(element);
    if (!rebuild && (element.getGRep() || element.hasGeomSteps())) {
        element.preTouch();
        rebuild = std::make_unique<GeomRebuild>(element);
        rebuild->startBefore(GeomStepList::kNumLists + 1, 0);
    }
    if (!rebuild)
        return element.finishOrGetParents(nullptr);

    bool lastStepDidNothing = false;  // refers only to the last step
    Err result = rebuild->runUpTo(GeomStepList::kNumLists + 1, -1, data, &lastStepDidNothing);
    *didNothing = rebuild->m_isGivenUp;
    if (result == Err_Success && !rebuild->m_isGivenUp)
        result = element.finishOrGetParents(nullptr);
    if (!element.getGRep() && !element.hasGeomSteps())
        rebuild->giveUp();  // the finish creates no graphics, so the existing ones come from elsewhere
    rebuild = nullptr;
    if (element.hasGeomSteps())
        element.getGeomTableForWrite().forgetNodes();  // faces removed by the steps must no longer be found
    if (const GRep* grep = element.getGRep())
        grep->keepBBox();
    return result;
}

// Avoids touching the element if the same references are drawn again. Thousands of components may depend on one type,
// and their references rarely change; otherwise each would be recorded for undo, saved and queried again.
Err GeomRebuild::finishReferences(Element& element) {
    struct Scope {
        explicit Scope(Element& element) : element(element) {
            element.getGeomRebuild() = std::make_unique<GeomRebuild>(element);
            element.getGeomRebuild()->m_isUnseen = true;
            element.setSharedGRep(SharedConst<GRep>());
        }
        ~Scope() {
            element.setSharedGRep(former);
            element.getGeomRebuild() = nullptr;
        }
        Element& element;
        const SharedConst<GRep> former = element.getSharedGRep();
    };
    SharedConst<GRep> drawn;
    Err result;
    {
        const Scope scope(element);
        result = element.finishOrGetParents(nullptr);
        drawn = element.getSharedGRep();
    }
    // If nothing was drawn, the existing graphics come from elsewhere.
    if (drawn && !areSameReferences(*element.getGRep(), *drawn)) {
        element.preTouch();
        element.setSharedGRep(drawn);
    }
    return result;
}

bool GeomRebuild::isWritingUnseen(Element& element) {
    return element.getGeomRebuild() && element.getGeomRebuild()->m_isUnseen;
}

GeomRebuild::FormerGraphics::FormerGraphics(Element& element)
    : m_element(isWritingUnseen(element) ? &element : nullptr) {
    if (m_element) {
        m_redrawnGraphics = element.getSharedGRep();
        element.setSharedGRep(element.getGeomRebuild()->m_oldGRep);
    }
}

GeomRebuild::FormerGraphics::~FormerGraphics() {
    if (m_element)
        m_element->setSharedGRep(m_redrawnGraphics);
}

// The number of steps at the start of the list that don't run after the others.
static int countEarlySteps(const Element& element, int list) {
    const OwnerArr<GeomStep>& steps = element.getGeomSteps().getGList(list);
    int count = 0;
    while (count < steps.size() && !steps[count]->runsAfterOthers())
        ++count;
    return count;
}

const GRep* GeomRebuild::getStateAfter(Element& element, int list) {
    const GeomSnapshots& known = element.getGeomSnapshots();
    const ADocument* doc = element.getDocument();
    if (!known.get(list) && doc && element.hasGeomSteps()) {
        const bool areEndsOnly = list == GStepType::JoinedEnds;
        const Owner<Element> copy = doc->copyElement(element.getId());
        GeomRebuild rebuild(*copy);
        bool didNothing = false;
        copy->setSharedGRep(SharedConst<GRep>());
        const Err err = areEndsOnly ? rebuild.runUpTo(GStepType::Join, countEarlySteps(*copy, GStepType::Join) - 1,
                                                      nullptr, &didNothing)
                                    : rebuild.runUpTo(list + 1, -1, nullptr, &didNothing);
        if (err == Err_Success && !rebuild.m_isGivenUp) {
            if (areEndsOnly)
                rebuild.keepJoinedEnds();
            for (int i = 1; i <= GStepType::JoinedEnds; ++i)
                if (const SharedConst<GRep>* state = copy->getGeomSnapshots().get(i); state && !known.get(i))
                    element.getGeomSnapshotsForWrite().set(i, *state);
        }
    }
    return known.get(list) ? known.get(list)->get() : nullptr;
}

bool GeomRebuild::remakeCopy(Element& copy, int list) {
    const SharedConst<GRep>* before = copy.getGeomSnapshots().get(list - 1);
    if (!before || !*before)
        return false;
    const DocFailures::SetAside silent(*copy.getDocument()->getFailures());  // the original has already posted them
    GeomRebuild rebuild(copy);
    copy.setSharedGRep(*before);
    copy.getGeomSnapshotsForWrite().forgetFrom(list);
    rebuild.m_list = list;
    bool didNothing = false;
    if (rebuild.runUpTo(GeomStepList::kNumLists + 1, -1, nullptr, &didNothing) || rebuild.m_isGivenUp)
        return false;
    copy.getGeomTableForWrite().forgetNodes();
    copy.getGRep()->keepBBox();
    return true;
}

// Restores the snapshot before the list, or the closest earlier one. All later steps must run, too, because their input
// has changed.
void GeomRebuild::startBefore(int list, int index) {
    const GeomSnapshots& states = m_element.getGeomSnapshots();
    m_list = list;
    while (m_list > 1 && !states.get(m_list - 1))
        --m_list;
    m_index = 0;
    m_isGivenUp = false;
    m_element.setSharedGRep(m_list > 1 ? *states.get(m_list - 1) : SharedConst<GRep>());
    m_element.getGeomSnapshotsForWrite().forgetFrom(m_list);

    ADocument* doc = m_element.getDocument();
    for (GeomStepListIter it(m_element.getGeomSteps()); !it.isDone(); it.increment()) {
        if (it.getListNumber() > list || (it.getListNumber() == list && it.getIndex() > index))
            doc->getRegenStepRepository()->addStepToRunAgain(
                Owner<RegenStep>(makeGeomRegenStep(m_element, *it.getGStep())));
    }
}

// Runs all remaining steps up to and including the given one.
Err GeomRebuild::runUpTo(int list, int index, const RegenStepExecutionData* data, bool* didNothing) {
    while (m_list <= GeomStepList::kNumLists) {
        const OwnerArr<GeomStep>& steps = m_element.getGeomSteps().getGList(m_list);
        if (m_index >= steps.size()) {
            listEnded(m_list++);
            m_index = 0;
            continue;
        }
        if (m_isGivenUp || m_list > list || (m_list == list && m_index > index))
            break;
        if (m_list == GStepType::Join && steps[m_index]->runsAfterOthers())
            keepJoinedEnds();
        GeomStep& step = *m_element.getGeomStepsForWrite().findGStepForWrite(steps[m_index++]->getId());
        if (const Err result = runOne(step, data))
            return result;
        *didNothing = step.didStepDoNothing();
    }
    *didNothing |= m_isGivenUp;
    return Err_Success;
}

Err GeomRebuild::runOne(GeomStep& step, const RegenStepExecutionData* data) {
    const RunningScope running(m_running, &step);
    step.m_didNothing = false;
    step.m_executionData = data;
    Err result;
    if (step.isParallelizable(&m_element)) {
        Owner<ParallelizableExecutionData> package = step.getParallelExecutionData(&m_element);
        Owner<ParallelizableExecutionResult> done = package ? package->execute() : nullptr;
        result = step.storeParallelExecutionResult(&m_element, package.get(), done.get());
    } else {
        result = step.regen(&m_element);
    }
    step.m_executionData = nullptr;
    return result;
}

void GeomRebuild::keepRunningStep(Element& exchanged) {
    if (m_running)
        GeomStepList::exchangeObjects(const_cast<GeomStepList&>(m_element.getGeomSteps()),
                                      const_cast<GeomStepList&>(exchanged.getGeomSteps()), m_running->getId());
}

// Elements that are cut by this one need its joined ends but not its cuts. Otherwise, elements that cut each other in a
// cycle would have to wait for each other.
void GeomRebuild::keepJoinedEnds() {
    if (!m_isGivenUp && !m_element.getGeomSnapshots().get(GStepType::JoinedEnds))
        m_element.getGeomSnapshotsForWrite().set(GStepType::JoinedEnds, m_element.getSharedGRep());
}

void GeomRebuild::listEnded(int list) {
    if (m_isGivenUp)
        return;
    if (list == GStepType::Join)
        keepJoinedEnds();
    // The graphics are copied before they are changed, so the same object means no change.
    const SharedConst<GRep>* before = m_element.getGeomSnapshots().get(list - 1);
    const bool madeNothing = before ? before->get() == m_element.getGRep() : !m_element.getGRep();
    if (list == GStepType::Element && madeNothing && m_element.getGeomSteps().getGList(list).size() > 0)
        giveUp();
    else
        m_element.getGeomSnapshotsForWrite().set(list, m_element.getSharedGRep());
}

// The steps couldn't create anything, for instance because the type is inactive, so the old graphics are kept.
void GeomRebuild::giveUp() {
    m_element.setSharedGRep(m_oldGRep);
    m_element.getGeomSnapshotsForWrite() = m_oldSnapshots;
    m_isGivenUp = true;
}
