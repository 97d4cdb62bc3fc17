// Enumerations for the analytical models of structural members.
#pragma once

struct AnalyticalCurveType {
    enum Enum : int {
        Shape = 0,  // everything except rigid links
        LinkAtStart = 1,
        LinkAtEnd = 2,
    };
};

struct AnalyticalDirection {
    enum Enum : int {
        Vertical = 0,      // vertical shift of a framing member; the only direction that a beam stores
        ColumnTop = 1,     // top of a column
        ColumnBottom = 2,  // bottom of a column
        Horizontal = 3,    // horizontal shift of a framing member
    };
};

struct AnalyticalElementSelector {
    enum Enum : int {
        WholeElement = 2,  // the only selector valid for projection types
    };
};

struct AnalyticalPlaneCode {
    enum Enum : int {
        SplitBaseExtension = -16,       // base extension of the upper half of a split column
        SplitTopExtension = -15,        // top extension of the lower half of a split column
        LocationCurveVertical = -14,    // location-curve plane, direction 0
        HorizontalShift1 = -13,         // shifted-curve plane, horizontal shift 1
        HorizontalShift2 = -12,         // shifted-curve plane, horizontal shift 2
        LocationCurveHorizontal = -11,  // location-curve plane, direction 3
        BeamOwn = -9,                   // a beam's own code, projection type 10
        ColumnBottomOwn = -8,           // a column bottom's own code, projection type 10
        ColumnTopOwn = -7,              // a column top's own code, projection type 10
        VerticalShift2 = -4,            // shifted-curve plane at the bottom
        NoShift = -3,                   // shifted-curve plane without shift
        VerticalShift1 = -2,            // shifted-curve plane at the top
        Unset = -1,                     // invalid id, projection type 5
    };
};

struct AnalyticalProjectionType {
    enum Enum : int {
        Top = 0,         // stored as plane code -2
        NoShift = 1,     // stored as plane code -3
        Bottom = 2,      // stored as plane code -4
        Unset = 5,       // stored as plane code -1
        NotStored = 6,   // no stored projection, or an unknown code
        DatumPlane = 8,  // a datum plane or sketch plane is stored
        Own = 10,        // stored as the direction's own code
    };
};

struct AnalyticalRigidLinksOption {
    enum Enum : int {
        Enabled = 0,     // rigid links on
        Disabled = 1,    // rigid links off
        FromColumn = 2,  // a beam takes the setting from its column
    };
};

struct RigidLinksOptions {
    enum Enum : int {
        Head = 1,  // rigid link at the start of the analytical curve
        Tail = 2,  // rigid link at the end
    };
};
