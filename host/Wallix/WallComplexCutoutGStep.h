// The step by which a void cut its host in older documents. WallCutoutGStep does both kinds of cuts today.
#pragma once

#include "Wallix/WallCutoutGStep.h"

class WallComplexCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallComplexCutoutGStep)
public:
    bool keepsFaces() const { return m_keepsFaces; }  // the faces of the void were distinguished

private:
    WallComplexCutoutGStep() = default;

    bool m_keepsFaces = true;
};
