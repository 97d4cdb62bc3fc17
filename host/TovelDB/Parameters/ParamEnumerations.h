// Units and allowed ranges of parameter values.
#pragma once

struct AllowedValues {
    enum Enum : int {
        Entered = 0,   // sizes, distances and ratings entered by users
        Offset = 1,    // offsets, elevations, factors and loads
        Computed = 2,  // computed lengths and areas, thickness, mains ratings
    };
};

struct DisplayUnitType {
    enum Enum : int {
        ControlSize = 2,  // sizes of connector controls
        WallLength = 3,   // lengths given to a wall in a family
        HeatTransferCoefficient = 154,
    };
};

struct ParamType {
    enum Enum : int {
        None = 0,
        FamilyType = 14,
    };
};

struct UnitSystem {
    enum Enum : int {
        Metric = 0,
        Imperial = 1,
    };
};

struct UnitType {
    enum Enum : int {
        Length = 0,
        Area = 1,
        Volume = 2,
        Angle = 3,
        Number = 4,  // plain number, ratio or factor
        AirFlow = 15,
        DuctSize = 16,
        ElectricalCurrent = 19,
        ElectricalPotential = 20,
        ElectricalPower = 24,
        ApparentPower = 34,
        PipeFlow = 37,
        PipeFriction = 38,
        Temperature = 40,
        PipeVelocity = 41,
        PipeSize = 43,
        CableTrayRadius = 82,  // in texts of cable tray fittings
        ConduitRadius = 83,    // in texts of conduit fittings
        DemandFactor = 86,     // electrical
    };
};
