// Keeps the spline of a curved beam on the ends of its driving curve. Arc beams have this step, too, but it does
// nothing for them.
#pragma once

#include "TovelDB/Regeneration/GeomStep.h"

class FamilyInstance;

class CurvedBeamGStep : public GeomStep {
    A_CLASS(CurvedBeamGStep)
public:
    explicit CurvedBeamGStep(Element* member) : GeomStep(member) {}

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* member) override;
    void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const override;

private:
    CurvedBeamGStep() = default;
};

// Adds the step to a curved beam that lacks it, after the regeneration.
void requestCurvedBeamStep(const FamilyInstance& instance);
// Appends the atom of the step, if it exists.
void addCurvedBeamStepAtom(const FamilyInstance& instance, Arr<Atom>* atoms);
