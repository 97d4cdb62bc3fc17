#include "TovelDB/Regeneration/RegenEngine.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/MemoryReserve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/BoolCallback.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <utility>

#define A_SOURCE "TovelDB\\RegenEngine"

namespace {

constexpr int kMaxPasses = 10;
constexpr long kNever = std::numeric_limits<long>::max();
const Atom kCutsWait(AtomType::GeomStep, ElementId());

// Takes the changed elements from the index. If memory runs out before all of them have been queried, the next
// regeneration does it.
class ChangesToQuery {
public:
    explicit ChangesToQuery(RegenDependencyIndex* index)
        : m_index(index), m_ids(index->takeChanged()), m_numExceptions(std::uncaught_exceptions()) {}
    ~ChangesToQuery() {
        if (std::uncaught_exceptions() == m_numExceptions)
            return;
        const MemoryReserve reserve;
        for (const ElementId id : m_ids)
            m_index->markChanged(id);
    }
    ChangesToQuery(const ChangesToQuery&) = delete;
    ChangesToQuery& operator=(const ChangesToQuery&) = delete;
    auto begin() const { return m_ids.begin(); }
    auto end() const { return m_ids.end(); }

private:
    RegenDependencyIndex* m_index;
    std::vector<ElementId> m_ids;
    int m_numExceptions;
};

}  // namespace

RegenEngine::RegenEngine(ADocument* doc, const RegenerateOptions& options, const ElemRecIterTest* elements,
                         const RegenStepPredicate* steps)
    : m_doc(doc),
      m_repository(doc->getRegenStepRepository()),
      m_nodes(*m_repository->m_nodes),
      m_options(options),
      m_elementTest(elements),
      m_stepTest(steps),
      m_executionData(std::make_unique<RegenStepExecutionData>()) {
    m_executionData->m_timeout = options.getTimeoutCallback();
    m_executionData->m_engine = this;
}

RegenEngine::~RegenEngine() = default;

void RegenEngine::setCutsWait(ADocument* doc, bool cutsWait) {
    doc->setRegenTempDataEntry(kCutsWait, cutsWait ? new RegenTempDataEntry(true) : nullptr);
}

Err RegenEngine::run() {
    if (m_repository->m_running)
        return A_WARNED(Err_Failure, "A regeneration was started within another one of the same steps");
    if (RegenLog* log = m_doc->getRegenLog())
        log->m_labels.push_back(m_options.getLabel());
    m_cutsWait = m_repository->getTempData(kCutsWait) != nullptr;
    if (m_repository->isEmpty())
        return Err_Success;
    if (m_cutsWait && ((m_repository->m_isSettled && m_repository->m_hasCutsLeft) || areOnlyCutsWaiting())) {
        m_repository->m_isSettled = m_repository->m_hasCutsLeft = true;
        return Err_Success;
    }

    m_repository->m_running = this;
    Err result = Err_Success;
    try {
        start();
        do
            result = runPass();
        while (result == Err_Success && startNextPass());
        m_repository->m_isSettled = result == Err_Success;
        m_repository->m_hasCutsLeft = !m_cutsLeft.empty();
        if (result != Err_Success)
            postponeRemainingSteps();
        end();
    } catch (...) {
        clear();
        throw;
    }
    clear();
    return result;
}

// Processes existing touches and steps in the order of their atoms. The first queries see only these.
void RegenEngine::start() {
    RegenDependencyIndex& dependencies = m_doc->getRegenDependencyIndex();
    const ChangesToQuery changed(&dependencies);
    const long transaction = m_doc->getTransactions().getInnermostStamp();
    std::vector<std::pair<Atom, RegenNode*>> waiting;
    waiting.reserve(m_nodes.size());
    m_readyInOrder.reserve(m_nodes.size());
    for (std::vector<RegenNode*>* list : {&m_changes, &m_handled, &m_newlyMarked})
        list->reserve(m_nodes.size());
    m_nodes.visit([&](RegenNode& node) {
        waiting.emplace_back(node.atom, &node);
        if (node.hasStep())
            m_readyInOrder.push_back({node.order, &node});
        if (node.since < transaction)
            m_waitedBefore.push_back({&node, node.isTouched, node.hasStep(), node.runsInAnyCase, node.since});
    });
    if (!std::is_sorted(m_readyInOrder.begin(), m_readyInOrder.end()))
        std::sort(m_readyInOrder.begin(), m_readyInOrder.end());
    std::sort(waiting.begin(), waiting.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (size_t i = 0; i < waiting.size(); ++i) {
        RegenNode* node = waiting[i].second;
        if (i + 32 < waiting.size())
            RegenNode::fetchAhead(waiting[i + 32].second, waiting[i + 12].second);
        if (node->isTouched) {
            node->touchedAt = m_now;
            setChanged(*node);
        }
        if (node->hasStep())
            queueWaitingStep(*node);
        if (node->isCutLeft && node->wasCutLeft && !node->isTouched)
            setRegenerating(*node, true);  // its host has nothing to do with this regeneration
        else
            join(*node);
    }
    for (const ElementId id : changed)
        refreshChangedElement(id);
    while (dependencies.hasPendingFollowers())
        for (const ElementId id : ChangesToQuery(&dependencies))
            refreshChangedElement(id);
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

// Looks for atoms that changed after a follower or their own step had already run.
bool RegenEngine::startNextPass() {
    std::vector<RegenNode*> again;
    if (m_hasLateChange) {
        for (const ElementId id : ChangesToQuery(&m_doc->getRegenDependencyIndex()))
            refreshChangedElement(id);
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
    m_toOfferAgain.clear();
    m_classesFollowed.clear();
    m_numOfferedAgain = 0;
    m_hasRunStep = m_hasLateChange = false;

    std::vector<RegenNode*> postponed = std::exchange(m_postponed, {});
    std::erase_if(m_cutsLeft, [&](RegenNode* node) {  // their solid has changed in the meantime
        const bool isNeeded = !isCutOfKnownSolid(*node);
        if (isNeeded)
            postponed.push_back(node);
        return isNeeded;
    });
    std::erase_if(postponed, [](const RegenNode* node) { return !node->hasStep(); });
    if (again.empty() && postponed.empty())
        return false;
    if (m_pass == kMaxPasses) {
        again.insert(again.end(), postponed.begin(), postponed.end());
        A_WARN(AString::format("The regeneration \"%s\" does not come to an end: %s", m_options.getLabel().c_str(),
                               describe(again).c_str()));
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
    ElementInRun* element = joinElement(*node.element);
    if (!element)
        return false;
    if (node.touchedAt > node.ranAt && getLastRun(node.atom) != kNever)
        return true;
    if (m_options.isPropagationSuppressed())
        return false;
    const Followers followers = getFollowers(node, *element);
    auto hasMissed = [&](const Atom& follower) { return getLastRun(follower) < node.changedAt; };
    if (std::any_of(followers.steps.begin(), followers.steps.end(), hasMissed))
        return true;
    // Many atoms may belong to the class, so its followers are checked only once.
    return std::any_of(followers.classes.begin(), followers.classes.end(), [&](const Atom& named) {
        const auto [known, isNew] = lastRuns->emplace(named, kNever);
        if (isNew) {
            std::vector<Atom> dependants;
            m_doc->getRegenDependencyIndex().collectNaming(named, &dependants);
            for (const Atom& dependant : dependants)
                known->second = std::min(known->second, getLastRun(dependant));
        }
        return known->second < node.changedAt;
    });
}

// When the step on the atom last ran. kNever if it can't run again: because there is no step, or because it is still
// waiting, excluded by a test or stuck in a ring.
long RegenEngine::getLastRun(const Atom& atom) {
    ElementInRun& itsElement = m_nodes.getElement(atom.getElementId());
    const RegenNode* node = itsElement.nodes.find(atom);
    if (node && node->hasStep())
        return kNever;
    if (!node || !node->finished) {
        ElementInRun* element = joinElement(itsElement);
        if (!element || !element->steps->find(atom))
            return kNever;
    }
    return node ? node->ranAt : -1;
}

// After an error has stopped the run, collects the steps that are still due for the next regeneration.
void RegenEngine::postponeRemainingSteps() {
    spread();
    if (startNextPass())
        spread();
}

void RegenEngine::end() {
    m_isEnding = true;
    const RegenNode::Time ended = ++m_now;
    const kvo::Set<ElementId> regenerated = m_nodes.getRegenerated();
    for (size_t i = 0; i < m_updatedBefore.size(); ++i) {
        if (i + 8 < m_updatedBefore.size())
            __builtin_prefetch(m_doc->getElement(m_updatedBefore[i + 8]));
        if (Element* element = m_doc->getElement(m_updatedBefore[i]))
            element->getRegenHelper()->postRegenUpdate(m_doc, regenerated);
    }
    if (!m_options.isNestedRegen() || m_options.isPostRegenCheckForced()) {
        for (ElementId id : m_updatedBefore) {
            if (Element* element = m_doc->getElement(id))
                element->getRegenHelper()->postRegenCheck(m_doc, regenerated);
        }
    }
    m_endedAt = ended;
}

// Saves what was waiting before the transaction. Its touch is saved, too, because the step has run in the meantime.
void RegenEngine::keepForRollback(const WaitedBefore& before) {
    RegenNode& node = *before.node;
    const DocTransactions& transactions = m_doc->getTransactions();
    Owner<RegenStep> step = before.hasStep && !node.hasStep() ? std::move(node.finished) : nullptr;
    const bool isTouched = before.isTouched || !(step || node.hasStep());
    m_repository->m_finishedSteps.push_back({node.atom, std::move(step), node.order, before.since,
                                             transactions.getLastStamp(), isTouched, before.runsInAnyCase});
    node.since = before.since;
}

// Remaining steps keep waiting. Since times are reset, records whether they already have a reason to run.
void RegenEngine::clear() {
    const MemoryReserve reserve;  // also called after memory has run out
    std::vector<RegenNode*> left;
    m_nodes.visit([&](RegenNode& node) {
        if (node.isTouched && node.handledInPass && node.touchedAt <= m_endedAt)
            node.isTouched = false;  // later touches are left to the next regeneration
        if (node.hasStep() && !node.runsInAnyCase)
            left.push_back(&node);
    });
    for (RegenNode* node : left)
        node->runsInAnyCase = hasChangedParent(*node);
    for (const WaitedBefore& before : m_waitedBefore)
        keepForRollback(before);
    m_nodes.eraseIf([](const RegenNode& node) { return !node.hasStep() && !node.isTouched; });
    m_nodes.forgetRun();
    m_repository->m_running = nullptr;
    m_repository->clearTempData();
}

// ---- Nodes -------------------------------------------------------------------------------------------------------

ElementInRun& RegenEngine::getElement(ElementId id, const RegenNode& from) {
    return id == from.element->id ? *from.element : m_nodes.getElement(id);
}

RegenNode& RegenEngine::getNode(const Atom& atom, const RegenNode& from) {
    return m_nodes.get(getElement(atom.getElementId(), from), atom);
}

RegenNode* RegenEngine::findNode(const Atom& atom, const RegenNode& from) const {
    return atom.getElementId() == from.element->id ? from.element->nodes.find(atom) : m_nodes.find(atom);
}

// ---- Regenerating atoms: rarely requested, so the set is only updated on request -----------------------------------

void RegenEngine::setRegenerating(RegenNode& node, bool isRegenerating) {
    if (node.isRegenerating == isRegenerating)
        return;
    node.isRegenerating = isRegenerating;
    if (!m_isRegeneratingRead) {
        if (!node.isNewlyMarked)
            m_newlyMarked.push_back(&node);
        node.isNewlyMarked = true;
    } else if (isRegenerating) {
        m_regenerating.insert(node.atom);
    } else {
        m_regenerating.erase(node.atom);
    }
}

const kvo::Set<Atom>& RegenEngine::getRegeneratingAtoms() {
    for (RegenNode* node : std::exchange(m_newlyMarked, {})) {
        node->isNewlyMarked = false;
        if (node->isRegenerating)
            m_regenerating.insert(node->atom);
        else
            m_regenerating.erase(node->atom);
    }
    m_isRegeneratingRead = m_running != nullptr;
    return m_regenerating;
}
