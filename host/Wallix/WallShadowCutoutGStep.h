// The mark that a cut in the neighbour leaves in a wall of an older document. Cuts reach neighbours by themselves
// today: the class is only known by its kind.
#pragma once

#include "Wallix/WallCutoutGStep.h"

class WallShadowCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallShadowCutoutGStep)
public:
    static bool hasShadowCutoutSteps(const Element*, Arr<const WallShadowCutoutGStep*>* /*steps*/) { return false; }

protected:
    using WallCutoutGStepBase::WallCutoutGStepBase;
};
