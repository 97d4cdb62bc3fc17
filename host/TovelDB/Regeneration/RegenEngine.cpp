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

#define A_SOURCE "TovelDB\\RegenEngine"

namespace {

constexpr int s_maxPasses = 10;
constexpr Err s_stoppedByCallback = static_cast<Err>(50);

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
    m_doc->getTransactions().aboutToRegenerate();
    refreshChangedElements();
    std::vector<std::pair<Atom, RegenNode*>> waiting;
    waiting.reserve(m_repository->m_nodes.size());
    for (auto& [atom, node] : m_repository->m_nodes)
        waiting.emplace_back(atom, &node);
    std::sort(waiting.begin(), waiting.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [atom, node] : waiting) {
        if (node->isTouched) {
            node->touchedAt = m_now;
            setChanged(*node);
        }
        if (node->hasStep())
            queueStep(*node);
        join(*node);
    }
}

Err RegenEngine::runPass() {
    spread();
    while (RegenNode* node = takeNextStep()) {
        if (BoolCallback* timeout = m_options.getTimeoutCallback(); timeout && (*timeout)())
            return s_stoppedByCallback;
        const Err result = execute(*node);
        m_hasRunStep = true;
        takeUpDeferredTouches();
        if (result != Err_Success)
            return result;
        spread();
    }
    return Err_Success;
}

// Looks for atoms that changed after one of their followers had run, or whose own step had.
bool RegenEngine::startNextPass() {
    refreshChangedElements();
    std::vector<RegenNode*> again;
    if (m_hasLateChange) {
        for (size_t i = 0; i < m_changes.size(); ++i) {
            RegenNode& node = *m_changes[i];
            ElementInRun* element = joinElement(node.atom.getElementId());
            if (!element)
                continue;
            bool isDue = node.touchedAt > node.ranAt && canRunAgain(node.atom);
            if (!isDue && !m_options.isPropagationSuppressed()) {
                std::vector<Atom> followers;
                collectFollowers(node, *element, &followers);
                isDue = std::any_of(followers.begin(), followers.end(), [&](const Atom& follower) {
                    const RegenNode* known = findNode(follower);
                    return (!known || known->ranAt < node.changedAt) && canRunAgain(follower);
                });
            }
            if (isDue)
                again.push_back(&node);
        }
    }
    m_changes.clear();
    m_handled.clear();
    m_numAskedAgain = 0;
    m_hasRunStep = m_hasLateChange = false;
    if (again.empty())
        return false;
    if (m_pass == s_maxPasses) {
        A_WARN(AString::format("The regeneration \"%s\" does not come to an end", m_options.getLabel().c_str()));
        return false;
    }
    ++m_pass;
    std::sort(again.begin(), again.end(), [](const RegenNode* a, const RegenNode* b) { return a->atom < b->atom; });
    for (RegenNode* node : again)
        join(*node);
    return true;
}

// A result ended the run early: what it would still have brought in waits for the next one.
void RegenEngine::letRestWait() {
    spread();
    if (startNextPass())
        spread();
}

// Steps that still wait are left out by a test or stuck in a ring.
bool RegenEngine::canRunAgain(const Atom& atom) {
    const RegenNode* node = findNode(atom);
    if (node && (node->hasStep() || node->finished))
        return !node->hasStep();
    ElementInRun* element = joinElement(atom.getElementId());
    return element && element->steps->find(atom);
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
        if (!node.hasStep() && !node.isTouched) {
            it = nodes.erase(it);
            continue;
        }
        RegenNode left(node.atom);
        left.step = std::move(node.step);
        left.order = node.order;
        left.since = node.since;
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
