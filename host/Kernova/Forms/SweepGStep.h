// Makes the solid of a form from the result of its sketch.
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
