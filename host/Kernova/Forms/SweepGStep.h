// Creates the solid of a form from its solved sketch.
#pragma once
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class GenSweep;

class SweepGStep : public GeomStep {
    A_CLASS(SweepGStep)
public:
    explicit SweepGStep(GenSweep* form);

    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    SweepGStep() = default;
};
