// Warns of a dimension that contradicts the other constraints of its family. Only posted while a document is loaded; a
// contradiction caused by an edit is an immediate failure.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

class BadFamConstrWarning : public PostedWarning {
    A_CLASS(BadFamConstrWarning)
public:
    BadFamConstrWarning() = default;
    BadFamConstrWarning(ElementId dimensionId, int segment) : m_dimId(dimensionId), m_segIdx(segment) {}

    int getWarningType() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    void elemsPosted(kvo::Set<ElementId>* elements) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;

private:
    ElementId m_dimId;
    int m_segIdx = -1;  // -k: the equality of segments k-1 and k
};

// The failure for a segment that contradicts other constraints, with its resolution. Null if the dimension no longer
// exists.
FailureMessage* createOverconstraintFailure(const ControlledConstDocAccess& doc, ElementId dimensionId, int segment);
