// Gives preprocessors and handlers access to the failures of a commit: they can read messages, delete warnings and run
// resolutions.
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
        Continue = 0,  // continue with the remaining failures
        Resolved = 1,  // regenerate and process the failures again
        RollBack = 2,  // roll back the transaction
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
    // Selects the resolution that resolveFailures runs; by default, the first one. False if there is none of this type.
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

    // False outside failure processing; messages can then be neither read nor resolved.
    bool isActive() const;
    ADocument* getDocument() const;
    // The highest severity of all messages; None if there are none.
    FailureSeverity::Enum getSeverity() const;
    Arr<FailureMessageAccessor> getFailureMessages() const;
    Arr<FailureMessageAccessor> getFailureMessages(FailureSeverity::Enum severity) const;

    bool isFailureResolutionPermitted() const;
    bool isFailureResolutionPermitted(const FailureMessageAccessor& message) const;
    // The types of all resolutions tried for this message, including those before it was posted again.
    Arr<FailureResolutionType::Enum> getAttemptedResolutionTypes(const FailureMessageAccessor& message) const;
    void resolveFailure(const FailureMessageAccessor& message);
    void resolveFailures(const Arr<FailureMessageAccessor>& messages);

    void deleteWarning(const FailureMessageAccessor& message);
    void deleteAllWarnings();

private:
    DocFailures* m_failures;
};
