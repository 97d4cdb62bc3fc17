#include "TovelDB/Regeneration/RegenEngine.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/BoolCallback.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <limits>
#include <utility>

#define A_SOURCE "TovelDB\\RegenEngine"

namespace {

constexpr int s_maxPasses = 10;
constexpr long s_never = std::numeric_limits<long>::max();

}  // namespace

RegenEngine::RegenEngine(ADocument* doc, const RegenerateOptions& options, const ElemRecIterTest* elements,
                         const RegenStepPredicate* steps)
    : m_doc(doc), m_repository(doc->getRegenStepRepository()), m_options(options), m_elementTest(elements),
      m_stepTest(steps), m_executionData(std::make_unique<RegenStepExecutionData>()) {
    m_executionData->m_timeout = options.getTimeoutCallback();
    m_executionData->m_atoms = &m_regenerating;
}

RegenEngine::~RegenEngine() = default;

Err RegenEngine::run() {
    if (m_repository->m_running) {
        A_WARN("A regeneration was started within another one of the same steps");
        return Err_Failure;
    }
    if (RegenLog* log = m_doc->getRegenLog())
        log->m_labels.push_back(m_options.getLabel());
    if (m_repository->isEmpty())
        return Err_Success;

    m_repository->m_running = this;
    Err result = Err_Success;
    try {
        start();
        do
            result = runPass();
        while (result == Err_Success && startNextPass());
        m_repository->m_isSettled = result == Err_Success;
        if (result != Err_Success)
            letRestWait();
        end();
    } catch (...) {
        clear();
        throw;
    }
    clear();
    return result;
}

// What was touched or added before, in the order of atoms: the first round of questions sees only that.
void RegenEngine::start() {
    const std::vector<ElementId> changed = m_doc->getRegenDependencyIndex().takeChanged();
    std::vector<std::pair<Atom, RegenNode*>> waiting;
    waiting.reserve(m_repository->m_nodes.size());
    for (auto& [atom, node] : m_repository->m_nodes)
        waiting.emplace_back(atom, &node);
    std::sort(waiting.begin(), waiting.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [atom, node] : waiting) {
        node->before = {node->isTouched, node->hasStep(), node->runsInAnyCase, node->since};
        if (node->isTouched) {
            node->touchedAt = m_now;
            setChanged(*node);
        }
        if (node->hasStep())
            queueStep(*node);
        join(*node);
    }
    for (ElementId id : changed)
        askChangedElement(id);
}

Err RegenEngine::runPass() {
    spread();
    while (RegenNode* node = takeNextStep()) {
        if (BoolCallback* timeout = m_options.getTimeoutCallback(); timeout && (*timeout)())
            return Err_RegenerationAborted;
        const Err result = execute(*node);
        m_hasRunStep = true;
        takeUpDeferredTouches();
        if (result != Err_Success) {
            m_repository->m_stoppedBy = node->atom;
            return result;
        }
        spread();
    }
    return Err_Success;
}

// Looks for atoms that changed after one of their followers had run, or whose own step had.
bool RegenEngine::startNextPass() {
    std::vector<RegenNode*> again;
    if (m_hasLateChange) {
        for (ElementId id : m_doc->getRegenDependencyIndex().takeChanged())
            askChangedElement(id);
        std::unordered_map<Atom, long> lastRuns;
        for (size_t i = 0; i < m_changes.size(); ++i) {
            if (isDueAgain(*m_changes[i], &lastRuns))
                again.push_back(m_changes[i]);
        }
    }
    for (RegenNode* node : m_changes)
        node->isListed = false;
    m_changes.clear();
    m_handled.clear();
    m_classesFollowed.clear();
    m_numAskedAgain = 0;
    m_hasRunStep = m_hasLateChange = false;

    std::vector<RegenNode*> postponed = std::exchange(m_postponed, {});
    std::erase_if(postponed, [](const RegenNode* node) { return !node->hasStep(); });
    if (again.empty() && postponed.empty())
        return false;
    if (m_pass == s_maxPasses) {
        A_WARN(AString::format("The regeneration \"%s\" does not come to an end", m_options.getLabel().c_str()));
        for (RegenNode* node : postponed)
            dropStep(*node);
        return false;
    }
    ++m_pass;
    for (RegenNode* node : postponed)
        queueStep(*node);
    again.insert(again.end(), postponed.begin(), postponed.end());
    std::sort(again.begin(), again.end(), [](const RegenNode* a, const RegenNode* b) { return a->atom < b->atom; });
    for (RegenNode* node : again)
        join(*node);
    return true;
}

bool RegenEngine::isDueAgain(RegenNode& node, std::unordered_map<Atom, long>* lastRuns) {
    ElementInRun* element = joinElement(node.atom.getElementId());
    if (!element)
        return false;
    if (node.touchedAt > node.ranAt && getLastRun(node.atom) != s_never)
        return true;
    if (m_options.isPropagationSuppressed())
        return false;
    const Followers followers = getFollowers(node, *element);
    auto hasMissed = [&](const Atom& follower) { return getLastRun(follower) < node.changedAt; };
    if (std::any_of(followers.steps.begin(), followers.steps.end(), hasMissed))
        return true;
    // Many atoms may be of the class: its followers are looked at once.
    return std::any_of(followers.classes.begin(), followers.classes.end(), [&](const Atom& named) {
        const auto [known, isNew] = lastRuns->emplace(named, s_never);
        if (isNew) {
            std::vector<Atom> dependants;
            m_doc->getRegenDependencyIndex().collectNaming(named, &dependants);
            for (const Atom& dependant : dependants)
                known->second = std::min(known->second, getLastRun(dependant));
        }
        return known->second < node.changedAt;
    });
}

// When the step on the atom ran last; s_never when it cannot run again: there is none, or it still waits, left out by a
// test or stuck in a ring.
long RegenEngine::getLastRun(const Atom& atom) {
    const RegenNode* node = findNode(atom);
    if (node && node->hasStep())
        return s_never;
    if (!node || !node->finished) {
        ElementInRun* element = joinElement(atom.getElementId());
        if (!element || !element->steps->find(atom))
            return s_never;
    }
    return node ? node->ranAt : -1;
}

// A result ended the run early: what it would still have brought in waits for the next one.
void RegenEngine::letRestWait() {
    spread();
    if (startNextPass())
        spread();
}

void RegenEngine::end() {
    m_isEnding = true;
    const long ended = ++m_now;
    for (ElementId id : m_updatedOrder) {
        if (Element* element = m_doc->getElement(id))
            element->getRegenHelper()->postRegenUpdate(m_doc, m_regenerated);
    }
    if (!m_options.isNestedRegen() || m_options.isPostRegenCheckForced()) {
        for (ElementId id : m_updatedOrder) {
            if (Element* element = m_doc->getElement(id))
                element->getRegenHelper()->postRegenCheck(m_doc, m_regenerated);
        }
    }
    // Touches made just now wait for the next regeneration.
    for (auto& [atom, node] : m_repository->m_nodes) {
        if (node.isTouched && node.handledInPass && node.touchedAt <= ended)
            node.isTouched = false;
    }
}

// The steps that are left keep waiting. A reason to run that they had already is noted, since times are forgotten.
void RegenEngine::clear() {
    for (auto& [atom, node] : m_repository->m_nodes) {
        if (node.hasStep() && !node.runsInAnyCase && hasChangedParent(node))
            node.runsInAnyCase = true;
    }
    RegenNodes& nodes = m_repository->m_nodes;
    for (auto it = nodes.begin(); it != nodes.end();) {
        RegenNode& node = it->second;
        m_repository->keepForRollback(node);
        if (!node.hasStep() && !node.isTouched) {
            it = nodes.erase(it);
            continue;
        }
        RegenNode left(node.atom);
        left.step = std::move(node.step);
        left.order = node.order;
        left.since = node.before.hasWaited() ? node.before.since : node.since;
        left.isTouched = node.isTouched;
        left.runsInAnyCase = node.runsInAnyCase;
        left.parents = std::move(node.parents);
        node = std::move(left);
        ++it;
    }
    m_repository->m_running = nullptr;
    m_repository->clearTempData();
}

RegenNode& RegenEngine::getNode(const Atom& atom) { return m_repository->m_nodes.try_emplace(atom, atom).first->second; }

RegenNode* RegenEngine::findNode(const Atom& atom) const {
    auto found = m_repository->m_nodes.find(atom);
    return found == m_repository->m_nodes.end() ? nullptr : &found->second;
}
