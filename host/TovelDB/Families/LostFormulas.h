// Warns about formulas that are removed together with a parameter that they use.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyBase;

// Call this before the parameters are removed. The others keep the last result of their formula.
void warnAboutLostFormulas(const FamilyBase& family, const kvo::Closure1<ElementId, bool>& isRemoved);
