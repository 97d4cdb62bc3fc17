// Kinds of families and components that the host distinguishes.
#pragma once

struct InvalidReportingStateChange {
    enum Enum : int {
        UsedInFormula = 5,
        AssociatedWithProperty = 6,
        OutsideFamily = 7,  // the dimension or its elements don't belong to the family
    };
};

struct PartType {
    enum Enum : int {
        None = -1,  // not from a family
        Elbow = 5,
        Tee = 6,
        Cross = 8,
        PresetFlow = 9,        // its flow counts as preset
        Panel14 = 14,          // electrical equipment with panel loads
        Panel15 = 15,          // electrical equipment with panel loads
        Panel16 = 16,          // electrical equipment with panel loads
        NotABend34 = 34,       // tray or conduit fitting that is never a bend
        RadiusFitting35 = 35,  // fitting with a radius control
        RadiusFitting36 = 36,  // fitting with a radius control
        RadiusFitting43 = 43,  // fitting with a radius control
        RadiusFitting44 = 44,  // fitting with a radius control
    };
};

struct ProfileFamilyUsage {
    enum Enum : int {
        Any = 0,
        Division1 = 1,  // second kind of profile that divides volumes
        Usage2 = 2,
        Usage3 = 3,
        Usage4 = 4,
        Usage5 = 5,
        OneLoop6 = 6,  // for sweeps that need a single closed loop
        OneLoop7 = 7,  // like OneLoop6
        Usage8 = 8,
        Usage9 = 9,
        Usage10 = 10,
        OneLoop11 = 11,  // like OneLoop6
        OneLoop12 = 12,  // like OneLoop6
    };
};

struct RenderModelType {
    enum Enum : int {
        Unconverted = 0,         // the file name couldn't be converted; older families end up as 3
        PlantByName = 1,         // plant by name and trim height, converted to 3
        FileWithProperties = 2,  // render file with properties, converted to 4 or 0
        PlantHeight = 3,         // scaled by the plant height
        RenderFile = 4,          // converted render file, not scaled
    };
};

struct RoundConnectorDimensionType {
    enum Enum : int {
        Radius = 0,
        Diameter = 1,
    };
};

struct StructuralInstanceUsage {
    enum Enum : int {
        Undefined = 0,  // setter rejects it unless the instance is a dummy
        Column = 2,     // column, or supporting structural wall
        Rank3 = 3,      // framing supported by rank 2
        Rank4 = 4,      // framing supported by rank 3
        Rank5 = 5,      // framing supported by rank 4 or higher
        Other = 6,      // anything else, or undetermined
        Brace = 7,
        Dominant = 8,     // overrides ranks 2 to 5
        BraceOther = 9,   // another usage that braces keep
        Unset = 10,       // setter rejects it unless the instance is a dummy
        TrussBeam = 11,   // displayed for beams in trusses
        TrussBrace = 12,  // displayed for braces in trusses
    };
};

struct StructuralMaterialType {
    enum Enum : int {
        Undefined = 0,  // no material
        Material1 = 1,  // another material with its own parameter sets
        Concrete = 2,
        Wood = 3,
        Material4 = 4,  // another material with its own parameter sets
        Material5 = 5,  // another material with its own parameter sets
        Material6 = 6,  // another material with its own parameter sets
        Material7 = 7,  // another material with its own parameter sets
    };
};

struct StructuralSectionShape {
    enum Enum : int {
        Invalid = -1,  // the family can't have a structural section
        Other = 0,     // any other shape
    };
};

struct StructuralType {
    enum Enum : int {
        NonStructural = 0,
        Beam = 1,
        Brace = 2,
        Column = 3,
        Footing = 4,         // structural foundation
        UnknownFraming = 5,  // may be stored, but is never derived
    };
};
