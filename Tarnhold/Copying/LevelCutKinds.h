// Determines which kind of elements was cut, and their reference height. Both functions are read-only.
#pragma once

#include "Copying/LevelBasedCutEnv.h"

CutKind::Enum findCutKind(ADocument* doc, const ElementCutting& cutting, CuttingEnvOptionsOut* messages);

// The lowest level with one of the copies, otherwise that of the lowest horizontal work plane, otherwise the lowest of
// all.
double computeSourceElevation(ADocument* doc, const ElementCutting& cutting, const LevelCutLevelInfoSet& levels);
