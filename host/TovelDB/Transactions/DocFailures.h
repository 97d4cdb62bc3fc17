// The failures that a document's open transaction has met so far, and what becomes of the transaction because of them.
// At the end of each quiet round a commit calls process(): first the transaction's preprocessor is asked, then the
// document's handler, then the rule for everybody else: warnings are shown, errors that nobody resolved roll back.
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

// What the user was shown at the end of a transaction.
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
        size_t chosen = 0;       // index of the resolution to run
        bool hasAnswer = false;  // waits in case that nobody chooses a resolution
    };
    // Resolutions that were tried for a trouble, which may come back with other words.
    struct Attempts {
        FailureDefinitionId id;
        kvo::Set<ElementId> elements;
        std::vector<FailureResolutionType::Enum> types;
    };

public:
    using Handler = std::function<FailureProcessingResult::Enum(FailuresAccessor&)>;

    explicit DocFailures(ADocument* doc);
    ~DocFailures();

    // Takes the message over and returns its key. A message that says the same as a waiting one joins it.
    int post(Owner<FailureMessage> message);
    // Messages posted while this lives belong to the step on the atom; what the step posted earlier is withdrawn.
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
    // Counts every call of post, except those set aside.
    int getNumPosted() const { return m_numPosted; }
    int getLastKey() const { return m_lastKey; }  // keys ascend
    // True when a resolution of the message ran; the question behind it is then answered.
    bool wasResolved(int key) const { return m_resolvedKeys.count(key) != 0; }
    // An error that has an answer in waiting does not roll back. Once the answer was given, or is needless, the error
    // is settled; a warning is still shown.
    void setHasAnswer(int key, bool hasAnswer);
    void settle(int key);
    bool isAnyErrorLeft() const;
    // The first error posted after the one with the key that offers no resolution. Null when there is none.
    const FailureMessage* findFinalError(int lastKey) const;
    const FailureMessage* findFirst(int lastKey) const;  // also a warning
    bool isAnyAbout(const kvo::Set<ElementId>& elements) const;
    // The last one of those posted after the first `numPosted`, even if it joined a message that waited already. Null
    // when there are none.
    const FailureMessage* findLast(int numPosted) const;
    // The errors that came after the one with the key; they wait no longer.
    std::vector<Owner<FailureMessage>> takeErrors(int lastKey);

    // Decides about everything that waits. Resolved: run another round. RollBack: the transaction must be given up; its
    // messages are dropped, shown unless the preprocessor decided.
    FailureProcessingResult::Enum process(IFailuresPreprocessor* preprocessor);
    // The transaction is final: what is left is shown, and tried resolutions are forgotten.
    void finish();
    // The transaction is given up for another reason: the preprocessor still sees its failures, then they are dropped.
    // Those up to the key are an outer transaction's.
    void dropForRollBack(IFailuresPreprocessor* preprocessor, int lastOuterKey);
    // For work inside a transaction that is judged alone: true when it met errors that the preprocessor did not
    // resolve. Nothing is shown. The next call judges what comes after this one, and what was left when others were
    // resolved.
    bool hasErrors(IFailuresPreprocessor* preprocessor);

    // For a transaction within the transaction: failures met meanwhile are judged alone.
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

    // Stands for the user's answers.
    void setHandler(Handler handler) { m_handler = std::move(handler); }
    const std::vector<ShownFailure>& getShown() const { return m_shown; }
    void clearShown() { m_shown.clear(); }
    // Why the last transaction that was given up was; a line for each error.
    const AString& getRefusal() const { return m_refusal; }
    void clearRefusal() { m_refusal = AString(); }

private:
    friend class FailuresAccessor;
    friend class FailureMessageAccessor;
    FailureProcessingResult::Enum ask(IFailuresPreprocessor* preprocessor);
    FailureProcessingResult::Enum askHandler();
    const Waiting* find(int key) const;
    Attempts* findAttempts(const FailureMessage& message);
    void resolve(int key);
    void withdrawOutdated();
    void noteRefusal();
    void showAll();
    void showPostedWarnings();
    FailureSeverity::Enum highestSeverity() const;

    ADocument* m_doc;
    std::map<int, Waiting> m_waiting;  // by key, which is also the order of posting
    std::vector<Attempts> m_attempts;
    kvo::Set<int> m_resolvedKeys;
    Atom m_runningStep;
    Handler m_handler;
    std::vector<ShownFailure> m_shown;
    AString m_refusal;
    int m_lastKey = 0;
    int m_numPosted = 0;
    int m_lastPosted = 0;  // its key, or that of the message which it joined
    int m_numResolved = 0;
    bool m_processing = false;
};
