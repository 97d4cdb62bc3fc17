// What the values of parameters are measured in, and which are allowed.
#pragma once

struct AllowedValues {
    enum Enum : int {
        Entered = 0,   // sizes, distances and ratings that are entered
        Offset = 1,    // offsets, elevations, factors and loads
        Computed = 2,  // computed lengths and areas, thickness, mains ratings
    };
};

struct DisplayUnitType {
    enum Enum : int {
        ControlSize = 2,                // sizes of connector controls
        WallLength = 3,                 // lengths given to a wall in a family
        HeatTransferCoefficient = 154,  // heat transfer coefficient
    };
};

struct ParamType {
    enum Enum : int {
        None = 0,         // no parameter type given
        FamilyType = 14,  // family type
    };
};

struct UnitSystem {
    enum Enum : int {
        Metric = 0,    // metric
        Imperial = 1,  // imperial
    };
};

struct UnitType {
    enum Enum : int {
        Length = 0,                // length
        Area = 1,                  // area
        Volume = 2,                // volume
        Angle = 3,                 // angle
        Number = 4,                // plain number, ratio or factor
        AirFlow = 15,              // air flow
        DuctSize = 16,             // duct dimension
        ElectricalCurrent = 19,    // electrical current
        ElectricalPotential = 20,  // electrical potential
        ElectricalPower = 24,      // electrical power
        ApparentPower = 34,        // apparent power
        PipeFlow = 37,             // pipe flow
        PipeFriction = 38,         // pipe friction
        Temperature = 40,          // temperature
        PipeVelocity = 41,         // pipe velocity
        PipeSize = 43,             // pipe dimension
        CableTrayRadius = 82,      // radius text of cable-tray fittings
        ConduitRadius = 83,        // radius text of conduit fittings
        DemandFactor = 86,         // electrical demand factor
    };
};
