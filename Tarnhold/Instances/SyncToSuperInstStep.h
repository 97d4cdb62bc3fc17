// Keeps one aspect of a part as the type of its outer instance says: its type, flips, values, references, curve or
// geometry steps. The atom says which.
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

// Whether the component around it leaves the part as it is. False also for those that follow more than a place, a type
// and values: they are asked aspect by aspect.
bool isInStepWithSuperInst(const FamilyInstance& part);
