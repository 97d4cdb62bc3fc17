// Marks a wall in an older document that is cut by an insert in its neighbour. Now, cuts affect neighbours
// automatically.
#pragma once

#include "Wallix/WallCutoutGStep.h"

class WallShadowCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallShadowCutoutGStep)
public:
    static bool hasShadowCutoutSteps(const Element* element, Arr<const WallShadowCutoutGStep*>* steps);

    ElementId getOtherWallId() const { return m_otherWallId; }
    int getOtherStepId() const { return m_otherStepId; }  // the step that cuts the other wall

protected:
    WallShadowCutoutGStep() = default;
    using WallCutoutGStepBase::WallCutoutGStepBase;

private:
    ElementId m_otherWallId;
    int m_otherStepId = -1;
};
