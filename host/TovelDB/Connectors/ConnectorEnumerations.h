// What connectors of ducts, pipes, wires and trays are, and what flows through them.
#pragma once

struct ConnectorDomainType {
    enum Enum : int {
        Undefined = 0,         // no domain
        Hvac = 1,              // ducts
        Electrical = 2,        // electrical
        Piping = 3,            // pipes
        CableTrayConduit = 4,  // cable tray and conduit
    };
};

struct ConnectorGenderType {
    enum Enum : int {
        Undefined = 0,  // no gender stored
        Kind1 = 1,      // gender that lets an attached union be deleted when both ends have it
    };
};

struct ConnectorJointType {
    enum Enum : int {
        Undefined = 0,  // no joint type stored
    };
};

struct ConnectorProfileType {
    enum Enum : int {
        Unknown = -1,     // connector without data
        Round = 0,        // round
        Rectangular = 1,  // rectangular
        Oval = 2,         // oval
    };
};

struct ConnectorType {
    enum Enum : int {
        None = 0,            // no type bits
        End = 1,             // connector at a point
        Curve = 2,           // connection along a duct or pipe
        Logical = 4,         // membership in a system
        Excluded = 8,        // rules out takeoff placement and reconnecting
        SurfaceSlave = 16,   // slave on a surface connector
        MaskPhysical = 19,   // mask: 1, 2 and 16
        MaskRemaining = 30,  // mask: 2, 4, 8 and 16
        Surface = 32,        // surface connector of a family, master of its slaves
        MaskFamily = 49,     // mask: 1, 16 and 32
        MaskAll = 16777215,  // mask: every type
    };
};

struct FlowDirectionType {
    enum Enum : int {
        Bidirectional = 0,  // both ways
        In = 1,             // in
        Out = 2,            // out
    };
};

struct LoadConfiguration {
    enum Enum : int {
        Calculated = 0,  // calculated
        Preset = 1,      // preset
        System = 2,      // taken from the system
        Demand = 3,      // demand in fixture units
    };
};

struct SystemClassification {
    enum Enum : int {
        Undefined = 0,                 // undefined
        SupplyAir = 1,                 // supply air
        ReturnAir = 2,                 // return air
        ExhaustAir = 3,                // exhaust air
        OtherAir = 4,                  // other air
        Data = 5,                      // data circuit
        Power = 6,                     // power circuit
        SupplyHydronic = 7,            // supply hydronic
        ReturnHydronic = 8,            // return hydronic
        Telephone = 9,                 // telephone
        Security = 10,                 // security
        FireAlarm = 11,                // fire alarm
        NurseCall = 12,                // nurse call
        Controls = 13,                 // controls
        Communication = 14,            // communication
        CondensateDrain = 15,          // condensate drain
        Sanitary = 16,                 // sanitary
        Vent = 17,                     // vent
        Storm = 18,                    // storm
        DomesticWaterDhw = 19,         // domestic water, DHW
        DomesticWaterChw = 20,         // domestic water, CHW
        Recirculation = 21,            // recirculation
        OtherPipe = 22,                // other pipe
        FireProtectionWet = 23,        // wet sprinkler piping
        FireProtectionDry = 24,        // dry sprinkler piping
        FireProtectionPreaction = 25,  // preaction sprinkler piping
        FireProtectionOther = 26,      // other sprinkler piping
        Switch = 27,                   // lights and their switch
        Fitting = 28,                  // fitting, read as undefined
        Global = 29,                   // global, read as undefined
        PowerBalanced = 30,            // balanced power, read as power
        PowerUnbalanced = 31,          // unbalanced power, read as power
        CableTrayConduit = 32,         // cable tray and conduit
    };
};
