// Determines the order of the steps: each runs after all parents with waiting steps, otherwise in the order of adding.
// A step that must wait is parked at one parent and checked again when that has finished.
#include "Ostrel/Arr.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemRecIterTest.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"

#include <algorithm>

void RegenEngine::queueStep(RegenNode& node) {
    queueWaitingStep(node);
    if (!node.isHeld)
        pushReady(node);
}

// For steps that are already in the repository.
void RegenEngine::queueWaitingStep(RegenNode& node) {
    // The atom may still be parked for a step that was replaced; the new one has to be checked
    // from the start.
    unpark(node);
    node.isHeld = isLeftOut(node);
    node.isCutLeft = !node.isHeld && m_cutsWait && isCutOfKnownSolid(node);
    if (node.isCutLeft) {
        node.isHeld = true;
        m_cutsLeft.push_back(&node);
    }
    if (node.isHeld) {
        // A step without parents is just a touch; it triggers other steps even if it doesn't run itself.
        const auto* touch = dynamic_cast<const DoNothingStep*>(node.step.get());
        if (touch && !touch->hasParents())
            setChanged(node);
        return;
    }
    // Completed steps aren't removed from these lists when they end. The searches skip them and
    // cut them off at the end.
    m_types[node.atom.getType()].waiting.push_back(&node);
    if (ElementInRun* element = joinElement(*node.element)) {
        if (element->waiting.empty())
            element->waiting.reserve(8);
        element->waiting.push_back(&node);
    }
}

// A step has to pass all tests that are set. The element is looked up only if there is an element
// test.
bool RegenEngine::isLeftOut(const RegenNode& node) const {
    if (m_stepTest && !(*m_stepTest)(node.step.get()))
        return true;
    if (!m_elementTest && m_repository->m_elemTests.empty())
        return false;
    const ElemRecAccess record(m_doc, node.atom.getElementId());
    auto fails = [&record](const ElemRecIterTest* test) { return test && !(*test)(&record); };
    return fails(m_elementTest) ||
           std::any_of(m_repository->m_elemTests.begin(), m_repository->m_elemTests.end(), fails);
}

// Whether the step cuts a solid that hasn't changed otherwise, or completes it.
bool RegenEngine::isCutOfKnownSolid(const RegenNode& node) const {
    Element* element = m_doc->getElement(node.atom.getElementId());
    if (!element || !element->hasGeomSteps() || element->getGeomRebuild())
        return false;
    const GeomStepList& steps = element->getGeomSteps();
    // Relies on the order of GStepType: steps in the cut list or a later one count, those in
    // earlier lists don't. The finish counts too, as it completes the solid with its cuts.
    return steps.getGList(GStepType::Cut).size() > 0 &&
           (node.atom.getType() == AtomType::Finish ||
            (node.atom.getType() == AtomType::GeomStep && findGeomStepList(*element, node.atom) >= GStepType::Cut));
}

bool RegenEngine::areOnlyCutsWaiting() const {
    // Stays true if no node is visited.
    bool areOnlyCuts = true;
    m_nodes.visit([&](const RegenNode& node) { areOnlyCuts = areOnlyCuts && isCutOfKnownSolid(node); });
    return areOnlyCuts;
}

// Keeps m_readyInOrder sorted by appending only larger orders; the rest goes to the heap. After 3,
// 5 and 8, a step with 9 is appended, but a released one with 6 goes to m_readyLate, even if 8 has
// already been taken.
void RegenEngine::pushReady(RegenNode& node) {
    const Ready ready{node.order, &node};
    if (m_readyInOrder.empty() || m_readyInOrder.back() < ready)
        m_readyInOrder.push_back(ready);
    else
        m_readyLate.push(ready);
}

// Takes the earliest ready step; false if there is none.
bool RegenEngine::takeReady(Ready* next) {
    const bool isAnyInOrder = m_numTakenInOrder < m_readyInOrder.size();
    // Both sources are sorted, so comparing their first entries is enough: with 8 next in order
    // and 6 in the heap, 6 is taken.
    if (isAnyInOrder && (m_readyLate.empty() || m_readyInOrder[m_numTakenInOrder] < m_readyLate.top())) {
        *next = m_readyInOrder[m_numTakenInOrder++];
        return true;
    }
    if (m_readyLate.empty())
        return false;
    *next = m_readyLate.top();
    m_readyLate.pop();
    return true;
}

// Returns a step only when no parent with a waiting step holds it up, apart from those opened in a
// ring. Rings are looked for only once nothing is ready, since until then a running step may still
// release the others. Null means that nothing is ready and no new ring was found.
RegenNode* RegenEngine::takeNextStep() {
    while (true) {
        for (Ready next; takeReady(&next);) {
            RegenNode& node = *next.node;
            // Entries aren't removed from the ready lists when a step is replaced. A different
            // order shows that the entry belongs to the earlier step.
            if (!node.hasStep() || node.order != next.order || node.isParked || node.isHeld)
                continue;  // replaced or parked in the meantime
            // The known parents are checked first, because asking the step for its current ones is
            // wasted if it has to wait anyway.
            if (waitForParent(node))
                continue;
            if (!m_doc->getElement(node.atom.getElementId())) {
                // Dropping it also releases the steps parked at it, which would otherwise wait for
                // a step that can't run.
                dropStep(node);  // the element was deleted by another step
                continue;
            }
            refreshParents(node);  // its dependencies may have changed while it was waiting
            if (waitForParent(node))
                continue;
            return &node;
        }
        if (!openRings())
            return nullptr;
    }
}

// Takes the parents from the element's list if nothing has changed since that was refreshed,
// otherwise asks the step. Ordering parents come from the step and from the element's helper, and
// are kept apart because they give no reason to run.
void RegenEngine::refreshParents(RegenNode& node) {
    const ControlledDocAccess doc(m_doc);
    ElementInRun* element = joinElement(*node.element);
    Arr<Atom> real, ordering;
    if (node.hasOwnStep && node.isOwn && element->refreshedAt == DocTransactions::changeCount()) {
        const std::span<const Atom> parents = element->steps->getParents(*element->steps->find(node.atom));
        real.append(parents.begin(), parents.end());  // still valid, because nothing has changed
    } else {
        node.step->getNonAutoFinishParents(doc, &real);
        ++ElementSteps::refreshCount();
    }
    node.step->getAllOrderOnlyParents(doc, &ordering);
    if (Element* asked = m_doc->getElement(node.atom.getElementId()))
        asked->getRegenHelper()->addOrderOnlyParents(node.step.get(), &ordering);

    node.setParents(real, ordering);
    const Atom finish(AtomType::Finish, node.atom.getElementId());
    // findWaitingBeforeFinish passes over steps with this flag. Without it, the finish would wait
    // for a step that waits for the finish.
    for (const Atom& parent : real)
        if (parent == finish)
            node.followsFinish = true;
    // A step that isn't one of its element's own is entered as a follower at each of its real
    // parents. This happens at every refresh, hence the search for an existing entry.
    if (element && !node.hasOwnStep) {
        for (int i = 0; i < real.size(); ++i) {
            RegenNode& parent = getNode(real[i], node);
            parent.hasFollowers = true;
            std::vector<RegenNode*>& followers = parent.getRare().followers;
            if (std::find(followers.begin(), followers.end(), &node) == followers.end())
                followers.push_back(&node);
        }
    }
}

// Parks the step at the first parent that is still waiting.
bool RegenEngine::waitForParent(RegenNode& node) {
    auto park = [&](RegenNode* parent, const RegenNode::Parent& as) {
        node.waitFor(*parent, as);
        ++m_numParked;
        return true;
    };
    // The index is the node's own counter, so the position outlasts the call. If the step is
    // parked at parent 2, the counter stays at 2: that parent is checked again next time, since
    // another step may match it, but 0 and 1 aren't unless the counter is reset.
    for (int& i = node.numParentsPassed; i < node.numParents; ++i) {
        const RegenNode::Parent& parent = node.parents[i];
        if (node.isOpenedAt(parent.atom)) {
            // The step goes ahead although a real parent is still waiting, so it may use an
            // outdated result. That doesn't matter for parents that only determine the order.
            m_hasLateChange |= !parent.ordersOnly && findWaiting(parent.atom, node);
            continue;
        }
        if (RegenNode* waiting = findWaiting(parent.atom, node))
            return park(waiting, parent);
    }
    // The finish comes after all other steps of its element, even if they aren't among its
    // parents. This wait only concerns the order, so openRing may give it up.
    if (node.atom.getType() == AtomType::Finish) {
        if (RegenNode* waiting = findWaitingBeforeFinish(node))
            return park(waiting, {waiting->atom, true});
    }
    return false;
}

// Returns a waiting step that has to run before anything that depends on this parent, or null. The
// step itself is left out, as it would otherwise wait for itself if it matched its own parent.
RegenNode* RegenEngine::findWaiting(const Atom& parent, const RegenNode& except) {
    auto isWaiting = [&except](const RegenNode* node) { return node && node != &except && node->isAwaited(); };
    if (parent.isWildcard()) {
        // Search from the end, to minimise how often the step is checked again.
        std::vector<RegenNode*>& waiting = m_types[parent.getType()].waiting;
        while (!waiting.empty() && !waiting.back()->hasStep())
            waiting.pop_back();
        auto found = std::find_if(waiting.rbegin(), waiting.rend(), [&](const RegenNode* node) {
            return isWaiting(node) && parent.isMatchedBy(node->atom, m_doc);
        });
        return found == waiting.rend() ? nullptr : *found;
    }
    // A snapshot is complete only when the geometry steps leading up to it have run, so these are
    // looked for before the snapshot's own step.
    if (parent.getType() == AtomType::GeometrySnapshot) {
        if (RegenNode* node = findWaitingGeomStep(parent, except))
            return node;
    }
    if (RegenNode* node = findNode(parent, except); isWaiting(node))
        return node;
    if (parent.getOtherData() == -1)
        return nullptr;
    RegenNode* whole = findNode(Atom(parent.getType(), parent.getElementId()), except);  // matches any index
    return isWaiting(whole) ? whole : nullptr;
}

RegenNode* RegenEngine::findWaitingGeomStep(const Atom& snapshot, const RegenNode& except) {
    const Element* element = m_doc->getElement(snapshot.getElementId());
    if (!element || !element->hasGeomSteps())
        return nullptr;
    for (GeomStepListIter it(element->getGeomSteps()); !it.isDone(); it.increment()) {
        // Steps up to and including the snapshot's list count: for a snapshot with 2, lists 0 to 2
        // are searched. Stopping here requires the iterator to go through the lists in ascending
        // order.
        if (it.getListNumber() > snapshot.getOtherData())
            break;
        RegenNode* node = findNode(it.getGStep()->getAtom(), except);
        if (node && node != &except && node->isAwaited())
            return node;
    }
    return nullptr;
}

RegenNode* RegenEngine::findWaitingBeforeFinish(RegenNode& finish) {
    ElementInRun* element = joinElement(*finish.element);
    if (!element)
        return nullptr;
    // Search from the end, to minimise how often the finish is checked again.
    std::vector<RegenNode*>& waiting = element->waiting;
    while (!waiting.empty() && !waiting.back()->hasStep())
        waiting.pop_back();
    for (auto it = waiting.rbegin(); it != waiting.rend(); ++it) {
        RegenNode* node = *it;
        // Steps that follow the finish would form a ring with it, and those opened by openRing
        // have already been given up.
        if (node != &finish && node->isAwaited() && !node->followsFinish && !finish.isOpenedAt(node->atom))
            return node;
    }
    return nullptr;
}

void RegenEngine::unpark(RegenNode& node) {
    // Also correct for a step that isn't parked, as the flag then subtracts 0. Going through here
    // keeps m_numParked in step with the flags, on which findRings relies.
    m_numParked -= node.isParked;
    node.stopWaiting();
}

void RegenEngine::releaseWaitingSteps(RegenNode& node) {
    // Unparking takes the waiter off this list, which is what moves the loop on. A waiter whose
    // step is gone isn't made ready.
    while (RegenNode* waiter = node.firstWaiter) {
        unpark(*waiter);
        if (waiter->hasStep())
            pushReady(*waiter);
    }
}

// The step is moved, not destroyed: execute still runs it and reportFailure names it. The node is
// free for a new step from here on.
void RegenEngine::takeStep(RegenNode& node) {
    node.finished = std::move(node.step);
    node.element->onStepTaken();
}

// Ends the step without running it. The waiting ones are released even if there was no step left.
void RegenEngine::dropStep(RegenNode& node) {
    if (node.hasStep())
        takeStep(node);
    releaseWaitingSteps(node);
}

// ---- Rings: cycles of steps that wait for each other -------------------------------------------------------------

// Opens all current rings; false if there are none.
bool RegenEngine::openRings() {
    const std::vector<std::vector<RegenNode*>> rings = findRings();
    for (const std::vector<RegenNode*>& ring : rings)
        openRing(ring);
    // Also true if a ring was merely reported. Its steps are then stuck and not found again, so
    // takeNextStep can't repeat this forever.
    return !rings.empty();
}

// Makes one step of the ring ready. If that isn't possible, reports the ring and leaves it closed.
void RegenEngine::openRing(const std::vector<RegenNode*>& ring) {
    // Among suitable steps, the one added last gives way, which keeps the others closest to the
    // order of adding.
    auto findLastAdded = [&ring](auto isSuitable) {
        RegenNode* last = nullptr;
        for (RegenNode* node : ring) {
            if (isSuitable(*node) && (!last || node->order > last->order))
                last = node;
        }
        return last;
    };
    // A step may start early if it waits for the sake of order only. The same atom can be a real
    // parent and an ordering one; then it may start early as well.
    const auto mayStartEarly = [this](const RegenNode& node) {
        Arr<Atom> ordering;
        node.step->getAllOrderOnlyParents(m_doc, &ordering);
        return node.rare->waitsAs.ordersOnly ||
               std::find(ordering.begin(), ordering.end(), node.rare->waitsAs.atom) != ordering.end();
    };
    if (RegenNode* node = findLastAdded(mayStartEarly)) {
        // Has to be recorded before the step is checked again, or waitForParent would park it at
        // the same parent and close the ring once more.
        node->rare->openedEdges.push_back(node->rare->waitsAs.atom);
        unpark(*node);
        pushReady(*node);
        return;
    }
    RegenNode* removable = findLastAdded([](const RegenNode& n) { return n.step->isAmbiguous(); });
    if (!removable)
        removable = findLastAdded([](const RegenNode& n) { return n.step->canBeRemoved(); });
    if (removable) {
        dropStep(*removable);
        // The removed step counts as run at this time, so earlier changes of its parents don't
        // make it due again.
        removable->ranAt = ++m_now;
        removable->ranInPass = m_pass;
        return;
    }
    reportRing(ring);
    for (RegenNode* node : ring)
        node->isStuck = true;
}

// Follows each waiting step to the one it waits for, starting with the earliest. A step can only be in one ring.
std::vector<std::vector<RegenNode*>> RegenEngine::findRings() {
    if (m_numParked == 0)
        return {};
    std::vector<RegenNode*> parked;
    m_nodes.visit([&](RegenNode& node) {
        if (node.hasStep() && node.isParked && !node.isStuck)
            parked.push_back(&node);
    });
    // Sorting by order makes the result independent of the order in which the nodes are visited.
    std::sort(parked.begin(), parked.end(), [](const RegenNode* a, const RegenNode* b) { return a->order < b->order; });
    std::vector<std::vector<RegenNode*>> rings;
    std::unordered_map<const RegenNode*, const RegenNode*> visitedFrom;
    for (RegenNode* start : parked) {
        RegenNode* node = start;
        // Stops at the end of the chain, at a stuck step or at one seen before. If A waits for B,
        // B for C and C for B, starting at A leads back to B, which was first seen from A: a new
        // ring of B and C, without A. Starting at B later stops at once, but B was seen from A, so
        // the ring isn't found twice.
        while (node && !node->isStuck && visitedFrom.emplace(node, start).second)
            node = node->waitsFor;
        if (!node || node->isStuck || visitedFrom[node] != start)
            continue;
        std::vector<RegenNode*>& ring = rings.emplace_back(1, node);
        // The first step reached twice lies on the ring, so following the waits from there leads
        // back to it.
        for (RegenNode* next = node->waitsFor; next != node; next = next->waitsFor)
            ring.push_back(next);
    }
    return rings;
}

void RegenEngine::reportRing(const std::vector<RegenNode*>& ring) {
    kvo::Set<ElementId> ids;
    for (const RegenNode* node : ring)
        ids.insert(node->atom.getElementId());
    std::vector<RegenNode*> inOrder = ring;
    std::sort(inOrder.begin(), inOrder.end(),
              [](const RegenNode* a, const RegenNode* b) { return a->order < b->order; });
    // The steps are asked for their own message in the order of adding. The first one given is
    // posted and the rest aren't asked, so each ring causes a single failure.
    for (const RegenNode* node : inOrder) {
        if (Owner<FailureMessage> message = node->step->getFailureMessageForCircularChain(m_doc, ids, true)) {
            m_doc->getFailures()->post(std::move(message));
            return;
        }
    }
    Owner<FailureMessage> message(new FailureMessage(GeneralFailures::CircularChain, ids));
    // Uses the ring as found and not the sorted copy, so that each step is followed by the one it
    // waits for.
    message->setMessageString(describe(ring));
    m_doc->getFailures()->post(std::move(message));
}

// Describes the steps on these atoms like RegenLog, limited to the first few.
AString RegenEngine::describe(const std::vector<RegenNode*>& nodes) const {
    constexpr size_t kMostSteps = 12;
    AString text;
    for (size_t i = 0; i < nodes.size() && i < kMostSteps; ++i) {
        const Element* element = m_doc->getElement(nodes[i]->atom.getElementId());
        text += (i ? ", " : "") + RegenLog::describe(nodes[i]->atom, element ? element->getRuntimeClass() : nullptr);
    }
    // 12 steps are listed in full; with 13, the first 12 are followed by the dots.
    return nodes.size() > kMostSteps ? text + ", ..." : text;
}
