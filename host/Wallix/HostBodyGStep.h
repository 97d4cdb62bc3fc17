// Makes the solid of a wall from its curve, its type and its levels, before anything joins or cuts it.
#pragma once

#include "TovelDB/GeomStep.h"

class VWall;

class WallBodyGStep : public GeomStep {
    A_CLASS(WallBodyGStep)
public:
    explicit WallBodyGStep(VWall* wall);

    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

    // The kind of history that the hidden sides have; then the side. Sweeps have the kinds from 201 on.
    static constexpr int UncutSide = 211;

private:
    WallBodyGStep() = default;
};
