// Enumerations of the geometry and graphics libraries. Their values are stored in files or used by other code, so never
// change them.
// In history kinds, the comments list the keys that follow the kind.
#pragma once

struct BitmapType {
    enum Enum : int {
        None = 0,                       // no icon
        EndControl = 26,                // generic end control
        EndControlOnCurve = 27,         // end control on a curve of type 3 or 5
        PowerCircuit = 34,              // power circuit
        DowngradeFitting = 39,          // fitting to one connector fewer
        MiddleControl = 44,             // control that is not at an end
        MiddleControlOnCurve = 46,      // control not at an end, on a curve of type 3 or 5
        UpgradeFitting = 49,            // fitting to one connector more
        Connector = 53,                 // connector; also other air and the global classification
        SurfaceConnector = 56,          // surface connector
        Rotate = 57,                    // rotation and fitting flip
        DataCircuit = 88,               // data circuit
        SupplyAir = 103,                // supply air
        ReturnAir = 104,                // return air
        DomesticWaterDhw = 105,         // domestic water, DHW
        DomesticWaterChw = 106,         // domestic water, CHW
        Sanitary = 107,                 // sanitary
        SupplyHydronic = 108,           // supply hydronic
        ReturnHydronic = 109,           // return hydronic
        OtherPipe = 110,                // other pipe
        FireProtectionDry = 111,        // dry sprinkler piping
        FireProtectionOther = 112,      // other sprinkler piping
        FireProtectionPreaction = 113,  // preaction sprinkler piping
        FireProtectionWet = 114,        // wet sprinkler piping
        Vent = 115,                     // vent
        ExhaustAir = 116,               // exhaust air
        Motor = 117,                    // motor load
    };
};

struct BooleanOperation {
    enum Enum : int {
        Union = 0,         // both solids combined
        Difference = 1,    // the first solid minus the second
        Intersection = 2,  // common part
    };
};

struct ControlIconType {
    enum Enum : int {
        FlipSingleSecond = 0,  // single arrow along the view's second in-plane direction
        FlipSingleFirst = 1,   // single arrow along the view's first in-plane direction
        FlipDoubleSecond = 2,  // double arrow along the second direction, facing flip
        FlipDoubleFirst = 3,   // double arrow along the first direction, hand flip
    };
};

struct CurveHistoryKind {
    enum Enum : int {
        ReferenceCurve = 1,         // Curve of a family reference, followed by its reference index
        ControlIconLine = 2,        // Reference line of a control icon, followed by 0 or 1
        CopiedCurve = 3,            // Copied curve, followed by what it was copied from
        AnalyticalShape = 61,       // The analytical shape of a column or foundation, followed by 1
        CopiedGeometry = 65,        // Solid of a family member in its type, followed by the member index
        FamilySymbolGeometry = 66,  // Solid of the type in its instance, followed by its tag in the type
        BorderTileCurve = 98,   // Part of an edge that trims a border tile, followed by the edge and the part's number
        AnalyticalCurve = 144,  // Curve of a non-structural analytical model, followed by the line it was copied from
    };
};

struct CurveType {
    enum Enum : int {
        Line = 1,         // line
        Arc = 2,          // arc
        ClosedCurve = 3,  // closed curve with quarter-point controls
        Curve5 = 5,       // another kind of curve, handled separately in end controls and joins
    };
};

struct DisplayCode {
    enum Enum : int {
        Normal = 0,  // Drawn like the element
        Mass = 1,    // Only drawn if masses are visible
        Hidden = 7,  // Never drawn
    };
};

struct EdgeHistoryKind {
    enum Enum : int {
        EdgeOnCurve = 1,    // Edge made from a curve, followed by the tag of the curve
        CopiedEdge = 3,     // Copied edge, followed by what it was copied from
        KeptEdge = 4,       // Only in older documents. Upgrades leave its keys unchanged, like those of 17
        FaceMeeting = 17,   // Edge where a cut made two faces meet
        BaseEdge = 26,      // Edge of the base of a thickened face, followed by the edge it came from
        EnvelopeEdge = 44,  // Side of a face over a whole envelope, followed by 0 to 3
    };
};

struct FaceHistoryKind {
    enum Enum : int {
        FaceOnLoops = 1,    // Face made from loops, followed by the face they came from
        SideFace = 3,       // Side grown from an edge of the base, followed by the edge
        CopiedFace = 5,     // Copied or cut face, followed by the face it came from and an index
        ReferenceFace = 6,  // Reference face of a type, followed by its reference type 0 to 8
        OpeningFace = 8,    // Face that closes an opening, in families up to version 2082, followed by its side
        SplitFace = 15,     // Face split off another, followed by that face
        LayerPlane = 61,    // Plane at a point of the host layers, followed by outline and point
        CapFace = 74,       // Far side of a thickened face
        EnvelopeFace = 85,  // Face over a whole envelope
        KeptRegion = 89,    // Face region that stays when the others are removed
        SweepCap = 201,     // End face of an extrusion or a sweep, followed by 0 for its start or 1 for its end
        SweepSide = 202,    // Side face of one, followed by the tags of its profile curve and its path curve
        SewnFace = 203,     // Closes a solid at a target, followed by the place in the target and the old end face
    };
};

struct FamElemVisType {
    enum Enum : int {
        None = -1,   // not in a family document
        Model = 0,   // member of a three-dimensional model family
        Planar = 1,  // two-dimensional member or pretagging instance
    };
};

struct FilterComparison {
    enum Enum : int {
        NotEqual = 0,  // The value differs
        Equal = 3,     // The value is equal
    };
};

struct FilterConditionType {
    enum Enum : int {
        ViewType = 1,          // Compares the view type
        DetailLevel = 3,       // Compares the detail level
        SectionDirection = 4,  // A direction, tested in sections only
        ThreeDDirection = 5,   // A direction, tested in 3D views only
        OppositeSense = 6,     // The view looks against the direction
        SameSense = 7,         // The view looks along the direction
        Parallel = 8,          // The view looks along or against the direction
    };
};

struct GeometryHistoryKind {
    enum Enum : int {
        CopiedGeometry = 65,        // geometry copied from the type
        FamilySymbolGeometry = 66,  // geometry copied from the type
        BorderTileCurve = 98,       // curve of a border tile
        AnalyticalCurve = 144,      // analytical curve of an in-place instance
    };
};

struct GNodeType {
    enum Enum : int {
        GBRep = 6,                 // boundary-representation geometry
        Kind7 = 7,                 // ignored by mass visitors
        Kind8 = 8,                 // left out of bent and stretched copies
        GCurve = 9,                // curve
        Kind13 = 13,               // node whose sub-nodes mass visitors visit
        Face = 15,                 // face
        GFilter = 17,              // filter
        GGroup = 19,               // group
        GInstance = 23,            // instance
        Kind27 = 27,               // node with sub-nodes; cannot be stretched
        GRep = 33,                 // graphics representation
        GImposter = 40,            // imposter
        GCurveDisplayOffset = 41,  // curve with display offset
    };
};

struct GraphicsObjectType {
    enum Enum : int {
        Annotation = 2,  // annotation graphics
    };
};

struct GStyleType {
    enum Enum : int {
        Projection = 1,  // projection style
        Cut = 2,         // cut style
    };
};

struct IntersectionResult {
    enum Enum : int {
        None = 0,             // No intersection
        Points = 8,           // The curve intersects the surface in points
        CurveInSurface = 16,  // The curve is in the surface, or curves overlap
        Failed = 128,         // No result
    };
};

struct NodeFlag {
    enum Enum : int {
        HiddenBits = 224,         // The display code Hidden in place
        DisplayCodeMask = 480,    // Position of the display code: bits 5 to 8
        Reference = 512,          // Can be dimensioned and referenced
        Handle = 1024,            // Can be dragged as a shape handle
        Control = 2048,           // Is a control that can be clicked
        Fabrication = 32768,      // Contains fabrication graphics
        Live = 524288,            // The face is part of its solid
        ReferenceFace = 2097152,  // Is a reference face of a type
    };
};

struct PATTERN_HELPER_CHOICE {
    enum Enum : int {
        General = 0,
        FamilySymbol = 3,  // pattern helper of family types
    };
};

struct PickTag {
    enum Enum : int {
        InstanceOrigin = 10,   // Moves the instance, but not the ends of its leaders
        LeaderElbow = 51,      // Names the elbows of the leaders
        FirstLeader = 100,     // 100 and up: the leader with that index; a second tag names its part
        BeamControl1 = 47018,  // First of two further controls of a beam
        BeamControl2 = 47019,  // Second of two further controls of a beam
        SlantedColumnSnap =
            200000,  // Snapping reference of a slanted column; its own tag is 2 times reference plus end
    };
};

struct SurfaceType {
    enum Enum : int {
        Plane = 1,     // plane
        Cylinder = 2,  // round cylinder
        Other = 9,     // any other surface
    };
};

struct TextAlign {
    enum Enum : int {
        Load = 0,         // apparent load text
        Poles = 2,        // text of the number of poles
        Voltage = 24,     // voltage text
        SystemName = 26,  // text of the system's name
        Height = 56,      // height text of a connector
        Width = 58,       // width text of a connector
    };
};

struct TextRotationMode {
    enum Enum : int {
        Rotate = 0,                           // notes drawn and rotated
        TRM_RotateAndMirror = 1,              // notes rotate and mirror with the instance
        RotateKeepReadable = 2,               // notes drawn, kept readable
        TRM_RotateAndMirrorKeepReadable = 3,  // rotate and mirror, kept readable
        TRM_NoRotate = 4,                     // notes do not rotate
        TRM_NoRotateFixedOrigin = 5,          // notes do not rotate, origin fixed
        PerNote = 6,                          // each note defines whether it rotates
    };
};

struct TickType {
    enum Enum : int {
        None = 4,         // retired arrowhead kind of older documents
        Replacement = 8,  // replaces 4
    };
};

struct ViewType {
    enum Enum : int {
        None = 0,                      // No view
        FloorPlan = 1,                 // Floor plan
        CeilingPlan = 2,               // Ceiling plan
        Section = 3,                   // Section or elevation
        ThreeD = 4,                    // 3D view
        Sheet = 6,                     // Sheet, the only place of title blocks
        Kind7 = 7,                     // Shows a master type only if it needs a surrogate
        Drafting = 10,                 // Drafting view; shows only its own content
        Legend = 11,                   // Legend; shows only its own content
        GraphicalColumnSchedule = 13,  // Graphical column schedule; shows only structural columns
    };
};
