// A failure that has occurred: the elements concerned, the values for its text, and the resolutions offered. Post it
// with ADocument::postFailure or postError, which take ownership.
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

    // The values for %1, %2 and so on in the definition's text.
    void setMessageString(const AString& text);
    template <class... Texts>
    void setMessageStrings(const Texts&... texts) {
        setMessageStringList({AString(texts)...});
    }
    void setMessageStringList(std::vector<AString> texts) { m_messageStrings = std::move(texts); }

    void setFailingElement(ElementId id);
    void setFailingElements(const kvo::Set<ElementId>& ids);
    void setAdditionalElements(const kvo::Set<ElementId>& ids);
    // Elements to highlight. They count as the failing elements if no others are set.
    void setRefsToShow(ElementId id);
    void setRefsToShow(const kvo::Set<ElementId>& ids);
    void setAddExtraGRefsIfNeeded(bool add) { m_addExtraGRefs = add; }

    // The first resolution is the default.
    void addResolution(FailureResolutionType::Enum type, Owner<FailureResolution> resolution);
    void addResolution(FailureResolutionType::Enum type, FailureResolution* resolution);

    // If true, the message stays even if the step that has posted it runs again or its elements are deleted.
    void setShouldIgnoreAtoms(bool ignore) { m_shouldIgnoreAtoms = ignore; }
    bool shouldIgnoreAtoms() const { return m_shouldIgnoreAtoms; }

    const FailureDefinitionId& getFailureDefinitionId() const { return m_id; }
    // The severity of the definition, whichever function has posted the message; Fatal if the definition isn't
    // registered.
    FailureSeverity::Enum getSeverity() const;
    AString getDescriptionText() const;
    StdMessage getDescription() const;  // empty if the definition isn't registered
    const std::vector<AString>& getMessageStrings() const { return m_messageStrings; }
    const kvo::Set<ElementId>& getFailingElements() const { return m_failing; }
    const kvo::Set<ElementId>& getRefsToShow() const { return m_refsToShow; }
    // All elements that the message refers to in any way.
    kvo::Set<ElementId> getAllElements() const;

    struct OfferedResolution {
        FailureResolutionType::Enum type;
        Owner<FailureResolution> resolution;
    };
    const std::vector<OfferedResolution>& getResolutions() const { return m_resolutions; }
    AString getDefaultResolutionCaption() const;

    // Whether definition, texts and elements are the same. Such messages are displayed as one.
    bool hasSameContentAs(const FailureMessage& other) const;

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
