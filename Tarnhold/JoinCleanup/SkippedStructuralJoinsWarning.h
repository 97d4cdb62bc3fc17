// Warns that an end of framing couldn't be joined automatically because another user is editing the element.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/PostedWarning.h"

class ClassUpgradeContext;

class SkippedStructuralJoinsWarning : public PostedWarning {
    A_CLASS(SkippedStructuralJoinsWarning)
public:
    // `argCount`: whether the message uses none, one or both of the texts.
    SkippedStructuralJoinsWarning(const ADocument* doc, ElementId fromId, ElementId toId, int argCount,
                                  const FailureDefinitionId& failureId, AString arg1, AString arg2);

    int getWarningType() const override { return PostedWarningType::SkippedStructuralJoins; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    // The order of the two elements makes no difference.
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;
    // Valid until the join exists.
    bool isStillValid(const ControlledConstDocAccess& doc) const override;

    bool connects(ElementId id) const { return id == m_fromId || id == m_toId; }
    FailureDefinitionId getFailureId() const { return m_failureId; }

private:
    SkippedStructuralJoinsWarning() = default;
    static void takeMessageId(SkippedStructuralJoinsWarning& warning, int id, const ClassUpgradeContext& context);

    ElementId m_fromId, m_toId;
    int m_nArgCount = -1;
    FailureDefinitionId m_failureId;
    AString m_strArg1, m_strArg2;
    const ADocument* m_pADoc = nullptr;
};
