// Ends of driving curves, offsets from the curve to a face, and kinds of joins.
#pragma once

struct AutoJoinId {
    enum Enum : int {
        CurveDriven0 = 0,  // join of curve-driven instances
        CurveDriven1 = 1,  // join of curve-driven instances
        CurveDriven2 = 2,  // join of curve-driven instances
        Structural3 = 3,   // join of structural instances
        Structural4 = 4,   // join of structural instances
        Structural5 = 5,   // join of structural instances
    };
};

struct HCurveShiftDir {
    enum Enum : int {
        None = 0,   // no shift
        Side1 = 1,  // face named by horizontal justification 1
        Side2 = 2,  // face named by horizontal justification 2
    };
};

struct ProfilePosOnCurveDriver {
    enum Enum : int {
        None = -1,    // none given
        Default = 0,  // asked by the curved end extension
    };
};

struct VCurveShiftDir {
    enum Enum : int {
        None = 0,    // no shift
        Top = 1,     // to the top
        Bottom = 2,  // to the bottom
    };
};
