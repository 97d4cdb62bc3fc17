// The steps that tie the ends of framing to what they meet.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"

// How far the solid stays back from an end of its curve. The type of the member follows it.
class StructSetBackStep : public RegenStep {
public:
    StructSetBackStep(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    int getEnd() const;
};
