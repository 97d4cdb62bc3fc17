/*
 * Holds what one failure has to say: a definition id, the values for its text, three sets of
 * element ids and the resolutions offered. Severity, text and caption aren't stored; they are
 * looked up through the id on each call, with a fallback where the id has no definition. The
 * setters replace what was set before, whereas addResolution appends, so the order of its calls
 * matters.
 */
#include "TovelDB/Transactions/FailureMessage.h"

#include "Ostrel/StdMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"

FailureMessage::FailureMessage(const FailureDefinitionId& id) : m_id(id) {}

FailureMessage::FailureMessage(const FailureDefinitionId& id, const kvo::Set<ElementId>& failingElements)
    : m_id(id), m_failing(failingElements) {}

FailureMessage::~FailureMessage() = default;

// Replaces the whole list: after calls with "A" and then "B", only "B" is left, as the value for
// %1.
void FailureMessage::setMessageString(const AString& text) { m_messageStrings = {text}; }

void FailureMessage::setFailingElement(ElementId id) {
    m_failing.clear();
    m_failing.insert(id);
}

void FailureMessage::setFailingElements(const kvo::Set<ElementId>& ids) { m_failing = ids; }

void FailureMessage::setAdditionalElements(const kvo::Set<ElementId>& ids) { m_additional = ids; }

void FailureMessage::setRefsToShow(ElementId id) {
    m_refsToShow.clear();
    m_refsToShow.insert(id);
}

void FailureMessage::setRefsToShow(const kvo::Set<ElementId>& ids) { m_refsToShow = ids; }

void FailureMessage::addResolution(FailureResolutionType::Enum type, Owner<FailureResolution> resolution) {
    // A null resolution is dropped here, so a list that isn't empty has something to run.
    if (resolution)
        m_resolutions.push_back({type, std::move(resolution)});
}

void FailureMessage::addResolution(FailureResolutionType::Enum type, FailureResolution* resolution) {
    // The raw pointer is wrapped at once, so the caller must not delete it afterwards.
    addResolution(type, Owner<FailureResolution>(resolution));
}

FailureSeverity::Enum FailureMessage::getSeverity() const {
    const FailureDefinition* definition = FailureDefinition::find(m_id);
    // With Fatal as the fallback, an unregistered id also blocks resolutions in
    // FailuresAccessor::isFailureResolutionPermitted.
    return definition ? definition->getSeverity() : FailureSeverity::Fatal;
}

AString FailureMessage::getDescriptionText() const {
    const StdMessage description = getDescription();
    return description.isEmpty() ? AString("Unknown failure ") + m_id.toString() : description.getText();
}

StdMessage FailureMessage::getDescription() const {
    const FailureDefinition* definition = FailureDefinition::find(m_id);
    return definition
               ? StdMessage(definition->getMessage(), Arr<AString>(m_messageStrings.begin(), m_messageStrings.end()))
               : StdMessage();
}

AString FailureMessage::getDefaultResolutionCaption() const {
    const FailureDefinition* definition = FailureDefinition::find(m_id);
    // The check for an empty list must come before front(), which is undefined on an empty vector.
    if (!definition || m_resolutions.empty())
        return {};
    const FailureDefinition::ResolutionType* type = definition->findResolutionType(m_resolutions.front().type);
    // The definition need not know the type that was added. The caption is then empty, although
    // the resolution is still offered.
    return type ? StdMessage(type->caption).getText() : AString();
}

kvo::Set<ElementId> FailureMessage::getAllElements() const {
    // Ids that occur in several sets appear once: {1, 2}, {2, 3} and {3} give {1, 2, 3}.
    kvo::Set<ElementId> all = m_failing;
    all.insert(m_additional.begin(), m_additional.end());
    all.insert(m_refsToShow.begin(), m_refsToShow.end());
    return all;
}

bool FailureMessage::hasSameContentAs(const FailureMessage& other) const {
    // Resolutions and the two flags aren't compared, so messages that differ just in these count
    // as the same. The order of the texts does matter.
    return m_id == other.m_id && m_messageStrings == other.m_messageStrings && m_failing == other.m_failing &&
           m_additional == other.m_additional && m_refsToShow == other.m_refsToShow;
}
