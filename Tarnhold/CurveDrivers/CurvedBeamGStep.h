// Keeps the spline of a bent beam on the ends of its driving curve. Beams along arcs have one too, which finds nothing
// to do.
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

// Asks for the step of a bent beam that has none. It can't be added while the beam is regenerated.
void requestCurvedBeamStep(const FamilyInstance& instance);
// Appends the atom of the step, if there is one.
void addCurvedBeamStepAtom(const FamilyInstance& instance, Arr<Atom>* atoms);
