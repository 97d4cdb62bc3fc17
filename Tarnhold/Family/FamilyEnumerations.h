// Kinds of family: by host, by placement, and what their references are.
#pragma once

struct FamHost {
    enum FamilyHosts : int {
        None = 0,       // no host
        Wall = 1,       // wall
        ArcWall = 2,    // curved wall
        Roof = 3,       // roof
        Level = 4,      // placed between a base and a top level
        Floor = 5,      // floor
        Ceiling = 6,    // ceiling
        WorkPlane = 7,  // work plane or face
    };
};

struct FamilyHostingBehavior {
    enum Enum : int {
        None = 0,     // no host kind of its own
        Wall = 1,     // hosted by walls
        Floor = 2,    // hosted by floors
        Ceiling = 3,  // hosted by ceilings
        Roof = 4,     // hosted by roofs
        Face = 5,     // hosted by faces
    };
};

struct FamilyInstanceReferenceType {
    enum Enum : int {
        Left = 0,             // left
        CenterLeftRight = 1,  // centre between left and right
        Right = 2,            // right
        Front = 3,            // front
        CenterFrontBack = 4,  // centre between front and back
        Back = 5,             // back
        Bottom = 6,           // bottom
        CenterElevation = 7,  // centre between bottom and top
        Top = 8,              // top
        StrongReference = 9,  // strong reference
        WeakReference = 10,   // weak reference
        NotAReference = 11,   // no reference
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
        Invalid = 9,                // nothing can be made
    };
};

struct FamRegenLeniency {
    enum Enum : int {
        Default = 0,  // default
        Strict = 1,   // strict
        Lenient = 2,  // lenient, while loading and editing in place
    };
};
