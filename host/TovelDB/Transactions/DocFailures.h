// The failures of a document's open transaction, and their effect on it. When a round of the commit has nothing left to
// do, process() passes them to the transaction's preprocessor first, then to the document's handler. After that,
// warnings are displayed, and unresolved errors cause a rollback.
#pragma once

#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureEnumerations.h"
#include "TovelDB/Transactions/FailuresAccessor.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

class IFailuresPreprocessor;

// A failure that was displayed to the user at the end of a transaction.
struct ShownFailure {
    FailureDefinitionId id;
    FailureSeverity::Enum severity;
    AString text;
    kvo::Set<ElementId> elements;
};

class DocFailures {
    struct Waiting {
        Owner<FailureMessage> message;
        Atom step;               // the step that posted it
        long since = 0;          // the last transaction started by then
        long lastPosted = 0;     // the same when an identical message was last posted
        size_t chosen = 0;       // index of the resolution to run
        bool hasAnswer = false;  // a default answer runs if no resolution is selected
    };
    // A message whose step has run again.
    struct Withdrawn {
        std::map<int, Waiting>::node_type entry;
        long until;  // the last transaction started by then
    };
    // The resolutions already tried for a failure, which may be posted again with different texts.
    struct Attempts {
        FailureDefinitionId id;
        kvo::Set<ElementId> elements;
        std::vector<FailureResolutionType::Enum> types;
    };

public:
    using Handler = std::function<FailureProcessingResult::Enum(FailuresAccessor&)>;

    explicit DocFailures(ADocument* doc);
    ~DocFailures();

    // Takes ownership and returns the message's key. If an identical message is waiting, returns its key instead.
    int post(Owner<FailureMessage> message);
    // Assigns messages posted in this scope to the step on the atom, and removes earlier messages of that step.
    class StepScope {
    public:
        StepScope(DocFailures& failures, const Atom& step);
        ~StepScope();
        StepScope(const StepScope&) = delete;
        StepScope& operator=(const StepScope&) = delete;

    private:
        DocFailures& m_failures;
        Atom m_outer;
    };

    bool isEmpty() const { return m_waiting.empty(); }
    // Number of calls to post, except those set aside.
    int getNumPosted() const { return m_numPosted; }
    int getLastKey() const { return m_lastKey; }  // keys are in ascending order
    // Whether a resolution of the message was executed, which answers the question.
    bool wasResolved(int key) const { return m_resolvedKeys.count(key) != 0; }
    // Errors with a default answer don't cause a rollback. Settling removes an error when it was answered or has become
    // irrelevant; warnings are still displayed.
    void setHasAnswer(int key, bool hasAnswer);
    void settle(int key);
    bool isAnyErrorLeft() const;
    // The first error after this key that has no resolutions, or null.
    const FailureMessage* findFinalError(int lastKey) const;
    const FailureMessage* findFirst(int lastKey) const;  // also finds warnings
    // Only considers failures posted since everything last adapted to earlier calls.
    bool hasLatestFailuresFor(const kvo::Set<ElementId>& elements) const;
    // The last message posted after the first `numPosted`, even if it was merged with a waiting one. Null if there is
    // none.
    const FailureMessage* findLast(int numPosted) const;
    // Removes and returns the errors after this key.
    std::vector<Owner<FailureMessage>> takeErrors(int lastKey);

    // Processes all waiting failures. Resolved: run another round. RollBack: roll the transaction back; its messages
    // are dropped, after being displayed unless the preprocessor has made the decision.
    FailureProcessingResult::Enum process(IFailuresPreprocessor* preprocessor);
    // Called when the transaction is final: displays the remaining messages and resets tried resolutions.
    void finish();
    // Called if the transaction is rolled back for another reason: passes its failures to the preprocessor, then drops
    // them. Failures up to `lastOuterKey` belong to an outer transaction, and those withdrawn meanwhile are restored.
    void dropForRollBack(IFailuresPreprocessor* preprocessor, int lastOuterKey);
    // For work within a transaction that is processed separately: true if there are errors that the preprocessor hasn't
    // resolved. Displays nothing. The next call handles later failures and any left when others were resolved.
    bool hasErrors(IFailuresPreprocessor* preprocessor);

    // Processes the failures of a nested transaction separately.
    class SetAside {
    public:
        explicit SetAside(DocFailures& failures);
        ~SetAside();
        SetAside(const SetAside&) = delete;
        SetAside& operator=(const SetAside&) = delete;

    private:
        DocFailures& m_failures;
        std::map<int, Waiting> m_waiting;
        std::vector<Attempts> m_attempts;
        int m_numPosted;
    };

    // Makes the decisions of the user.
    void setHandler(Handler handler) { m_handler = std::move(handler); }
    const std::vector<ShownFailure>& getShown() const { return m_shown; }
    void clearShown() { m_shown.clear(); }
    // The errors that caused the last rollback, one per line.
    const AString& getRefusal() const { return m_refusal; }
    void clearRefusal() { m_refusal = AString(); }

private:
    friend class FailuresAccessor;
    friend class FailureMessageAccessor;
    FailureProcessingResult::Enum ask(IFailuresPreprocessor* preprocessor);
    FailureProcessingResult::Enum callHandler();
    const Waiting* find(int key) const;
    Attempts* findAttempts(const FailureMessage& message);
    void resolve(int key);
    void withdrawOutdated();
    void noteRefusal();
    void showAll();
    void showPostedWarnings();
    FailureSeverity::Enum highestSeverity() const;

    ADocument* m_doc;
    std::map<int, Waiting> m_waiting;  // by key, in the order of posting
    std::vector<Attempts> m_attempts;
    kvo::Set<int> m_resolvedKeys;
    Atom m_runningStep;
    Handler m_handler;
    std::vector<ShownFailure> m_shown;
    AString m_refusal;
    int m_lastKey = 0;
    int m_numPosted = 0;
    int m_lastPosted = 0;  // key of the last message posted, or of the one it was merged with
    int m_numResolved = 0;
    bool m_processing = false;
    std::vector<Withdrawn> m_withdrawn;  // in the order of withdrawal
};
