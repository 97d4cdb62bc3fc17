// How framing and columns lie along their driving curve.
#pragma once

struct BeamHJustification {
    enum Enum : int {
        Origin = 0,  // location line through the family origin
        Right = 1,   // right side
        Left = 2,    // left side
    };
};

struct BeamOrientation {
    enum Enum : int {
        Flush = 0,       // flush
        Horizontal = 1,  // horizontal
    };
};

struct BeamVJustification {
    enum Enum : int {
        Top = 0,     // top
        Center = 1,  // centre
        Bottom = 2,  // bottom
        Other = 3,   // top with the instance's elevation as further offset
        Origin = 4,  // family origin
    };
};

struct ColumnAttachmentCutStyle {
    enum Enum : int {
        CutColumn = 0,  // the target cuts the column
        CutTarget = 1,  // the column cuts the target
        None = 2,       // no cut
    };
};

struct ColumnAttachmentJustification {
    enum Enum : int {
        Minimum = 0,   // lowest meeting of column and target
        Midpoint = 1,  // middle of the column
        Maximum = 2,   // highest meeting of column and target
        Tangent = 3,   // tangent to the target
    };
};

struct SCEndGeometryAlignment {
    enum Enum : int {
        Top = 0,           // top of the beam
        Center = 1,        // centre of the beam
        Bottom = 2,        // bottom of the beam
        LocationLine = 3,  // location line of the beam
    };
};

struct SlantedOrVericalColumnType {
    enum Enum : int {
        CT_Vertical = 0,        // vertical column
        CT_AngleDriven = 1,     // slanted, keeps its angle when an end moves
        CT_EndPointDriven = 2,  // slanted, ends move independently
    };
};
