// Creates the solid of a wall, floor or roof, before joins and cuts.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class HostObj;

class HostBodyGStep : public GeomStep {
    A_CLASS(HostBodyGStep)
public:
    explicit HostBodyGStep(HostObj* host);

    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

    // The history kind of a wall's hidden sides, followed by the side. Sweeps use the kinds from 201 on.
    static constexpr int kUncutSide = 211;

private:
    HostBodyGStep() = default;
};
