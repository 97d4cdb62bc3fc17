/*
 * Collects callbacks during a change and runs them later. A posted callback goes to m_waiting,
 * which run and runBeforeNextCall empty, or to m_questions if it is the default answer to a
 * failure, which runUnresolved handles. Both lists must stay sorted by number, because findPosted
 * bisects them and dropFrom cuts them off at the end. Within nested transactions, finished and
 * replaced callbacks are kept with a stamp, from which rollBackTo puts them back.
 */
#include "TovelDB/Transactions/AfterExecutionQueue.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MemoryReserve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureResolution.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <new>
#include <typeinfo>

#include <cxxabi.h>

#define A_SOURCE "TovelDB\\AfterExecutionQueue"

// ---- Callbacks ---------------------------------------------------------------------------------------------------

AfterExecutionCallback::~AfterExecutionCallback() = default;

void AfterExecutionCallback::appendDebugString(AString* text) const {
    int status = 0;
    // Returns a buffer from malloc, or null if it fails; then the raw name is used, and free
    // accepts the null.
    char* name = abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, &status);
    *text += name ? name : typeid(*this).name();
    std::free(name);
}

Err TouchAtomCallback::operator()(ADocument* doc) const {
    doc->markAtomTouched(m_atom);
    return Err_Success;
}

FailureResolutionAEWrapper::FailureResolutionAEWrapper(Owner<FailureResolution> resolution)
    : m_resolution(std::move(resolution)) {}
FailureResolutionAEWrapper::FailureResolutionAEWrapper(FailureResolution* resolution)
    : FailureResolutionAEWrapper(Owner<FailureResolution>(resolution)) {}
FailureResolutionAEWrapper::~FailureResolutionAEWrapper() = default;

Err FailureResolutionAEWrapper::operator()(ADocument* doc) const {
    // Comes before the test below, because the resolution gets a mutable pointer to this wrapper
    // and can still change its flag.
    m_resolution->setNonComputedInCBAEWrapper(const_cast<FailureResolutionAEWrapper*>(this));
    return isNonComputed() ? m_resolution->execute(doc) : Err_Success;
}

bool FailureResolutionAEWrapper::isStillNecessary(const ADocument* doc) const {
    return m_resolution->isCallbackStillNecessary(doc);
}

void FailureResolutionAEWrapper::appendDebugString(AString* text) const {
    AfterExecutionCallback::appendDebugString(text);
    *text += AString::format("(%s)", m_resolution->getRuntimeClass()->getName());
}

// ---- The queue ---------------------------------------------------------------------------------------------------

static bool isForNextCall(const AfterExecutionCallback& callback) {
    return dynamic_cast<const CallbackBeforeNextCall*>(&callback);
}

void AfterExecutionQueue::post(Owner<AfterExecutionCallback> callback, Owner<FailureMessage> failure) {
    // Must come first: replaceEarlier records this number for the new callback.
    ++m_numPosted;
    if (callback) {
        replaceEarlier(*callback);
        m_isAnyForNextCall |= isForNextCall(*callback);
    }
    const bool isQuestion = failure && !failure->getResolutions().empty() &&
                            dynamic_cast<const FailureResolutionAEWrapper*>(callback.get());
    // The message of a question is posted at once, so that its resolutions can be offered. Any
    // other callback keeps its message, which is posted only if the callback fails.
    if (isQuestion) {
        const int key = m_doc->getFailures()->post(std::move(failure));
        m_doc->getFailures()->setHasAnswer(key, true);
        m_questions.push_back({m_numPosted, std::move(callback), key});
    } else if (callback)
        m_waiting.push_back({m_numPosted, std::move(callback), std::move(failure)});
}

void AfterExecutionQueue::replaceEarlier(const AfterExecutionCallback& callback) {
    const RegenStepRepository::StepRun step = m_doc->getRegenStepRepository()->getStepRun();
    // Posted outside a step, so there is no earlier run to compare with.
    if (step.number == 0)
        return;
    std::vector<PostedByStep>& posted = m_bySteps[step.atom];
    std::erase_if(posted, [&](const PostedByStep& one) {
        Owner<AfterExecutionCallback>* earlier = findPosted(one.number);
        // It has already run or was replaced, so its record is of no more use.
        if (!earlier || !*earlier)
            return true;
        // Callbacks from the same run don't replace each other. If run 7 of a step posts callbacks
        // 3 and 4, both stay; if run 9 then posts one of the same class, it removes both, provided
        // that replaces agrees.
        if (one.run == step.number || typeid(**earlier) != typeid(callback) || !callback.replaces(**earlier))
            return false;
        // Keeps the callback in case the nested transaction is rolled back. Its entry stays in the
        // list with a null callback, so the numbers remain in order.
        if (const DocTransactions& transactions = m_doc->getTransactions(); transactions.getDepth() > 1)
            m_replaced.push_back({step.atom, one, std::move(*earlier), transactions.getLastStamp()});
        *earlier = nullptr;
        return true;
    });
    // Not added earlier, because the callback isn't in a list yet: the loop above would take its
    // record for one that has already run and erase it.
    posted.push_back({step.number, m_numPosted});
}

bool AfterExecutionQueue::isAnyReplacedBy(const AfterExecutionCallback& callback) const {
    return std::any_of(m_waiting.begin(), m_waiting.end(), [&](const Posted& posted) {
        // The types must be equal before replaces is called, since overrides such as
        // TouchAtomCallback's cast the argument to their own class without a check.
        return posted.callback && typeid(*posted.callback) == typeid(callback) && callback.replaces(*posted.callback);
    });
}

bool AfterExecutionQueue::isAsked(const kvo::Closure1<const FailureResolution&, bool>& isAnswer) const {
    return std::ranges::any_of(m_questions, [&](const Question& question) {
        // The cast is valid because post puts nothing but wrappers into m_questions. The answer is
        // null if it was replaced.
        return question.answer &&
               isAnswer(static_cast<const FailureResolutionAEWrapper&>(*question.answer).getResolution());
    });
}

// Null if it has already run. The callback itself is null if it was replaced.
Owner<AfterExecutionCallback>* AfterExecutionQueue::findPosted(long number) {
    auto isBefore = [](const auto& posted, long wanted) { return posted.number < wanted; };
    auto waiting = std::lower_bound(m_waiting.begin(), m_waiting.end(), number, isBefore);
    if (waiting != m_waiting.end() && waiting->number == number)
        return &waiting->callback;
    // A number occurs in one of the two lists at most, since post uses it for a single entry.
    auto question = std::lower_bound(m_questions.begin(), m_questions.end(), number, isBefore);
    return question != m_questions.end() && question->number == number ? &question->answer : nullptr;
}

void AfterExecutionQueue::run() {
    m_bySteps.clear();
    m_isAnyForNextCall = false;
    // The list is emptied before anything runs, so callbacks that are posted meanwhile collect in
    // m_waiting for a later call.
    runEach(std::exchange(m_waiting, {}));
}

bool AfterExecutionQueue::runBeforeNextCall() {
    if (!std::exchange(m_isAnyForNextCall, false))
        return false;
    const auto canWait = [](const Posted& posted) { return !posted.callback || !isForNextCall(*posted.callback); };
    // The partition must be stable, so that both the callbacks that wait and those that run now
    // keep the order of their numbers.
    const auto first = std::stable_partition(m_waiting.begin(), m_waiting.end(), canWait);
    std::vector<Posted> needed(std::make_move_iterator(first), std::make_move_iterator(m_waiting.end()));
    m_waiting.erase(first, m_waiting.end());
    runEach(std::move(needed));
    return true;
}

// If memory runs out, the rest waits for the next call or the end of the transaction.
void AfterExecutionQueue::runEach(std::vector<Posted> waiting) {
    auto next = waiting.begin();
    try {
        // Tries a common transaction first. If that isn't possible or fails, `next` is still at
        // the beginning and the callbacks run one at a time.
        for (const bool areDone = runTogether(waiting); !areDone && next != waiting.end(); ++next)
            run(*next);
    } catch (const std::bad_alloc&) {
        const MemoryReserve reserve;
        // `next` hasn't moved past the callback that ran out of memory, so that one is put back
        // too: if the third of five throws, the third to fifth wait again.
        std::move(next, waiting.end(), std::back_inserter(m_waiting));
        // Callbacks posted during the run may already be in the list and have higher numbers than
        // those just put back.
        std::ranges::sort(m_waiting, {}, &Posted::number);
        // Set without looking at what was put back. If nothing there is urgent, the next
        // runBeforeNextCall runs an empty batch and the flag is reset.
        m_isAnyForNextCall = true;
        throw;
    }
    const DocTransactions& transactions = m_doc->getTransactions();
    // An outer transaction can still be rolled back, and these callbacks would then have to run
    // again.
    if (transactions.getDepth() > 1)
        for (Posted& posted : waiting)
            m_finished.push_back({std::move(posted), transactions.getLastStamp()});
}

Err AfterExecutionQueue::call(const Posted& posted) {
    if (!posted.callback)
        return Err_Success;
    const ElementId subject = posted.callback->getSubject();
    // Checked just before the call, because an earlier callback of the same batch may have deleted
    // the subject.
    return subject.isValid() && !m_doc->getElement(subject) ? Err_Success : (*posted.callback)(m_doc);
}

// Runs all callbacks in a single transaction, so that each changed element is saved only once. False if one of them has
// thrown; everything is then rolled back.
bool AfterExecutionQueue::runTogether(std::vector<Posted>& waiting) {
    DocTransactions& transactions = m_doc->getTransactions();
    // A single callback gains nothing from a shared transaction, and without an open one there is
    // nothing to roll back to.
    if (waiting.size() < 2 || !transactions.isOpen())
        return false;
    const int depth = transactions.begin(AString());
    // Results are only collected here. Passing them to ended at once would post failures and use
    // up their messages, although the batch may still be rolled back and repeated.
    std::vector<Err> results;
    try {
        for (const Posted& posted : waiting)
            results.push_back(call(posted));
    } catch (...) {
        // Callbacks that had succeeded are run again one by one, so a callback must not change
        // anything that a rollback doesn't restore.
        transactions.rollBack(depth, nullptr);
        return false;
    }
    transactions.joinOuter(depth);
    for (size_t i = 0; i < waiting.size(); ++i)
        ended(waiting[i], results[i]);
    return true;
}

Err AfterExecutionQueue::run(Posted& posted) {
    // A nested transaction undoes the changes of a callback that throws. There is none while a document is being
    // opened.
    DocTransactions& transactions = m_doc->getTransactions();
    const bool isInTransaction = transactions.isOpen();
    const int depth = isInTransaction ? transactions.begin(AString()) : 0;
    Err result;
    try {
        result = call(posted);
        if (isInTransaction)
            transactions.joinOuter(depth);
    } catch (const std::bad_alloc&) {
        if (isInTransaction)
            transactions.rollBack(depth, nullptr);
        throw;  // the change can't be completed
    } catch (...) {
        if (isInTransaction)
            transactions.rollBack(depth, nullptr);
        // A callback with a message reports its failure through ended, so the warning is for those
        // without one.
        if (!posted.failure)
            A_WARN("A callback after a change has failed");
        result = Err_Failure;
    }
    return ended(posted, result);
}

Err AfterExecutionQueue::ended(Posted& posted, Err result) {
    // The key connects the entry with its posted message, so that returnFailure can hand the
    // message back if the callback has to run again.
    if (result != Err_Success && posted.failure && !isAboutGoneElements(*posted.failure))
        posted.failureKey = m_doc->getFailures()->post(std::move(posted.failure));
    return result;
}

// Searches only m_finished, so it must be called before rollBackTo moves the entry back to
// m_waiting; if no entry has the key, the message is discarded.
void AfterExecutionQueue::returnFailure(int key, Owner<FailureMessage> failure) {
    const auto isOwner = [key](const Finished& one) { return one.posted.failureKey == key; };
    if (const auto found = std::ranges::find_if(m_finished, isOwner); found != m_finished.end())
        found->posted.failure = std::move(failure);
}

bool AfterExecutionQueue::isAboutGoneElements(const FailureMessage& failure) const {
    kvo::Set<ElementId> ids = failure.getAllElements();
    std::erase_if(ids, [](ElementId id) { return id.getInt() < 0; });  // built-in elements can't be deleted
    // True only if the message names ordinary elements and none is left: with -5, 120 and 130,
    // both 120 and 130 must be gone. A message without such elements is still posted.
    return !ids.empty() &&
           std::none_of(ids.begin(), ids.end(), [this](ElementId id) { return m_doc->isElementValid(id); });
}

bool AfterExecutionQueue::runUnresolved() {
    bool hasRun = false;
    // Takes the list first, so that questions asked by the answers are left for the next call.
    for (Question& question : std::exchange(m_questions, {})) {
        DocFailures& failures = *m_doc->getFailures();
        if (!question.answer || failures.wasResolved(question.failureKey))
            continue;
        Err result = Err_Success;
        if (static_cast<FailureResolutionAEWrapper&>(*question.answer).isStillNecessary(m_doc)) {
            // Passes no message, because the question's own was posted when it was asked.
            Posted posted{question.number, std::move(question.answer), nullptr};
            result = run(posted);
            hasRun = true;
        }
        // An answer that was no longer necessary counts as success too, so its failure is settled
        // without running anything. After an error, the failure stays and is marked as having no
        // answer.
        if (result == Err_Success)
            failures.settle(question.failureKey);
        else
            failures.setHasAnswer(question.failureKey, false);
    }
    return hasRun;
}

void AfterExecutionQueue::dropFrom(long numPosted) {
    // As numbers ascend, it is enough to look at the end: with 3, 5, 6 and 8 waiting, dropFrom(5)
    // removes 8 and 6.
    while (!m_waiting.empty() && m_waiting.back().number > numPosted)
        m_waiting.pop_back();
    // The messages of dropped questions are already posted, so they must lose the mark that
    // promises an answer.
    for (; !m_questions.empty() && m_questions.back().number > numPosted; m_questions.pop_back())
        m_doc->getFailures()->setHasAnswer(m_questions.back().failureKey, false);
}

void AfterExecutionQueue::rollBackTo(long numPosted, long transaction) {
    dropFrom(numPosted);
    // Undoes what finished in this transaction or later. With rollBackTo(5, 12), callback 4 with
    // stamp 13 waits again, callback 6 with stamp 13 is dropped, and callback 3 with stamp 11
    // remains finished.
    for (; !m_finished.empty() && m_finished.back().until >= transaction; m_finished.pop_back())
        if (Posted& posted = m_finished.back().posted; posted.number <= numPosted)
            m_waiting.push_back(std::move(posted));
    // Must precede the next loop, because findPosted needs sorted numbers.
    std::ranges::sort(m_waiting, {}, &Posted::number);
    for (; !m_replaced.empty() && m_replaced.back().until >= transaction; m_replaced.pop_back()) {
        auto& [step, posted, callback, until] = m_replaced.back();
        // The entry of a replaced callback may itself have been among the finished ones, which is
        // why those are put back first. It is null if the entry was dropped.
        if (Owner<AfterExecutionCallback>* place = findPosted(posted.number)) {
            *place = std::move(callback);
            // Without its record, a later run of the step couldn't replace the restored callback.
            m_bySteps[step].push_back(posted);
        }
    }
    // Computed anew, since callbacks were both dropped and put back above.
    m_isAnyForNextCall = std::ranges::any_of(
        m_waiting, [](const Posted& posted) { return posted.callback && isForNextCall(*posted.callback); });
}

AString AfterExecutionQueue::getWaitingNames() const {
    AString names;
    for (const Posted& posted : m_waiting) {
        if (!posted.callback)
            continue;
        if (!names.isEmpty())
            names += ", ";
        posted.callback->appendDebugString(&names);
    }
    return names;
}

void AfterExecutionQueue::clear() {
    // Posted numbers are greater than 0, so this drops whatever is waiting and also updates the
    // failures of open questions.
    dropFrom(0);
    m_isAnyForNextCall = false;
}
