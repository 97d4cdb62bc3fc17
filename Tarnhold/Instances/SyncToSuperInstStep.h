// Keeps one aspect of a part in step with the type of its outer instance: its type, flips, values, references, curve or
// geometry steps. The atom determines which.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;

class SyncToSuperInstStep : public RegenStep {
public:
    explicit SyncToSuperInstStep(const Atom& atom) : RegenStep(atom) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// Whether a part already matches its outer instance. Returns false for parts that depend on more than position, type
// and values; these are checked aspect by aspect.
bool isInStepWithSuperInst(const FamilyInstance& part);
