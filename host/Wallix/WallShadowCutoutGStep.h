// The mark that a cut in the neighbour leaves in a wall of an older document. Cuts reach neighbours by themselves
// today.
#pragma once

#include "Wallix/WallCutoutGStep.h"

class WallShadowCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallShadowCutoutGStep)
public:
    static bool hasShadowCutoutSteps(const Element* element, Arr<const WallShadowCutoutGStep*>* steps);

    ElementId getOtherWallId() const { return m_otherWallId; }
    int getOtherStepId() const { return m_otherStepId; }  // the one that cuts the other wall

protected:
    WallShadowCutoutGStep() = default;
    using WallCutoutGStepBase::WallCutoutGStepBase;

private:
    ElementId m_otherWallId;
    int m_otherStepId = -1;
};
