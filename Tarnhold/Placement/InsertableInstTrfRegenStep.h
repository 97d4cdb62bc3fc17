// Keeps the transform of an instance up to date.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// Ties one instance to its `InstanceTransform` atom, declares what must be regenerated before it,
// and recomputes the transform.
class InsertableInstTrfRegenStep : public RegenStep {
public:
    explicit InsertableInstTrfRegenStep(ElementId instance) : RegenStep(AtomType::InstanceTransform, instance) {}

    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    // `executeOrGetParents` itself reports when nothing has changed, so touching isn't the
    // criterion.
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};
