// Warns about parameters that a new version of a family no longer provides, if anything in the document uses them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Family;

struct LostParameters {
    kvo::Set<ElementId> missing{};     // the new version lacks them, or has them under another name
    kvo::Set<ElementId> nowOfTypes{};  // components can no longer have their own values
    bool keepsTypeValues = false;      // otherwise, types take the values of the new version anyway
};

// Call this while types and components still belong to the version that is being replaced.
void warnOfLostParameters(const Family& replaced, const LostParameters& lost);
