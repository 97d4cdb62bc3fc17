// What kind of elements was copied, and from what height they are measured. Both only read.
#pragma once

#include "Copying/LevelBasedCutEnv.h"

CutKind::Enum findCutKind(ADocument* doc, const ElementCutting& cutting, CuttingEnvOptionsOut* messages);

// The lowest level on which one of the copies stands; else that of the lowest level work plane, else the lowest of all.
double computeSourceElevation(ADocument* doc, const ElementCutting& cutting, const LevelCutLevelInfoSet& levels);
