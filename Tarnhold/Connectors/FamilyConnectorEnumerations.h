// Categories of component behaviour, as far as connectors are concerned.
#pragma once

#include "TovelDB/Families/MEPBehaviorBits.h"

struct ConnectorLoadClass {
    enum Enum : int {
        Other = 1,       // any other category
        Lighting = 2,    // lighting fixtures and devices
        Mechanical = 3,  // mechanical equipment
    };
};

struct FamilySurfaceConnectorIndex {
    enum Enum : int {
        SurfaceConnectorBase = 1000,  // factor between a surface connector and its slaves
    };
};
