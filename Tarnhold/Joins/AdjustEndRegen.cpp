#include "Joins/AdjustEndGStep.h"

// The end stays as the driver of the member has cut it back.
Err AdjustEndGStep::regen(Element*) { return Err_Success; }
