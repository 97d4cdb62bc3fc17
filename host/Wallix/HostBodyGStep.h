// Makes the solid of a wall, a floor or a roof, before anything joins or cuts it.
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

    // The kind of history that the hidden sides of a wall have; then the side. Sweeps have the kinds from 201 on.
    static constexpr int kUncutSide = 211;

private:
    HostBodyGStep() = default;
};
