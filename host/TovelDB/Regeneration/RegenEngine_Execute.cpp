// Runs a single step, or skips it if it has no reason to run.
#include "Ostrel/Arr.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"

#include <algorithm>
#include <exception>

namespace {

AString describeCurrentException() {
    try {
        // Rethrowing without an operand needs an exception that is being handled, so this may be
        // called from a catch block only.
        throw;
    } catch (const std::exception& exception) {
        return exception.what();
    } catch (...) {
        return "unknown exception";
    }
}

}  // namespace

// Both ways through end with takeStep and stepEnded, so a skipped step also gets its time and
// releases the steps parked at it. A step that returns an error is ended in the same way; if it
// throws, stepEnded isn't called and the exception goes on to the caller.
Err RegenEngine::execute(RegenNode& node) {
    // isSkipped may fill this for the present step, so nothing may remain from the step before.
    m_executionData->m_doNothingData = nullptr;
    if (isSkipped(node)) {
        takeStep(node);
        stepEnded(node, true);
        return Err_Success;
    }
    // The step no longer waits from here on, so touches of its own atom count as its result.
    takeStep(node);
    // takeStep has moved the step from node.step to node.finished. The step may therefore add a
    // new one to its own atom without destroying itself while it runs.
    RegenStep& step = *node.finished;
    const bool isInternal = isAppearanceStep(step);
    if (RegenLog* log = m_doc->getRegenLog(); log && !isInternal)
        addToLog(*log, node);
    node.element->isRegenerated = true;

    const ControlledDocAccess doc(m_doc);
    const long changesBefore = DocTransactions::changeCount();
    const int failuresBefore = m_doc->getFailures()->getNumPosted();
    step.m_didNothing = false;
    ++m_repository->m_numStepRuns;
    step.m_executionData = m_executionData.get();
    m_running = &node;
    Err result;
    try {
        DocFailures::StepScope postedByStep(*m_doc->getFailures(), node.atom);
        result = step.executeOrGetParents(doc, nullptr);
        const bool hasFailed = result != Err_Success && result != Err_RegenerationAborted;
        // The general message is added only if the step posted none itself: if the count was 3
        // before and is still 3, nobody has explained the error yet.
        if (hasFailed && m_doc->getFailures()->getNumPosted() == failuresBefore)
            reportFailure(GeneralFailures::StepFailed, node, AString::format("%d", static_cast<int>(result)));
    } catch (...) {
        m_running = nullptr;
        step.m_executionData = nullptr;
        reportFailure(GeneralFailures::StepThrew, node, describeCurrentException());
        throw;
    }
    m_running = nullptr;
    m_isRegeneratingRead = false;
    step.m_executionData = nullptr;

    // Without any change in the document, the step still counts as having done something unless it
    // accepts this criterion. Its followers would otherwise miss results that aren't counted as
    // transactions.
    const bool changedNothing = DocTransactions::changeCount() == changesBefore;
    stepEnded(node, step.m_didNothing || (changedNothing && step.usePretouchAsStepDidNothingCriterion(doc)));
    return result;
}

// The tests go from general to specific: the element must exist and permit the step, then there
// must be a reason to run, and only then is the step itself asked.
bool RegenEngine::isSkipped(RegenNode& node) {
    const Element* element = m_doc->getElement(node.atom.getElementId());
    if (!element || element->getRegenHelper()->shouldNotExecuteStep(node.atom))
        return true;
    const bool needsReason = !node.runsInAnyCase && !node.step->isStepAlwaysNonConstant();
    if (needsReason && !hasChangedParent(node))
        return true;
    // The step sees the same execution data here as when it runs, so what it stores in
    // m_doNothingData is at hand for executeOrGetParents.
    node.step->m_executionData = m_executionData.get();
    const bool doesNothing = node.step->isAboutToDoNothing(m_doc, nullptr, &m_executionData->m_doNothingData);
    node.step->m_executionData = nullptr;
    return doesNothing;
}

// Parents that only determine the order are no reason to run, however late they changed.
bool RegenEngine::hasChangedParent(const RegenNode& node) const {
    for (const RegenNode::Parent& parent : node.getParents()) {
        if (!parent.ordersOnly && hasChangedSince(parent.atom, node))
            return true;
    }
    if (node.atom.getType() != AtomType::Finish)
        return false;
    // A finish also depends on its element as a whole. setChanged doesn't advance this time for
    // the finish itself or for atoms after it, so they can't make the finish due again.
    return node.element->changedAt > node.ranAt;
}

// Whether the atom has changed since the follower's step ran.
bool RegenEngine::hasChangedSince(const Atom& atom, const RegenNode& follower) const {
    const long time = follower.ranAt;
    if (atom.isWildcard()) {
        auto found = m_types.find(atom.getType());
        // The time of the type is that of its latest change, which often saves the search: if the
        // type changed at 5 and the follower ran at 7, no atom of it can be newer.
        return found != m_types.end() && found->second.changedAt > time &&
               std::any_of(found->second.all.begin(), found->second.all.end(), [&](const RegenNode* node) {
                   return node->changedAt > time && atom.isMatchedBy(node->atom, m_doc);
               });
    }
    if (const RegenNode* node = findNode(atom, follower); node && node->changedAt > time)
        return true;
    if (atom.getOtherData() == -1)
        return false;
    // A change of the atom without an index also counts for each of its indices.
    const RegenNode* whole = findNode(Atom(atom.getType(), atom.getElementId()), follower);
    return whole && whole->changedAt > time;
}

// Logs the parent that changed last as the reason. This has to happen before stepEnded, which
// overwrites ranAt. If the step ran at 4 and its parents changed at 6, 9 and 9, the first of those
// with 9 is kept.
void RegenEngine::addToLog(RegenLog& log, const RegenNode& node) const {
    const auto getClass = [&](const Atom& atom) {
        const Element* element = m_doc->getElement(atom.getElementId());
        return element ? element->getRuntimeClass() : nullptr;
    };
    RegenLog::Reason reason;
    reason.elementClass = getClass(node.atom);
    long last = node.ranAt;
    const auto look = [&](const Atom& atom) {
        if (const RegenNode* parent = findNode(atom, node); parent && parent->changedAt > last) {
            last = parent->changedAt;
            reason.parent = atom;
        }
    };
    for (const RegenNode::Parent& parent : node.getParents()) {
        if (parent.ordersOnly)
            continue;
        look(parent.atom);
        look(Atom(parent.atom.getType(), parent.atom.getElementId()));
    }
    reason.parentClass = getClass(reason.parent);
    log.m_executed.push_back(node.atom);
    log.m_reasons.push_back(reason);
}

// Uses the current time without advancing it. Callers that need the change to be later than
// something else must increment m_now first, as stepEnded does.
void RegenEngine::setChanged(RegenNode& node) {
    node.changedAt = m_types[node.atom.getType()].changedAt = m_now;
    if (!node.isListed)
        m_changes.push_back(&node);
    node.isListed = true;
    setRegenerating(node, true);
    // Followers can depend on a snapshot instead of the step, and hasChangedSince looks at the
    // snapshot's own time, so the later snapshots have to change along with the step.
    if (node.atom.getType() == AtomType::GeomStep) {
        for (const Atom& snapshot : getSnapshotsAfter(*m_doc, node.atom))
            m_nodes.get(*node.element, snapshot).changedAt = m_types[snapshot.getType()].changedAt = m_now;
    }
    if (node.atom.getType() == AtomType::Finish || node.followsFinish)
        return;
    ElementInRun* element = joinElement(*node.element);
    if (element && !node.ownFollowsFinish)
        element->changedAt = m_now;
}

// Running and changing get separate times: from m_now = 10, the step ran at 11 and its atom
// changed at 12. A follower that ran at 11 or before is due, one that runs later isn't. If the
// step did nothing, changedAt stays as it was.
void RegenEngine::stepEnded(RegenNode& node, bool didNothing) {
    node.runsInAnyCase &= node.hasStep();  // the step may have added another one to its atom
    node.ranAt = ++m_now;
    node.ranInPass = m_pass;
    if (!didNothing) {
        ++m_now;
        setChanged(node);
    } else if (!node.isTouched) {
        setRegenerating(node, false);
    }
    const bool hasNewFollowers =
        (!didNothing && joinsFollowersLater(node)) || ((!didNothing || node.isTouched) && findDeferredFollowers(node));
    if (hasNewFollowers && !m_options.isPropagationSuppressed())
        if (ElementInRun* element = joinElement(*node.element))
            addFollowers(node, *element);
    // Comes after adding the followers, so that the released steps find these among the waiting
    // ones when their parents are checked again.
    releaseWaitingSteps(node);
}

// Takes the name from node.finished, so the step must have been taken before.
void RegenEngine::reportFailure(const FailureDefinitionId& failure, const RegenNode& node, const AString& reason) {
    AString name;
    node.finished->appendStepName(&name);
    Owner<FailureMessage> message(new FailureMessage(failure));
    message->setFailingElement(node.atom.getElementId());
    const ElementId id = node.atom.getElementId();
    const AString element = getShortDescriptiveName(m_doc->getElement(id));
    message->setMessageStrings(name, element + AString::format(" (%d)", id.getInt()), reason);
    m_doc->getFailures()->post(std::move(message));
}

void RegenEngine::touchDeferred(ADocument* doc, const Arr<Atom>& atoms) {
    for (int i = 0; i < atoms.size(); ++i)
        m_deferredTouches.emplace_back(doc, atoms[i]);
}

void RegenEngine::takeUpDeferredTouches() {
    // The list is emptied before the first touch, so atoms deferred in the meantime go to a new
    // list and don't disturb this loop.
    for (const auto& [doc, atom] : std::exchange(m_deferredTouches, {}))
        doc->markAtomTouched(atom);
}
