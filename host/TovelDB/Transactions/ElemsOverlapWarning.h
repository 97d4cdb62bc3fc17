// Warns that elements overlap.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

class ElemsOverlapWarning : public PostedWarning {
    A_CLASS(ElemsOverlapWarning)
public:
    // The struct scopes the enumerators, which still convert to int like those of a plain enum.
    struct Kind {
        enum Enum : int { SameInstances = 7 };  // of the same type, in the same place
    };

    ElemsOverlapWarning(Kind::Enum kind, const kvo::Set<ElementId>& elements) : m_kind(kind), m_elements(elements) {}
    Kind::Enum getKind() const { return m_kind; }

    // PostedWarning
    int getWarningType() const override { return PostedWarningType::ElemsOverlap; }
    void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override { return nullptr; }
    // Passes on both fields. A field added later must also be passed here, and be compared in
    // internalCompare if it distinguishes two warnings.
    PostedWarning* internalCopy() const override { return new ElemsOverlapWarning(m_kind, m_elements); }

private:
    Kind::Enum m_kind;
    // Held by value, so a copy of the warning has its own set of ids.
    kvo::Set<ElementId> m_elements;
};
