// The placement of framing and columns along their driving curve.
#pragma once

struct BeamHJustification {
    enum Enum : int {
        Origin = 0,  // location line through the family origin
        Right = 1,
        Left = 2,
    };
};

struct BeamOrientation {
    enum Enum : int {
        Flush = 0,
        Horizontal = 1,
    };
};

struct BeamVJustification {
    enum Enum : int {
        Top = 0,
        Center = 1,
        Bottom = 2,
        Other = 3,  // top, with the instance's elevation as an additional offset
        Origin = 4,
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
        Minimum = 0,   // lowest intersection of column and target
        Midpoint = 1,  // intersection with the column's centre line
        Maximum = 2,   // highest intersection of column and target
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
        CT_Vertical = 0,
        CT_AngleDriven = 1,     // slanted, keeps its angle when an end moves
        CT_EndPointDriven = 2,  // slanted, ends move independently
    };
};
