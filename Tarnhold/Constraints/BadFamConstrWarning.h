// Reminds the user of a dimension that contradicts the other constraints of its family. Posted only for those found
// while a document is loaded; one that an edit brings about is a failure at once.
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

// The failure that says that the segment contradicts the others, with its resolution. Null when the dimension is gone.
FailureMessage* createOverconstraintFailure(const ControlledConstDocAccess& doc, ElementId dimensionId, int segment);
