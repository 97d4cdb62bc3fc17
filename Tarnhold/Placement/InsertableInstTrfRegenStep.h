// Keeps the transform of an instance up to date.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;
class FamilySymbol;

class InsertableInstTrfRegenStep : public RegenStep {
public:
    explicit InsertableInstTrfRegenStep(ElementId instance) : RegenStep(AtomType::InstanceTransform, instance) {}

    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// How much higher the component is in its wall than it would be with the other type. 0 if it isn't in a wall.
double getRiseInWall(const FamilyInstance& instance, const FamilySymbol& otherType);
