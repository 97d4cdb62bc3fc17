// A finding of the family validation.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/PostedWarning.h"

class FamilyValidationWarning : public PostedWarning {
    A_CLASS(FamilyValidationWarning)
public:
    FamilyValidationWarning() = default;
    // Without a failure definition, the warning is posted as a general finding.
    FamilyValidationWarning(const Arr<AString>& messages, const kvo::Set<ElementId>& ids,
                            const FailureDefinitionId& failure = {})
        : m_strMsgs2(messages), m_setElemIds(ids), m_FDid(failure) {}

    // Adds the elements to `ids`. Either output may be null.
    void getWarningInfo(AString* text, kvo::Set<ElementId>* ids) const;

    // PostedWarning
    int getWarningType() const override { return PostedWarningType::FamilyValidation; }
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;

private:
    Arr<AString> m_strMsgs2;
    kvo::Set<ElementId> m_setElemIds;
    FailureDefinitionId m_FDid;
};
