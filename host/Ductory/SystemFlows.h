// What flows through a system of ducts or pipes. A walk goes from its source through pipes and fittings as far as
// something is joined, and adds up at each connector what lies behind it. It costs as much as the system has pieces.
//
// In a ring nobody can tell how much goes which way: there the flow is 0. What leads to the ring, and what branches off
// from it, is known all the same.
//
// Of design options only one is built: they do not add up.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class HylSystem;

struct SystemFlows {
    bool hasSource = false;  // one that is a member of its system
    bool hasRing = false;
    double flow = 0.0;          // what all consumers take together
    double fixtureUnits = 0.0;  // of all that have such units instead
    Arr<ElementId> elements;    // that the system reaches, ascending
};

// Puts the results into the connectors. Elements that the system has reached before, and no longer does, lose theirs.
SystemFlows updateSystemFlows(const HylSystem& system, const Arr<ElementId>& formerElements);
