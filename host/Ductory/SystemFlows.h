// Computes the flows in a system of ducts or pipes. The system is traversed from its source through all connected pipes
// and fittings, and at each connector the consumption behind it is added up. The cost is proportional to the number of
// elements.
//
// In a loop, the distribution of the flow is unknown, so it is 0 there. Flows to the loop, and in branches from it, are
// still computed.
//
// Only one design option of each set is built, so flows of different options are not added up.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class HylSystem;

struct SystemFlows {
    bool hasSource = false;  // the source must be a member of the system
    bool hasRing = false;
    double flow = 0.0;          // total of all consumers
    double fixtureUnits = 0.0;  // total of all consumers with fixture units
    Arr<ElementId> elements;    // reached by the system, in ascending order
};

// Writes the results to the connectors, and removes the flows of elements that the system no longer reaches.
SystemFlows updateSystemFlows(const HylSystem& system, const Arr<ElementId>& formerElements);
