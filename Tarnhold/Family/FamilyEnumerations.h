// Kinds of families by host and placement, and the kinds of their references.
#pragma once

struct FamHost {
    enum FamilyHosts : int {
        None = 0,
        Wall = 1,
        ArcWall = 2,  // curved wall
        Roof = 3,
        Level = 4,  // placed between a base and a top level
        Floor = 5,
        Ceiling = 6,
        WorkPlane = 7,  // work plane or face
    };
};

struct FamilyHostingBehavior {
    enum Enum : int {
        None = 0,
        Wall = 1,
        Floor = 2,
        Ceiling = 3,
        Roof = 4,
        Face = 5,
    };
};

struct FamilyInstanceReferenceType {
    enum Enum : int {
        Left = 0,
        CenterLeftRight = 1,  // centre between left and right
        Right = 2,
        Front = 3,
        CenterFrontBack = 4,  // centre between front and back
        Back = 5,
        Bottom = 6,
        CenterElevation = 7,  // centre between bottom and top
        Top = 8,
        StrongReference = 9,
        WeakReference = 10,
        NotAReference = 11,
    };
};

struct FamilyPlacementType {
    enum Enum : int {
        OneLevelBased = 0,          // needs a level
        OneLevelBasedHosted = 1,    // needs a level and a host
        TwoLevelsBased = 2,         // needs a base and a top level
        ViewBased = 3,              // needs a view
        WorkPlaneBased = 4,         // needs a work plane
        CurveBased = 5,             // needs a line and a work plane
        CurveBasedDetail = 6,       // needs a line in a view
        CurveDrivenStructural = 7,  // needs a curve and a structural type
        Adaptive = 8,               // placed by its points
        Invalid = 9,                // can't be placed
    };
};

struct FamRegenLeniency {
    enum Enum : int {
        Default = 0,
        Strict = 1,
        Lenient = 2,  // for loading and in-place editing
    };
};
