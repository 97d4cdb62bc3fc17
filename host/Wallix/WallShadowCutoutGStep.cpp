#include "Wallix/WallShadowCutoutGStep.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(WallShadowCutoutGStep, WallCutoutGStepBase, A_KIND_ONLY)
