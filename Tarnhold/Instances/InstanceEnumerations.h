// Enumerations used by FamilyInstance. Some belong to the subjects of later folders, which headers here can't include.
#pragma once

struct FamInstBaseOrTop {
    enum Enum : int {
        Base = 0,
        Top = 1,
    };
};

struct HylEnums {
    enum MEPInstanceToMatchMaker : int {
        Space = 0,  // space tracking
        Room = 1,   // room tracking
    };
};

struct LocationLineOffsetType {
    enum Enum : int {
        Disabled = 0,
        Local = 1,       // in the member's own end frame
        JoinedElem = 2,  // in the frame of the joined element
        Global = 3,      // in project coordinates
    };
};

struct OffsetYReferenceType {
    enum Enum : int {
        Disabled = 0,
        Left = 1,    // left line of the joined section
        Center = 2,  // centre line
        Right = 3,   // right line
        Max = 4,     // end marker that passes argument checks
    };
};

struct OffsetZReferenceType {
    enum Enum : int {
        Disabled = 0,
        Top = 1,     // top line of the joined section
        Center = 2,  // centre line
        Bottom = 3,  // bottom line
        Max = 4,     // end marker that passes argument checks
    };
};

struct RoomRelationType {
    enum Enum : int {
        Containing = 0,  // room that contains the instance
        Side1 = 1,       // first room beside a door or window
        Side2 = 2,       // second room beside a door or window
    };
};

struct StructuralFramingJoinStatus {
    enum Enum : int {
        BothJoinsEnabled = 0,     // joins allowed at both ends
        NotBothJoinsEnabled = 1,  // joins disallowed at an end
    };
};

struct YJustification {
    enum Enum : int {
        Left = 0,
        Center = 1,
        Origin = 2,  // family origin
        Right = 3,
    };
};

struct YZJustificationOption {
    enum Enum : int {
        Uniform = 0,      // both ends follow the start
        Independent = 1,  // each end has its own value
    };
};

struct ZJustification {
    enum Enum : int {
        Top = 0,
        Center = 1,
        Origin = 2,  // family origin
        Bottom = 3,
    };
};
