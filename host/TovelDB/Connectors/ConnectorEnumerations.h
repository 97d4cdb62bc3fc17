// Types and domains of connectors, and what flows through them.
#pragma once

struct ConnectorDomainType {
    enum Enum : int {
        Undefined = 0,
        Hvac = 1,  // ducts
        Electrical = 2,
        Piping = 3,            // pipes
        CableTrayConduit = 4,  // cable tray and conduit
    };
};

struct ConnectorGenderType {
    enum Enum : int {
        Undefined = 0,  // not stored
        Kind1 = 1,      // an attached union is deleted if both ends have this gender
    };
};

struct ConnectorJointType {
    enum Enum : int {
        Undefined = 0,  // not stored
    };
};

struct ConnectorProfileType {
    enum Enum : int {
        Unknown = -1,  // connector without data
        Round = 0,
        Rectangular = 1,
        Oval = 2,
    };
};

struct ConnectorType {
    enum Enum : int {
        None = 0,
        End = 1,             // at a point
        Curve = 2,           // along a duct or pipe
        Logical = 4,         // membership in a system
        Excluded = 8,        // excluded from takeoff placement and reconnecting
        SurfaceSlave = 16,   // slave of a surface connector
        MaskPhysical = 19,   // 1, 2 and 16
        MaskRemaining = 30,  // 2, 4, 8 and 16
        Surface = 32,        // surface connector of a family, master of its slaves
        MaskFamily = 49,     // 1, 16 and 32
        MaskAll = 16777215,
    };
};

struct FlowDirectionType {
    enum Enum : int {
        Bidirectional = 0,
        In = 1,
        Out = 2,
    };
};

struct LoadConfiguration {
    enum Enum : int {
        Calculated = 0,
        Preset = 1,
        System = 2,  // taken from the system
        Demand = 3,  // in fixture units
    };
};

struct SystemClassification {
    enum Enum : int {
        Undefined = 0,
        SupplyAir = 1,
        ReturnAir = 2,
        ExhaustAir = 3,
        OtherAir = 4,
        Data = 5,   // data circuit
        Power = 6,  // power circuit
        SupplyHydronic = 7,
        ReturnHydronic = 8,
        Telephone = 9,
        Security = 10,
        FireAlarm = 11,
        NurseCall = 12,
        Controls = 13,
        Communication = 14,
        CondensateDrain = 15,
        Sanitary = 16,
        Vent = 17,
        Storm = 18,
        DomesticWaterDhw = 19,  // domestic hot water
        DomesticWaterChw = 20,  // domestic cold water
        Recirculation = 21,
        OtherPipe = 22,
        FireProtectionWet = 23,  // sprinkler piping, as are the next three
        FireProtectionDry = 24,
        FireProtectionPreaction = 25,
        FireProtectionOther = 26,
        Switch = 27,           // lights and their switch
        Fitting = 28,          // read as undefined
        Global = 29,           // read as undefined
        PowerBalanced = 30,    // read as power
        PowerUnbalanced = 31,  // read as power
        CableTrayConduit = 32,
    };
};
