// Warns that a family contains sketches too large for automatic dimensions.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

class SketchTooBigWarning : public BasicWarning {
    A_CLASS(SketchTooBigWarning)
public:
    explicit SketchTooBigWarning(ElementId familyId = ElementId())
        : BasicWarning(PostedWarningType::SketchTooBig, familyId) {}
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override { return new SketchTooBigWarning(getElementId()); }
};
