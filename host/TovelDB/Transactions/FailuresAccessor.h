// The view that preprocessors and handlers get of the failures waiting at a commit: they read the messages, delete
// warnings and run resolutions.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureEnumerations.h"
#include "TovelDB/Transactions/FailureMessage.h"

class ADocument;
class DocFailures;

struct FailureProcessingResult {
    enum Enum : int {
        Continue = 0,  // go on with what is left
        Resolved = 1,  // something was resolved: regenerate and ask again
        RollBack = 2,  // give the transaction up
    };
};

class FailureMessageAccessor {
public:
    FailureMessageAccessor() = default;

    AString getDescriptionText() const;
    FailureSeverity::Enum getSeverity() const;
    FailureDefinitionId getFailureDefinitionId() const;
    kvo::Set<ElementId> getFailingElementIds() const;
    bool hasResolutions() const;
    AString getDefaultResolutionCaption() const;
    // Chooses what resolveFailures runs; without a choice it is the first resolution. False when none has the type.
    bool setCurrentResolutionType(FailureResolutionType::Enum type);

private:
    friend class FailuresAccessor;
    FailureMessageAccessor(DocFailures* failures, int key) : m_failures(failures), m_key(key) {}
    const FailureMessage* message() const;

    DocFailures* m_failures = nullptr;
    int m_key = 0;
};

class FailuresAccessor {
public:
    explicit FailuresAccessor(DocFailures* failures) : m_failures(failures) {}

    // False outside failure processing: the messages can then be neither read nor resolved.
    bool isActive() const;
    ADocument* getDocument() const;
    // The highest severity of all messages; None when there is none.
    FailureSeverity::Enum getSeverity() const;
    Arr<FailureMessageAccessor> getFailureMessages() const;
    Arr<FailureMessageAccessor> getFailureMessages(FailureSeverity::Enum severity) const;

    bool isFailureResolutionPermitted() const;
    bool isFailureResolutionPermitted(const FailureMessageAccessor& message) const;
    // One entry for each time that a resolution of this type ran for this message, also before it came back.
    Arr<FailureResolutionType::Enum> getAttemptedResolutionTypes(const FailureMessageAccessor& message) const;
    void resolveFailure(const FailureMessageAccessor& message);
    void resolveFailures(const Arr<FailureMessageAccessor>& messages);

    void deleteWarning(const FailureMessageAccessor& message);
    void deleteAllWarnings();

private:
    DocFailures* m_failures;
};
