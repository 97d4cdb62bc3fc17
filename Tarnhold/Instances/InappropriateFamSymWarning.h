// Shown while the type of an instance doesn't fit its host, references or values and the family can't produce one that
// does. Offers to give the instance a family of its own.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

class InappropriateFamSymWarning : public PostedWarning {
    A_CLASS(InappropriateFamSymWarning)
public:
    InappropriateFamSymWarning() = default;
    explicit InappropriateFamSymWarning(ElementId instance) : m_instId(instance) {}

    int getWarningType() const override { return PostedWarningType::InappropriateType; }
    void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const override {
        parents->insert(m_instId);
    }
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override { return new InappropriateFamSymWarning(m_instId); }

private:
    ElementId m_instId;
};
