// Stays while an instance is built from a type that does not fit its host, its references or its values, because its
// family makes no other one. The user is offered a family of its own for it.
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
