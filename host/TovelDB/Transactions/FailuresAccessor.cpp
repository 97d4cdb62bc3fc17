/*
 * Lets callers work on waiting failures without holding the messages themselves. A message
 * accessor is just a DocFailures pointer and a key, and looks its message up on each call; it may
 * outlive the message, but not the DocFailures. To run a resolution other than the first, call
 * setCurrentResolutionType, which records the choice in the waiting entry, and then
 * resolveFailure, which passes the key to DocFailures. The preprocessor at the end uses the same
 * interface to drop warnings or ask for a rollback.
 */
#include "TovelDB/Transactions/FailuresAccessor.h"

#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"

// --- A single message. If it no longer exists, all functions return neutral values.

const FailureMessage* FailureMessageAccessor::message() const {
    // Covers both a default-constructed accessor, which has no m_failures, and a key whose entry
    // has been erased.
    const DocFailures::Waiting* waiting = m_failures ? m_failures->find(m_key) : nullptr;
    return waiting ? waiting->message.get() : nullptr;
}

AString FailureMessageAccessor::getDescriptionText() const {
    const FailureMessage* message = this->message();
    return message ? message->getDescriptionText() : AString();
}

FailureSeverity::Enum FailureMessageAccessor::getSeverity() const {
    const FailureMessage* message = this->message();
    return message ? message->getSeverity() : FailureSeverity::None;
}

FailureDefinitionId FailureMessageAccessor::getFailureDefinitionId() const {
    const FailureMessage* message = this->message();
    return message ? message->getFailureDefinitionId() : FailureDefinitionId();
}

kvo::Set<ElementId> FailureMessageAccessor::getFailingElementIds() const {
    const FailureMessage* message = this->message();
    if (!message)
        return {};
    // The highlighted elements stand in only if the failing set is empty: failing {3} and
    // highlighted {7} give {3}, failing {} and highlighted {7} give {7}. Additional elements are
    // left out.
    return message->getFailingElements().empty() ? message->getRefsToShow() : message->getFailingElements();
}

bool FailureMessageAccessor::hasResolutions() const {
    const FailureMessage* message = this->message();
    return message && !message->getResolutions().empty();
}

AString FailureMessageAccessor::getDefaultResolutionCaption() const {
    const FailureMessage* message = this->message();
    return message ? message->getDefaultResolutionCaption() : AString();
}

bool FailureMessageAccessor::setCurrentResolutionType(FailureResolutionType::Enum type) {
    const FailureMessage* message = this->message();
    if (!message)
        return false;
    const auto& offered = message->getResolutions();
    for (size_t i = 0; i < offered.size(); ++i)
        if (offered[i].type == type) {
            // The choice is stored as an index into the offered resolutions, not as a type. If two
            // have the same type, the first wins: for types A, B, B, a call with B stores 1.
            m_failures->m_waiting.at(m_key).chosen = i;
            return true;
        }
    // An unknown type leaves the earlier choice as it was.
    return false;
}

// --- All messages

bool FailuresAccessor::isActive() const { return m_failures && m_failures->m_processing; }

ADocument* FailuresAccessor::getDocument() const { return m_failures ? m_failures->m_doc : nullptr; }

FailureSeverity::Enum FailuresAccessor::getSeverity() const {
    return isActive() ? m_failures->highestSeverity() : FailureSeverity::None;
}

Arr<FailureMessageAccessor> FailuresAccessor::getFailureMessages() const {
    Arr<FailureMessageAccessor> messages;
    // The accessors are collected into a separate array, so a caller can erase messages while
    // looping over the result.
    if (isActive())
        for (const auto& [key, waiting] : m_failures->m_waiting)
            messages.push_back(FailureMessageAccessor(m_failures, key));
    return messages;
}

Arr<FailureMessageAccessor> FailuresAccessor::getFailureMessages(FailureSeverity::Enum severity) const {
    Arr<FailureMessageAccessor> messages;
    for (const FailureMessageAccessor& message : getFailureMessages())
        if (message.getSeverity() == severity)
            messages.push_back(message);
    return messages;
}

bool FailuresAccessor::isFailureResolutionPermitted() const {
    // The highest severity decides for all: one Fatal message also blocks the resolutions of every
    // warning beside it.
    return isActive() && m_failures->highestSeverity() != FailureSeverity::Fatal;
}

bool FailuresAccessor::isFailureResolutionPermitted(const FailureMessageAccessor& message) const {
    return isFailureResolutionPermitted() && message.hasResolutions();
}

Arr<FailureResolutionType::Enum> FailuresAccessor::getAttemptedResolutionTypes(
    const FailureMessageAccessor& message) const {
    Arr<FailureResolutionType::Enum> types;
    // Attempts are looked up by the content of the message, not by its key, so a message posted
    // again with the same content still finds them.
    const FailureMessage* content = isActive() ? message.message() : nullptr;
    if (const DocFailures::Attempts* attempts = content ? m_failures->findAttempts(*content) : nullptr)
        for (FailureResolutionType::Enum type : attempts->types)
            types.push_back(type);
    return types;
}

void FailuresAccessor::resolveFailure(const FailureMessageAccessor& message) {
    // Without permission, or without resolutions, the call does nothing and gives the caller no
    // sign of it.
    if (isFailureResolutionPermitted(message))
        m_failures->resolve(message.m_key);
}

void FailuresAccessor::resolveFailures(const Arr<FailureMessageAccessor>& messages) {
    // Permission is checked anew before each message, so one that has disappeared in the meantime
    // is skipped.
    for (const FailureMessageAccessor& message : messages)
        resolveFailure(message);
}

void FailuresAccessor::deleteWarning(const FailureMessageAccessor& message) {
    // Errors can't be dismissed this way. A message that no longer exists has severity None and is
    // ignored too.
    if (isActive() && message.getSeverity() == FailureSeverity::Warning)
        m_failures->m_waiting.erase(message.m_key);
}

void FailuresAccessor::deleteAllWarnings() {
    // Loops over the collected array, not over m_waiting, because deleteWarning erases from
    // m_waiting and would invalidate an iterator to the erased entry.
    for (const FailureMessageAccessor& message : getFailureMessages(FailureSeverity::Warning))
        deleteWarning(message);
}

// --- Preprocessors

IFailuresPreprocessor::~IFailuresPreprocessor() = default;

FailureProcessingResult::Enum RollBackOnErrorsIgnoreWarnings::preprocessFailures_(FailuresAccessor* accessor) {
    // Relies on the severities being declared in rising order, so that None and Warning lie below
    // Error. Without an accessor nothing can be checked, so the answer is also a rollback.
    if (!accessor || accessor->getSeverity() >= FailureSeverity::Error)
        return FailureProcessingResult::RollBack;
    accessor->deleteAllWarnings();
    // Continue rather than Resolved, as no resolution has run that would call for regeneration.
    return FailureProcessingResult::Continue;
}
