// What kinds of component a family makes, as far as the host asks.
#pragma once

struct InvalidReportingStateChange {
    enum Enum : int {
        UsedInFormula = 5,           // the parameter is used in a formula
        AssociatedWithProperty = 6,  // the parameter is associated with an element property
        OutsideFamily = 7,           // dimension and elements do not all belong to the family
    };
};

struct PartType {
    enum Enum : int {
        None = -1,             // no family
        Elbow = 5,             // elbow
        Tee = 6,               // tee
        Cross = 8,             // cross
        PresetFlow = 9,        // instance whose flow counts as preset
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
        Any = 0,        // no particular usage
        Division1 = 1,  // the second kind of profiles that divide volumes
        Usage2 = 2,
        Usage3 = 3,
        Usage4 = 4,
        Usage5 = 5,
        OneLoop6 = 6,  // swept along something that takes one closed loop
        OneLoop7 = 7,  // the same
        Usage8 = 8,
        Usage9 = 9,
        Usage10 = 10,
        OneLoop11 = 11,  // the same
        OneLoop12 = 12,  // the same
    };
};

struct RenderModelType {
    enum Enum : int {
        Unconverted = 0,         // file name could not be converted; older families end as 3
        PlantByName = 1,         // plant by name and trim height, becomes 3
        FileWithProperties = 2,  // render file with properties, becomes 4 or 0
        PlantHeight = 3,         // scaled by the plant height
        RenderFile = 4,          // converted render file, not scaled
    };
};

struct RoundConnectorDimensionType {
    enum Enum : int {
        Radius = 0,    // round connectors measured by radius
        Diameter = 1,  // round connectors measured by diameter
    };
};

struct StructuralInstanceUsage {
    enum Enum : int {
        Undefined = 0,    // refused by the setter unless the instance is a dummy
        Column = 2,       // column, or a structural wall as support
        Rank3 = 3,        // framing that rests on supports of rank 2
        Rank4 = 4,        // framing that rests on rank 3
        Rank5 = 5,        // framing that rests on rank 4 or higher
        Other = 6,        // anything else, or no usage can be worked out
        Brace = 7,        // brace
        Dominant = 8,     // framing usage that dominates ranks 2 to 5
        BraceOther = 9,   // further usage kept by braces
        Unset = 10,       // refused by the setter unless the instance is a dummy
        TrussBeam = 11,   // shown by beams that are truss members
        TrussBrace = 12,  // shown by braces that are truss members
    };
};

struct StructuralMaterialType {
    enum Enum : int {
        Undefined = 0,  // no material of its own
        Material1 = 1,  // further material with parameter sets of its own
        Concrete = 2,   // concrete
        Wood = 3,       // wood
        Material4 = 4,  // further material with parameter sets of its own
        Material5 = 5,  // further material with parameter sets of its own
        Material6 = 6,  // further material with parameter sets of its own
        Material7 = 7,  // further material with parameter sets of its own
    };
};

struct StructuralSectionShape {
    enum Enum : int {
        Invalid = -1,  // the family cannot have a structural section
        Other = 0,     // a section of any shape
    };
};

struct StructuralType {
    enum Enum : int {
        NonStructural = 0,   // no structural type
        Beam = 1,            // beam
        Brace = 2,           // brace
        Column = 3,          // structural column
        Footing = 4,         // structural foundation
        UnknownFraming = 5,  // may be stored, never derived
    };
};
