// The step with which voids cut hosts in older documents. Now, WallCutoutGStep handles all cuts.
#pragma once

#include "Wallix/WallCutoutGStep.h"

class WallComplexCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallComplexCutoutGStep)
public:
    bool keepsFaces() const { return m_keepsFaces; }  // whether the faces of the void were distinguished

private:
    WallComplexCutoutGStep() = default;

    bool m_keepsFaces = true;
};
