/*
 * Keeps the failure messages of a document from posting until they are resolved, withdrawn,
 * dropped or shown. Waiting messages are ordered by ascending keys, so callers can remember the
 * last key and later ask only for newer messages. Processing first offers them to a preprocessor,
 * then to the handler, and rolls back if errors remain. Messages withdrawn when a step runs again
 * are kept with transaction stamps, so that a rollback can restore them. Whatever is left at the
 * end moves to the list of shown failures.
 */
#include "TovelDB/Transactions/DocFailures.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"

#include <utility>

using Result = FailureProcessingResult;

namespace {

constexpr size_t kMaxShown = 10000;

// FailuresAccessor only works within this scope.
class ProcessingScope {
public:
    // Remembers the previous value instead of assuming false, so that a nested scope doesn't end
    // the outer one.
    explicit ProcessingScope(bool& flag) : m_flag(flag), m_previous(std::exchange(flag, true)) {}
    ~ProcessingScope() { m_flag = m_previous; }

private:
    bool& m_flag;
    bool m_previous;
};

// Messages without elements, or about built-in ones, never become outdated.
bool areAllElementsGone(const FailureMessage& message, const ADocument& doc) {
    bool namesAny = false;
    for (ElementId id : message.getAllElements()) {
        if (id.getInt() < 0)
            continue;
        if (doc.getElement(id))
            return false;
        namesAny = true;
    }
    return namesAny;
}

}  // namespace

DocFailures::DocFailures(ADocument* doc) : m_doc(doc) {}

DocFailures::~DocFailures() = default;

// Returns the key of the waiting message, or 0 for null. A message with the same content as a
// waiting one is not added, and the caller gets the existing key.
int DocFailures::post(Owner<FailureMessage> message) {
    if (!message)
        return 0;
    // Counts repeated messages too, so that findLast notices a post that added nothing to the
    // list.
    ++m_numPosted;
    const long stamp = m_doc->getTransactions().getLastStamp();
    for (auto& [key, waiting] : m_waiting)
        if (waiting.message->hasSameContentAs(*message)) {
            // Only the time of the last posting moves. The time of the first one must stay, since
            // dropForRollBack uses it to tell whether a message is older than the transaction.
            waiting.lastPosted = stamp;
            return m_lastPosted = key;
        }
    m_lastPosted = ++m_lastKey;
    m_waiting.emplace(m_lastPosted, Waiting{std::move(message), m_runningStep, stamp, stamp});
    return m_lastPosted;
}

void DocFailures::setHasAnswer(int key, bool hasAnswer) {
    if (auto found = m_waiting.find(key); found != m_waiting.end())
        found->second.hasAnswer = hasAnswer;
}

// Removes an error once it has been dealt with. Warnings stay, so that they can still be shown.
void DocFailures::settle(int key) {
    auto found = m_waiting.find(key);
    if (found != m_waiting.end() && found->second.message->getSeverity() >= FailureSeverity::Error)
        m_waiting.erase(found);
}

// --- Steps

DocFailures::StepScope::StepScope(DocFailures& failures, const Atom& step)
    : m_failures(failures), m_outer(failures.m_runningStep) {
    // The step is about to post its messages anew, so its earlier ones are withdrawn. The iterator
    // advances before the extraction, which would invalidate it. Stamps are appended in order,
    // which dropForRollBack relies on.
    for (auto next = failures.m_waiting.begin(); next != failures.m_waiting.end();)
        if (const auto entry = next++; entry->second.step == step && !entry->second.message->shouldIgnoreAtoms())
            failures.m_withdrawn.push_back(
                {failures.m_waiting.extract(entry), failures.m_doc->getTransactions().getLastStamp()});
    failures.m_runningStep = step;
}

DocFailures::StepScope::~StepScope() { m_failures.m_runningStep = m_outer; }

// --- Processing

Result::Enum DocFailures::process(IFailuresPreprocessor* preprocessor) {
    m_doc->getDocWarnings()->removeOutdated();
    withdrawOutdated();
    noteRefusal();
    Result::Enum result = ask(preprocessor);
    // Clearing here also means that showAll below adds nothing for this case.
    if (result == Result::RollBack)
        m_waiting.clear();  // the preprocessor's owner informs the user
    if (result == Result::Continue)
        result = callHandler();
    // Also reached when the handler, or the lack of one, leaves errors behind: without a
    // resolution they force a rollback.
    if (result == Result::Continue && isAnyErrorLeft())
        result = Result::RollBack;
    if (result == Result::RollBack) {
        showAll();
        m_attempts.clear();
        m_resolvedKeys.clear();
    }
    return result;
}

void DocFailures::finish() {
    // Once the transaction is finished, no rollback needs the withdrawn messages any more.
    m_withdrawn.clear();
    withdrawOutdated();
    showAll();
    showPostedWarnings();
    m_attempts.clear();
    m_resolvedKeys.clear();
}

// Drops the messages with keys above lastOuterKey. With keys 3, 5 and 8 and a lastOuterKey of 5,
// messages 3 and 5 are moved aside, the preprocessor sees only 8, and 8 then goes back to the
// callback queue. A lastOuterKey of 0 means that no outer messages are kept.
void DocFailures::dropForRollBack(IFailuresPreprocessor* preprocessor, int lastOuterKey) {
    std::map<int, Waiting> outer;
    while (!m_waiting.empty() && m_waiting.begin()->first <= lastOuterKey)
        outer.insert(m_waiting.extract(m_waiting.begin()));
    ask(preprocessor);
    for (auto& [key, dropped] : m_waiting)
        m_doc->getAfterExecutionQueue().returnFailure(key, std::move(dropped.message));
    m_waiting = std::move(outer);
    const long transaction = m_doc->getTransactions().getInnermostStamp();
    // Goes back from the newest withdrawal to the start of this transaction. A message first
    // posted before it is restored under its old key; one first posted during it is dropped with
    // the transaction. For a transaction with stamp 6, a message since 4 and withdrawn at 7
    // returns, but one since 6 doesn't.
    for (; !m_withdrawn.empty() && m_withdrawn.back().until >= transaction; m_withdrawn.pop_back())
        if (m_withdrawn.back().entry.mapped().since < transaction)
            m_waiting.insert(std::move(m_withdrawn.back().entry));
    if (lastOuterKey == 0) {
        m_attempts.clear();
        m_resolvedKeys.clear();
    }
}

// Unlike process, this neither calls the handler nor shows anything. The messages are discarded
// unless the preprocessor has resolved some, in which case they stay for the next attempt.
bool DocFailures::hasErrors(IFailuresPreprocessor* preprocessor) {
    Result::Enum result = ask(preprocessor);
    bool failed =
        result == Result::RollBack || (result == Result::Continue && highestSeverity() >= FailureSeverity::Error);
    if (result != Result::Resolved)
        m_waiting.clear();
    return failed;
}

// Also calls the preprocessor if there are no failures, so that it can reset its state.
Result::Enum DocFailures::ask(IFailuresPreprocessor* preprocessor) {
    withdrawOutdated();
    if (!preprocessor)
        return Result::Continue;
    ProcessingScope processing(m_processing);
    int numResolved = m_numResolved;
    FailuresAccessor accessor(this);
    Result::Enum result = preprocessor->preprocessFailures(&accessor);
    // A preprocessor that resolves something but returns Continue still counts as having resolved
    // it, so that the caller regenerates. An explicit result takes precedence.
    return result == Result::Continue && m_numResolved != numResolved ? Result::Resolved : result;
}

Result::Enum DocFailures::callHandler() {
    if (!m_handler || m_waiting.empty())
        return Result::Continue;
    ProcessingScope processing(m_processing);
    int numResolved = m_numResolved;
    FailuresAccessor accessor(this);
    Result::Enum result = m_handler(accessor);
    return result == Result::Continue && m_numResolved != numResolved ? Result::Resolved : result;
}

// Removes the message from the list first, because the resolution may post new ones. If it fails, the message is put
// back.
void DocFailures::resolve(int key) {
    // The extracted node keeps the message alive at the same address, so the references below
    // remain valid while the resolution runs. An unknown key is ignored.
    auto node = m_waiting.extract(key);
    if (!node)
        return;
    const FailureMessage& message = *node.mapped().message;
    const FailureMessage::OfferedResolution& offered = message.getResolutions().at(node.mapped().chosen);
    // Attempts are recorded by definition and elements rather than by key, because the same
    // failure may return under a new key after the next regeneration. The attempt is noted before
    // the outcome is known, so failed ones count too.
    Attempts* attempts = findAttempts(message);
    if (!attempts) {
        m_attempts.push_back({message.getFailureDefinitionId(), message.getAllElements(), {}});
        attempts = &m_attempts.back();
    }
    attempts->types.push_back(offered.type);
    // A resolution that is no longer necessary isn't executed, but the message still counts as
    // resolved.
    if (offered.resolution->isCallbackStillNecessary(m_doc) &&
        offered.resolution->execute(ControlledDocAccess(m_doc)) != Err_Success) {
        // Puts it back under its old key, so that its place in the order doesn't change.
        m_waiting.insert(std::move(node));
        return;
    }
    offered.resolution->markExecutedInternal();
    m_resolvedKeys.insert(key);
    ++m_numResolved;
}

const DocFailures::Waiting* DocFailures::find(int key) const {
    auto found = m_waiting.find(key);
    return found == m_waiting.end() ? nullptr : &found->second;
}

DocFailures::Attempts* DocFailures::findAttempts(const FailureMessage& message) {
    const kvo::Set<ElementId> elements = message.getAllElements();
    for (Attempts& attempts : m_attempts)
        if (attempts.id == message.getFailureDefinitionId() && attempts.elements == elements)
            return &attempts;
    return nullptr;
}

// Drops messages whose posting step belongs to a deleted element, or whose named elements are all
// gone. Those that ignore atoms are exempt.
void DocFailures::withdrawOutdated() {
    std::erase_if(m_waiting, [&](const auto& entry) {
        const FailureMessage& message = *entry.second.message;
        const ElementId posting = entry.second.step.getElementId();
        const bool isPostingElementGone = posting.getInt() >= 0 && !m_doc->getElement(posting);
        return !message.shouldIgnoreAtoms() && (isPostingElementGone || areAllElementsGone(message, *m_doc));
    });
}

// Rebuilds the text from scratch at each processing, before the preprocessor or handler can remove
// messages. Distinct error descriptions go on separate lines.
void DocFailures::noteRefusal() {
    Arr<AString> reasons;
    for (const auto& [key, waiting] : m_waiting)
        if (const AString reason = waiting.message->getDescriptionText();
            waiting.message->getSeverity() >= FailureSeverity::Error && !reasons.contains(reason))
            reasons.append(reason);  // several elements may fail for the same reason
    m_refusal = AString();
    for (const AString& reason : reasons)
        m_refusal += (m_refusal.isEmpty() ? "" : "\n") + reason;
}

void DocFailures::showAll() {
    // Merging is limited to failures added by this call, so earlier entries of the list are never
    // extended.
    const size_t firstNew = m_shown.size();
    for (const auto& [key, waiting] : m_waiting) {
        const FailureMessage& message = *waiting.message;
        ShownFailure failure{message.getFailureDefinitionId(), message.getSeverity(), message.getDescriptionText(),
                             message.getAllElements()};
        const FailureDefinition* definition = FailureDefinition::find(failure.id);
        // Errors with the same definition and text become one entry that names all their elements.
        // Warnings need a definition that allows this.
        const bool isMergeable =
            failure.severity >= FailureSeverity::Error || (definition && definition->isMergeable());
        ShownFailure* same = nullptr;
        for (size_t i = firstNew; isMergeable && i < m_shown.size(); ++i)
            if (m_shown[i].id == failure.id && m_shown[i].text == failure.text)
                same = &m_shown[i];
        if (same)
            same->elements.insert(failure.elements.begin(), failure.elements.end());
        else
            m_shown.push_back(std::move(failure));
    }
    m_waiting.clear();
    // Drops the oldest entries: of 10003, the first 3 go.
    if (m_shown.size() > kMaxShown)
        m_shown.erase(m_shown.begin(), m_shown.end() - kMaxShown);
}

void DocFailures::showPostedWarnings() {
    const ControlledConstDocAccess doc(m_doc);
    for (const auto& warning : m_doc->getDocWarnings()->takeUnshown()) {
        Owner<FailureMessage> message(warning->createBasicFailureMessage(doc, false));
        if (message)
            m_shown.push_back({message->getFailureDefinitionId(), FailureSeverity::Warning,
                               message->getDescriptionText(), message->getAllElements()});
    }
}

FailureSeverity::Enum DocFailures::highestSeverity() const {
    FailureSeverity::Enum highest = FailureSeverity::None;
    for (const auto& [key, waiting] : m_waiting)
        highest = std::max(highest, waiting.message->getSeverity());
    return highest;
}

// An error that has an answer doesn't count, but a higher severity counts even with one.
bool DocFailures::isAnyErrorLeft() const {
    return std::any_of(m_waiting.begin(), m_waiting.end(), [](const auto& entry) {
        const FailureSeverity::Enum severity = entry.second.message->getSeverity();
        return severity > FailureSeverity::Error || (severity == FailureSeverity::Error && !entry.second.hasAnswer);
    });
}

const FailureMessage* DocFailures::findFirst(int lastKey) const {
    const auto first = m_waiting.upper_bound(lastKey);
    return first == m_waiting.end() ? nullptr : first->second.message.get();
}

bool DocFailures::hasLatestFailuresFor(const kvo::Set<ElementId>& elements) const {
    // Messages last posted before the settled stamp are passed over, even if they name one of the
    // elements.
    const long settled = m_doc->getTransactions().getSettledStamp();
    return std::any_of(m_waiting.begin(), m_waiting.end(), [&](const auto& entry) {
        if (entry.second.lastPosted < settled)
            return false;
        const kvo::Set<ElementId> named = entry.second.message->getAllElements();
        return std::any_of(named.begin(), named.end(), [&](ElementId id) { return elements.count(id) != 0; });
    });
}

// Null if nothing was posted since the caller noted numPosted, or if the last message is no longer
// waiting.
const FailureMessage* DocFailures::findLast(int numPosted) const {
    const Waiting* last = m_numPosted > numPosted ? find(m_lastPosted) : nullptr;
    return last ? last->message.get() : nullptr;
}

// Finds an error that nothing can clear: it has neither an answer nor a resolution to offer.
const FailureMessage* DocFailures::findFinalError(int lastKey) const {
    for (auto it = m_waiting.upper_bound(lastKey); it != m_waiting.end(); ++it) {
        const FailureMessage& message = *it->second.message;
        if (message.getSeverity() >= FailureSeverity::Error && !it->second.hasAnswer &&
            message.getResolutions().empty())
            return &message;
    }
    return nullptr;
}

// Hands ownership of the errors after lastKey to the caller, in the order of their keys. Warnings
// stay in the list.
std::vector<Owner<FailureMessage>> DocFailures::takeErrors(int lastKey) {
    std::vector<Owner<FailureMessage>> errors;
    for (auto it = m_waiting.upper_bound(lastKey); it != m_waiting.end();) {
        if (it->second.message->getSeverity() < FailureSeverity::Error) {
            ++it;
            continue;
        }
        errors.push_back(std::move(it->second.message));
        it = m_waiting.erase(it);
    }
    return errors;
}

// --- Failures processed separately

DocFailures::SetAside::SetAside(DocFailures& failures) : m_failures(failures), m_numPosted(failures.m_numPosted) {
    m_waiting.swap(failures.m_waiting);
    m_attempts.swap(failures.m_attempts);
}

// Restores the earlier messages and attempts. Those added meanwhile end up in this object and are
// destroyed with it, so they must be taken out before, for instance with takeErrors.
DocFailures::SetAside::~SetAside() {
    m_failures.m_numPosted = m_numPosted;
    m_waiting.swap(m_failures.m_waiting);
    m_attempts.swap(m_failures.m_attempts);
}
