// Enumerations stored as parameter values.
#pragma once

struct FittingLossMethod {
    enum Enum : int {
        None = 0,
        Table = 1,         // loss table of pipe fittings
        KFactor = 2,       // K factor of pipe fittings
        PressureDrop = 4,  // pressure drop given
        Coefficient = 6,   // loss coefficient of duct fittings
        Forbidden = 101,   // not permitted for connectors
    };
};

struct FunctionParamValue {
    enum Enum : int {
        Interior = 0,  // default
        Exterior = 1,
    };
};

struct ParamSetType {
    enum Enum : int {
        FamilyInstance = 5,  // parameter set of a category, structural type and material
    };
};
