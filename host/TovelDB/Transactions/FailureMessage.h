// One case of a registered failure: which elements it concerns, the words that fill its text, and the resolutions
// offered. Posted to a document with ADocument::postFailure or postError, which take it over.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureEnumerations.h"

#include <vector>

class FailureResolution;
class StdMessage;

class FailureMessage {
public:
    explicit FailureMessage(const FailureDefinitionId& id);
    FailureMessage(const FailureDefinitionId& id, const kvo::Set<ElementId>& failingElements);
    FailureMessage(const FailureMessage&) = delete;
    FailureMessage& operator=(const FailureMessage&) = delete;
    ~FailureMessage();

    // The words for %1, %2, ... of the definition's text.
    void setMessageString(const AString& text);
    template <class... Texts>
    void setMessageStrings(const Texts&... texts) {
        setMessageStringList({AString(texts)...});
    }
    void setMessageStringList(std::vector<AString> texts) { m_messageStrings = std::move(texts); }

    void setFailingElement(ElementId id);
    void setFailingElements(const kvo::Set<ElementId>& ids);
    void setAdditionalElements(const kvo::Set<ElementId>& ids);
    // Elements to show. They count as failing elements when no others are named.
    void setRefsToShow(ElementId id);
    void setRefsToShow(const kvo::Set<ElementId>& ids);
    void setAddExtraGRefsIfNeeded(bool add) { m_addExtraGRefs = add; }

    // The first resolution added is the default one.
    void addResolution(FailureResolutionType::Enum type, Owner<FailureResolution> resolution);
    void addResolution(FailureResolutionType::Enum type, FailureResolution* resolution);

    // True: the message stays although the step that posted it runs again or its elements go.
    void setShouldIgnoreAtoms(bool ignore) { m_shouldIgnoreAtoms = ignore; }
    bool shouldIgnoreAtoms() const { return m_shouldIgnoreAtoms; }

    const FailureDefinitionId& getFailureDefinitionId() const { return m_id; }
    // The definition's severity, whichever call posted the message; Fatal for an unregistered definition.
    FailureSeverity::Enum getSeverity() const;
    AString getDescriptionText() const;
    StdMessage getDescription() const;  // empty for an unregistered definition
    const std::vector<AString>& getMessageStrings() const { return m_messageStrings; }
    const kvo::Set<ElementId>& getFailingElements() const { return m_failing; }
    const kvo::Set<ElementId>& getRefsToShow() const { return m_refsToShow; }
    // All elements that the message names, in whatever role.
    kvo::Set<ElementId> getAllElements() const;

    struct OfferedResolution {
        FailureResolutionType::Enum type;
        Owner<FailureResolution> resolution;
    };
    const std::vector<OfferedResolution>& getResolutions() const { return m_resolutions; }
    AString getDefaultResolutionCaption() const;

    // Same definition, texts and elements: such messages are shown as one.
    bool saysTheSameAs(const FailureMessage& other) const;

private:
    FailureDefinitionId m_id;
    std::vector<AString> m_messageStrings;
    kvo::Set<ElementId> m_failing;
    kvo::Set<ElementId> m_additional;
    kvo::Set<ElementId> m_refsToShow;
    std::vector<OfferedResolution> m_resolutions;
    bool m_shouldIgnoreAtoms = false;
    bool m_addExtraGRefs = true;
};
