// Properties of hosts and kinds of cuts in them.
#pragma once

struct CurtainStaffKind {
    enum Enum : int {
        Mullion = 0,  // mullion types other than corner mullions
        Kind1 = 1,    // the other kind defined by the curtain grid module
    };
};

struct HostElementQuestion {
    enum Enum : int {
        HostObject = 0,              // is a host object
        HostObjectToo = 1,           // is a host object
        HostWithoutCurtainGrid = 2,  // host object other than a wall with a curtain grid
        Infill = 3,                  // is an infill
        Panel = 4,                   // is a host panel
        SubWall = 5,                 // is a sub-wall of a stacked wall
        StackedWall = 6,             // is a stacked wall
        CurtainWall = 7,             // is a wall of a curtain-wall type
    };
};

struct InsertHeightCondition {
    enum Enum : int {
        Kind0 = 0,  // first result of the insert height search
        Kind1 = 1,  // second result of the insert height search
    };
};

struct WallClosure {
    enum Enum : int {
        ByHost = 0,    // by host
        Neither = 1,   // neither side
        Interior = 2,  // interior side only
        Exterior = 3,  // exterior side only
        Both = 4,      // both sides
    };
};
