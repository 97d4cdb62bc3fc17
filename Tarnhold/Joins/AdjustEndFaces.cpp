/*
 * Turns down each request to replace a reference and changes nothing.
 */
#include "Joins/AdjustEndGStep.h"

bool AdjustEndGStep::replaceRef(int, int*, ElementId*) const { return false; }
