// Numbers that several classes share, by name. An enumeration that belongs to one class stands in that class.
#pragma once

struct AdaptiveElementType {
    enum Enum : int {
        Point = 1,  // adaptive point
        Curve = 2,  // adaptive curve
    };
};

struct AdaptivePointConstraintType {
    enum Enum : int {
        None = 0,  // no constraint
    };
};

struct AdaptivePointOrientationType {
    enum Enum : int {
        PointFrame = 2,          // the point's own frame carried into instance coordinates
        PointFrameUpward = 3,    // as 2; a placement point's Z axis that points down is reversed
        VerticalInProject = 6,   // frame turned upright in the project, then carried into the instance
        ProjectAxes = 7,         // project axes at the point's origin, then carried into the instance
        VerticalInInstance = 8,  // frame turned upright in instance coordinates
        InstanceAxes = 9,        // the instance's own axes at the point
    };
};

struct AdaptivePointType {
    enum Enum : int {
        ReferencePoint = 0,    // plain reference point, not adaptive
        PlacementPoint = 1,    // adaptive point used for placement
        ShapeHandlePoint = 2,  // adaptive point that is only a shape handle
    };
};

struct AllowedValues {
    enum Enum : int {
        Kind0 = 0,  // sizes, distances and ratings that are entered
        Kind1 = 1,  // offsets, elevations, factors and loads
        Kind2 = 2,  // computed lengths and areas, thickness, mains ratings
    };
};

struct AnalyticalCurveType {
    enum Enum : int {
        Kind1 = 1,  // no curves for a non-structural instance
        Kind2 = 2,  // no curves for a non-structural instance
    };
};

struct AnalyticalDirection {
    enum Enum : int {
        Vertical = 0,      // vertical shift of a framing member; the one direction a beam stores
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

struct AnalyticalParameterType {
    enum Enum : int {
        GridsAndNamedPlanes = 1,  // projection to grids and named reference planes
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

struct AnnotationSetting {
    enum Enum : int {
        LevelAndTextSetting = 10,  // given to new levels and to control texts
        ArrowSize = 12,            // size of leader arrowheads
    };
};

struct AppInfoType {
    enum Enum : int {
        FamilyManager = 0,           // The loaded families (FamilyMgr)
        ViewInfo = 3,                // The views of the document (DBViewInfo)
        SketchPlaneInfo = 5,         // The current sketch plane of each view (SketchPlaneInfo)
        PreviewSettings = 9,         // The view that gives the preview image (DocumentPreviewSettings)
        ElementTracking = 14,        // Elements and used values by category (ElementTracking)
        ProjectPhases = 36,          // The element that lists the phases (AllProjectPhasesInfo)
        SubstitutionManager = 50,    // Replaces one element by another wherever it is named (SubstitutionManager)
        DatumTracking = 53,          // The levels and other datum planes (DatumTracking)
        UnitsTracking = 61,          // The element that holds the units (UnitsTracking)
        InEditMode = 70,             // The instance whose in-place family is being edited (InEditModeInfoMgr)
        UniqueElements = 72,         // The elements of which a document has only one (UniqueElementsTracking)
        DesignOptions = 76,          // The design options and the active one (DesignOptionMgr)
        GlobalSlaveCache = 86,       // The slave types of each master type (FamSymGlobalSlaveCache)
        PreviewElements = 116,       // Whether preview elements are being recorded (PreviewTempElementsTracking)
        StretchableTypes = 127,      // Which master types may be stretched (StretchableSymMgr)
        DefaultTypes = 1001,         // The default types and the values for new instances (SymbolIdMgr)
        FamilySymbolTracking = 164,  // Types added while another type regenerates (FamilySymbolTracking)
    };
};

struct AssemblyComponentDescriptorType {
    enum Enum : int {
        FamilyInstance = 1,  // descriptor of a family instance
    };
};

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

struct CategoryType {
    enum Enum : int {
        Model = 1,       // model category
        Annotation = 2,  // annotation category
    };
};

struct CellSortKey {
    enum Enum : int {
        PathMembership = 300,     // Membership in a 3D path (Path3dMembership)
        ConnectorData = 400,      // The description of one family connector (ConnectorDataCell)
        ColumnAttachment = 1000,  // The attachment of one column end (ColumnAttachment)
    };
};

struct ClipboardType {
    enum Enum : int {
        TransferStandards = 2,    // transfer of project standards, with progress
        ElementsToNewFamily = 6,  // elements copied into a new family document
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

struct CompareSetResult {
    enum Enum : int {
        Crossing = 8,  // the two meet in a point or cross
    };
};

struct ConnectorDomainType {
    enum Enum : int {
        Undefined = 0,         // no domain
        Hvac = 1,              // ducts
        Electrical = 2,        // electrical
        Piping = 3,            // pipes
        CableTrayConduit = 4,  // cable tray and conduit
    };
};

struct ConnectorElementType {
    enum Enum : int {
        CableTray = 1,       // cable-tray connector
        Conduit = 2,         // conduit connector
        ConduitSurface = 3,  // conduit surface connector
    };
};

struct ConnectorGenderType {
    enum Enum : int {
        Undefined = 0,  // no gender stored
        Kind1 = 1,      // gender that lets an attached union be deleted when both ends have it
    };
};

struct ConnectorJointType {
    enum Enum : int {
        Undefined = 0,  // no joint type stored
    };
};

struct ConnectorLoadClass {
    enum Enum : int {
        Other = 1,       // any other category
        Lighting = 2,    // lighting fixtures and devices
        Mechanical = 3,  // mechanical equipment
    };
};

struct ConnectorProfileType {
    enum Enum : int {
        Unknown = -1,     // connector without data
        Round = 0,        // round
        Rectangular = 1,  // rectangular
        Oval = 2,         // oval
    };
};

struct ConnectorType {
    enum Enum : int {
        None = 0,            // no type bits
        End = 1,             // connector at a point
        Curve = 2,           // connection along a duct or pipe
        Logical = 4,         // membership in a system
        Excluded = 8,        // rules out takeoff placement and reconnecting
        SurfaceSlave = 16,   // slave on a surface connector
        MaskPhysical = 19,   // mask: 1, 2 and 16
        MaskRemaining = 30,  // mask: 2, 4, 8 and 16
        Surface = 32,        // surface connector of a family, master of its slaves
        MaskFamily = 49,     // mask: 1, 16 and 32
        MaskAll = 16777215,  // mask: every type
    };
};

struct CopyBehavior {
    enum Enum : int {
        DontCopy = 2,  // category left out of copy and monitor
    };
};

struct CoreId {
    enum Enum : int {
        ConnectHvac = 5219,                  // icon of an unconnected duct connector
        EditDiameter = 5271,                 // diameter text of a connector
        EditHeight = 5274,                   // height text of a connector
        EditWidth = 5277,                    // width text of a connector
        EditPoles = 5344,                    // number of poles
        EditVoltage = 5345,                  // voltage
        EditApparentLoad = 5348,             // apparent load
        EditApparentLoadPhase = 5349,        // apparent load of phase 1
        TeeToCross = 5413,                   // tee to cross
        TeeToElbow = 5414,                   // tee to elbow
        ToTee = 5419,                        // elbow or cross to tee
        ConnectPiping = 6008,                // icon of an unconnected pipe connector
        EditCircuit = 6155,                  // electrical connector in a system
        FlipFitting = 7278,                  // flip a fitting
        ConnectorControl = 10288,            // connector control and its label
        RotateFitting = 10292,               // rotate a fitting
        PlaceDoor = 32772,                   // place a door
        PlaceWindow = 32773,                 // place a window
        PlaceSpaceTag = 32785,               // place a space tag
        PlaceColumn = 32918,                 // place an architectural column
        PlaceComponent = 33003,              // place a component
        FlipHand = 33027,                    // hand flip
        FlipFacing = 33028,                  // facing flip
        FlipSingle = 33029,                  // single-arrow flip
        CreateControlIcon = 33034,           // create a similar control icon
        PlaceMullion = 33200,                // place a mullion
        PlaceRoomTag = 33208,                // place a room tag
        PlaceSymbol = 33221,                 // place an annotation symbol
        PlaceTag = 33329,                    // place a tag of a model category
        PlaceDetailComponent = 33424,        // place a detail component
        EditInPlaceFamily = 33544,           // in-place family other than a mass
        CopyElements = 33696,                // copy and paste of elements
        PlaceParking = 33698,                // place a parking component
        PlaceAreaTag = 33718,                // place an area tag
        PlaceTitleBlock = 33806,             // place a title block
        QuarterPointControl = 33920,         // quarter-point control of a closed curve
        PlaceBeam = 34972,                   // place a beam
        PlaceBrace = 34973,                  // place a brace
        PlaceStructuralColumn = 34974,       // structural column, no element given
        PlaceSpanDirection = 34980,          // place a span direction symbol
        PlaceFoundation = 35114,             // place an isolated foundation
        PlaceMaterialTag = 35145,            // place a material tag
        PlaceElementKeynote = 35158,         // place a keynote, other kinds
        PlaceKeynoteKind1 = 35159,           // place a keynote of kind 1
        PlaceKeynoteKind2 = 35160,           // place a keynote of kind 2
        PlaceMultiCategoryTag = 35203,       // place a multi-category tag
        PlacePathReinforcementSpan = 35228,  // path reinforcement span symbol
        PlaceVerticalColumn = 35680,         // structural column that is not curve-driven
        PlaceSlantedColumn = 35681,          // structural column that is curve-driven
        SeparateFamilies = 35756,            // separate all loaded families
        PlaceFabricSpan = 35793,             // fabric reinforcement span symbol
        PlaceSiteComponent = 40239,          // place a site component
        PlaceMass = 42644,                   // place a mass
        EditInPlaceMass = 42645,             // in-place mass
        PlaceTruss = 43213,                  // place a truss
        FlipWorkPlane = 46191,               // flip offered when the type has no flip control
        PlaceBeamSystemTag = 46567,          // place a beam system tag
        DragCurveEnd = 46624,                // end control of a line-based instance
        PlaceAreaReinforcementSpan = 46959,  // area reinforcement span symbol
        EditRadius = 49901,                  // bend radius of a fitting
    };
};

struct CurtainStaffKind {
    enum Enum : int {
        Mullion = 0,  // mullion types other than corner mullions
        Kind1 = 1,    // the curtain-grid module's other kind
    };
};

struct DebugModeCategory {
    enum Enum : int {
        Display = 2,   // switches that dump or show something
        Kind3 = 3,     // a single switch
        Behavior = 5,  // all other switches of the module
    };
};

struct DeletionWarningMode {
    enum Enum : int {
        Default = 0,  // used when hosts are remapped
    };
};

struct DisplayUnitType {
    enum Enum : int {
        ControlSize = 2,                // sizes of connector controls
        WallLength = 3,                 // lengths given to a wall in a family
        HeatTransferCoefficient = 154,  // heat transfer coefficient
    };
};

struct DummySketchPlaneCopyMode {
    enum Enum : int {
        Off = 0,     // mode 0
        Kind1 = 1,   // mode 1
        Copied = 2,  // dummy sketch planes are copied by themselves
    };
};

struct ElementEvaluatorKind {
    enum Enum : int {
        Alignment = 8,   // Reads an alignment when in-place editing ends (ElementEvaluator)
        ForUpdate = 11,  // Reads a dimension in order to change it (ElementEvaluatorForUpdate)
        Nested = 32,     // Reads a dimension from within another evaluation (ElementEvaluatorNested)
    };
};

struct ElementTypeGroup {
    enum Enum : int {
        WallType = 2,       // default wall type
        LevelType = 9,      // default level type
        Level = 15,         // default level, a level element
        ViewportType = 19,  // default viewport type
        CalloutType = 22,   // default callout type
        LeaderStyle = 29,   // default leader style
    };
};

struct ElemIterOption {
    enum Enum : int {
        Plain = 0,                     // No option
        Bit1 = 1,                      // Passed by upgrades; no effect
        SlaveTypes = 8,                // Slave types are visited too
        Bit1SlaveTypes = 9,            // 1 and 8 together
        WholeDocument = 33,            // 1 and 32 together: walks over all elements
        Grids = 35,                    // 1, 2 and 32 together: the grids of a document
        WholeDocumentSlaveTypes = 41,  // 1, 8 and 32 together: all elements, slave types too
    };
};

struct ElemIterType {
    enum Enum : int {
        Kind0 = 0,  // Kind of a registered walk; recorded only
        Kind1 = 1,  // Kind of a registered walk; recorded only
        Kind2 = 2,  // Kind of a registered walk; recorded only
        Kind5 = 5,  // Kind of a registered walk; recorded only
    };
};

struct ElemOrSymbol {
    enum Enum : int {
        Symbol = 2,  // types
    };
};

struct EndCode {
    enum Enum : int {
        Whole = -1,  // the whole element, or not set
        Start = 0,   // start of the curve, base of a column
        End = 1,     // end of the curve, top of a column
        Side1 = 2,   // first side, a join along the curve
        Side2 = 3,   // second side, a join along the curve
    };
};

struct enIgnoreDuplicateNamesWarning {
    enum Enum : int {
        Warn = 0,            // duplicate names are reported
        Ignore = 1,          // duplicate names are not reported
        IgnoreForTruss = 2,  // given for truss families
    };
};

struct FaceBasedHostNormal {
    enum Enum : int {
        Default = 0,          // work-plane normal and reference direction
        Normal = 1,           // as 0, but not zero
        Reversed = 2,         // negated work-plane normal
        InPlane = 3,          // Z lies in the work plane; X negated unless flipped
        InPlaneReversed = 4,  // as 3; X negated when flipped
    };
};

struct FailureCallbackType {
    enum Enum : int {
        DeleteElements = 2,           // Deletes elements (DeleteElements)
        UnlockConstraints = 9,        // Unlocks dimensions (UnlockConstraints)
        UnjoinStructElement = 20,     // Unjoins a framing or column end (UnjoinStructElement)
        MakeWallBearing = 21,         // Makes walls bearing (MakeWallBearing)
        SilentUnjoin = 30,            // Unjoins an end without asking (SilentUnjoin)
        RemoveAdjustedJoin = 57,      // Removes ends from the older join clean-up (RemoveEndsFromAdjustEndGStep)
        UnjoinColumnFromTarget = 58,  // Detaches a column from its target (UnjoinColumnFromTarget)
        CloneAndTailorFamily = 59,    // Gives an instance a fitting type of its own (CloneAndTailorFamily)
        RemoveConcreteJoin = 67,      // Removes ends from the concrete join clean-up (RemoveEndsFromConcreteJoinGStep)
        DoNothing = 69,               // Changes nothing (DoNothingResolution)
        ResetSlantedColumnOffsets = 74,  // Resets the end offsets of a slanted column (ResetSlantedColumnOffsets)
        RemoveExpression = 76,           // Removes formulas (RemoveExpression)
        RemoveEndReference = 82,         // Removes an end reference (RemoveEndReference)
    };
};

struct FailureResolutionType {
    enum Enum : int {
        DeleteElements = 3,     // Delete the elements
        ChangeElement = 6,      // Change the element, or set a default value
        Detach = 7,             // Unjoin or detach
        UnlockConstraints = 9,  // Unlock the constraints
        Custom = 100000,        // What the caption says
    };
};

struct FailureSeverity {
    enum Enum : int {
        None = 0,     // no failure
        Warning = 1,  // warning
        Error = 2,    // error that a resolution can clear
        Fatal = 3,    // error that ends the operation
    };
};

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

struct FamilyOperationType {
    enum Enum : int {
        AddControlIcon = 1,  // adding a control icon to a family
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

struct FamilyPredefRef {
    enum RefName : int {
        Left = 0,               // Left; start plane of framing
        CenterLeftRight = 1,    // Centre between left and right
        Right = 2,              // Right; end plane of framing
        Front = 3,              // Front
        CenterFrontBack = 4,    // Centre between front and back
        Back = 5,               // Back
        Bottom = 6,             // Bottom; base of a column
        CenterElevation = 7,    // Centre between bottom and top
        Top = 8,                // Top; top of a column
        NotAReference = 12,     // No reference
        StrongReference = 13,   // Strong reference
        WeakReference = 14,     // Weak reference
        MemberLeft = 32,        // Start plane of the framing member
        MemberRight = 33,       // End plane of the framing member
        StickSymbolLeft = 34,   // Start plane of the stick symbol
        StickSymbolRight = 35,  // End plane of the stick symbol
    };
};

struct FamilySurfaceConnectorIndex {
    enum Enum : int {
        SurfaceConnectorBase = 1000,  // factor between a surface connector and its slaves
    };
};

struct FamilyVersionKey {
    enum Enum : int {
        BoxFromReferences = 623,       // Empty sides of the second type box come from the third
        MirrorNestedInstances = 714,   // Nested instances are mirrored with the type
        ArcWallOrigin = 836,           // Inserts sit in curved walls by the newer rule
        KeepProfileOrigin = 979,       // A profile keeps its origin after its loops were moved to it
        OrderHostCuts = 1053,          // Inserts wait for the cuts in their hosts
        MirrorOwnGraphics = 1061,      // Mirroring a type leaves the inside of nested instances alone
        PlainNestedIndex = 1070,       // Nested graphics carry no coded element index
        LevelsAsPlanes = 1073,         // Levels are solved like reference planes
        OldDrawOrder = 1120,           // Flat families keep one draw order
        TransformPretagging = 1197,    // Nested pretagged graphics follow the extra transform
        UseAllPlanes = 1211,           // Planes that are no references count for the extents
        MirrorTexts = 1274,            // Texts are mirrored, and notes of nested instances shown
        RegenFlag1324 = 1324,          // Handed to the regeneration of types; no other use
        MirrorNestedFilters = 1354,    // Filters below other filters are mirrored too
        DrawOrderByView = 1402,        // Flat families have a draw order for each view
        CopyFlag1410 = 1410,           // First option when nested graphics are copied
        ArrayMemberHistory = 1881,     // Members of arrays keep their geometry ids
        RegenFlag2060 = 2060,          // Handed to the regeneration of types; no other use
        SubInstanceCurves = 2078,      // Sub-instances keep their driving curve
        OpeningFacesAsCopies = 2082,   // Faces that close openings have history kind 5 instead of 8
        MirrorPolylines = 2126,        // Polylines are mirrored
        MirrorMeshes = 2142,           // Meshes and imposters are mirrored
        NestedSharedInstances = 2150,  // Shared instances inside an instance that is not shared become sub-instances
        CopyFlag2247 = 2247,           // Second option when nested graphics are copied
        NestedComplexCuts = 2316,      // Cuts by solids of nested instances count
        MirrorPoints = 2491,           // Points are mirrored
        WorkPlaneOrigin =
            2520,  // Asked of the first load: types on a work plane have their origin in the middle of their box
        CutUnionOption = 2642,   // One option when cutting solids are united
        OutlineOfNested = 2657,  // Nested instances with geometry of their own count for the outline
        FirstLoad = 2659,        // Stored as the version of the first load
        Current = 2660,          // Stored as the version of every load
    };
};

struct FamInstBaseOrTop {
    enum Enum : int {
        Base = 0,  // base
        Top = 1,   // top
    };
};

struct FamRegenLeniency {
    enum Enum : int {
        Default = 0,  // default
        Strict = 1,   // strict
        Lenient = 2,  // lenient, while loading and editing in place
    };
};

struct FieldCollectionType {
    enum Enum : int {
        Single = 0,      // one value
        FixedArray = 1,  // array of fixed size
        Container = 5,   // array or map
    };
};

struct FieldDataType {
    enum Enum : int {
        Bool = 1,     // bool
        Int = 4,      // 32-bit integer and enumerations
        Double = 7,   // double
        Object = 14,  // object
    };
};

struct FieldPointerType {
    enum Enum : int {
        Value = 0,  // embedded value
        Owned = 1,  // owned object
        Owner = 3,  // pointer to the owning object
    };
};

struct FittingLossMethod {
    enum Enum : int {
        None = 0,          // no loss
        Table = 1,         // loss table of pipe fittings
        KFactor = 2,       // K factor of pipe fittings
        PressureDrop = 4,  // pressure drop given
        Coefficient = 6,   // loss coefficient of duct fittings
        Forbidden = 101,   // not permitted for connectors
    };
};

struct FlipCapability {
    enum Enum : int {
        None = -1,  // no flip offered
        Kind0 = 0,  // commands as listed, without flip control of the type
        Flip = 2,   // flip commands listed
    };
};

struct FlowDirectionType {
    enum Enum : int {
        Bidirectional = 0,  // both ways
        In = 1,             // in
        Out = 2,            // out
    };
};

struct FunctionParamValue {
    enum Enum : int {
        Default = 0,   // default value of a door type
        Exterior = 1,  // exterior door
    };
};

struct GStepType {
    enum Enum : int {
        NonSolid = 1,   // Step and list of what is no solid: reference lines, analytical curves
        Element = 2,    // Step and list of the own solid: geometry of a type, its copy in an instance
        Join = 3,       // Step and list of join clean-up and border trims
        Cut = 4,        // Step and list of the cuts by inserts and openings
        Finish = 5,     // Step and list after the cuts
        FaceSplit = 6,  // Step and list of split faces
    };
};

struct HCurveShiftDir {
    enum Enum : int {
        None = 0,   // no shift
        Side1 = 1,  // face named by horizontal justification 1
        Side2 = 2,  // face named by horizontal justification 2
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

struct HylEnums {
    enum MEPInstanceToMatchMaker : int {
        Space = 0,  // space tracking
        Room = 1,   // room tracking
    };
};

struct InsertHeightCondition {
    enum Enum : int {
        Kind0 = 0,  // first answer of the insert height search
        Kind1 = 1,  // second answer of the insert height search
    };
};

struct InvalidReportingStateChange {
    enum Enum : int {
        UsedInFormula = 5,           // the parameter is used in a formula
        AssociatedWithProperty = 6,  // the parameter is associated with an element property
        OutsideFamily = 7,           // dimension and elements do not all belong to the family
    };
};

struct KeynoteKind {
    enum Enum : int {
        None = 0,   // element is no keynote tag
        Kind1 = 1,  // keynote with a command of its own
        Kind2 = 2,  // keynote with a command of its own
    };
};

struct LevelBasedCutKind {
    enum Enum : int {
        Ordinary = 0,        // ordinary level-based cut
        Inserts = 1,         // inserts of one host
        ModelText = 2,       // model text
        Openings = 3,        // wall openings
        Decals = 4,          // decals
        ContourLabels = 5,   // contour labels
        WorkPlaneBased = 6,  // work-plane-based elements
    };
};

struct LoadConfiguration {
    enum Enum : int {
        Calculated = 0,  // calculated
        Preset = 1,      // preset
        System = 2,      // taken from the system
        Demand = 3,      // demand in fixture units
    };
};

struct LocationLineOffsetType {
    enum Enum : int {
        Disabled = 0,    // no offset
        Local = 1,       // in the member's own end frame
        JoinedElem = 2,  // in the frame of the joined element
        Global = 3,      // in project coordinates
    };
};

struct MaintainFixturePhaseError {
    enum Enum : int {
        None = 0,               // no violation
        CreatedDiffers = 1,     // created phase differs
        DemolishedDiffers = 2,  // demolished phase differs
        BothDiffer = 3,         // both differ
    };
};

struct MEPBehaviorBits {
    enum Enum : int {
        Elbow = 2,             // elbow, can become a tee; bend of a tray or conduit
        Tee = 4,               // tee, can become a cross or an elbow
        Cross = 8,             // cross, can become a tee
        Bit16 = 16,            // fitting judged by its first connected element
        Union = 32,            // union-like, may be removed between two ends
        Takeoff1 = 64,         // takeoff on a curve, only rotation controls
        Takeoff2 = 128,        // takeoff on a curve, only rotation controls
        TakeoffOnCurve = 256,  // takeoff that keeps a length from the curve
        FixedPlacement = 512,  // takeoff that cannot be placed by itself; size not writable
        SizeTested = 1024,     // size writability depends on the fixed parameters
        BendOnly = 32768,      // bend of a tray or conduit with two connectors
    };
};

struct OffsetYReferenceType {
    enum Enum : int {
        Disabled = 0,  // none
        Left = 1,      // left line of the joined section
        Center = 2,    // centre line
        Right = 3,     // right line
        Max = 4,       // end marker that passes argument checks
    };
};

struct OffsetZReferenceType {
    enum Enum : int {
        Disabled = 0,  // none
        Top = 1,       // top line of the joined section
        Center = 2,    // centre line
        Bottom = 3,    // bottom line
        Max = 4,       // end marker that passes argument checks
    };
};

struct ParamSetType {
    enum Enum : int {
        FamilyInstance = 5,  // parameter set of a category, structural type and material
    };
};

struct ParamType {
    enum Enum : int {
        None = 0,         // no parameter type given
        FamilyType = 14,  // family type
    };
};

struct PartitionMembershipPriority {
    enum Enum : int {
        SlaveTracker = 9,  // a slave tracker follows its master
    };
};

struct PartitionType {
    enum Enum : int {
        Family = 2,           // partition of a family
        SystemPartition = 7,  // partition of the global slave tracker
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

struct PhaseStatus {
    enum Enum : int {
        Present2 = 2,  // instance present in the phase
        Gone3 = 3,     // instance no longer there; the search stops
        Present4 = 4,  // instance present in the phase
        Gone5 = 5,     // instance no longer there; the search stops
    };
};

struct PlanViewCondition {
    enum Enum : int {
        Projection = 3,    // drawn in projection
        Cut = 4,           // drawn cut where the instance allows it
        BelowOrAbove = 5,  // drawn in projection for some categories only
    };
};

struct PointOnFaceDriverType {
    enum Enum : int {
        Placed = 0,          // instance placed on a face
        CopiedFromLink = 3,  // copy of a linked face-based instance
    };
};

struct PostedWarningType {
    enum Enum : int {
        InstanceConnectors = 9,    // In-place family: bad openings were removed; cleared when editing ends
        StructWallJoin = 12,       // Framing rests on a wall that is not bearing (StructWallJoinWarning)
        BadFamilyConstraint = 28,  // A dimension is overconstrained (BadFamConstrWarning)
        SkippedStructuralJoins =
            33,                 // A join was skipped, as an element may not be edited (SkippedStructuralJoinsWarning)
        ColumnAttachment = 44,  // A column misses what it is attached to (BadColumnJoinWarning)
        DetachFromSketchPlane = 45,  // A framing end leaves its sketch plane (DetachFromSketchPlaneWarning)
        PipeFittingParameter = 57,   // A parameter of a pipe fitting reports a fault
        InappropriateType = 58,      // No type fits the instance (InappropriateFamSymWarning)
        ProfileLoops6 = 65,          // A profile of kind 6 has not exactly one loop
        ProfileLoops7 = 66,          // A profile of kind 7 has not exactly one loop
        ProfileLoops11 = 90,         // A profile of kind 11 or 12 has not exactly one loop
        SketchTooBig = 5000,         // A family has sketches too large for automatic dimensions
    };
};

struct ProfileFamilyUsage {
    enum Enum : int {
        Any = 0,  // no particular usage
    };
};

struct ProfilePosOnCurveDriver {
    enum Enum : int {
        None = -1,    // none given
        Default = 0,  // asked by the curved end extension
    };
};

struct ReferenceLineStrength {
    enum Enum : int {
        Weak = 1,    // Weak reference
        Strong = 2,  // Strong reference
    };
};

struct RefType {
    enum Enum : int {
        MainModel = 0,    // The element belongs to the main model
        SameOption = 1,   // The element belongs to the same design option
        OtherOption = 2,  // The element belongs to another design option
    };
};

struct ReleaseVersion {
    enum Enum : int {
        Release4 = 4,    // oldest release of the upgrades
        Release5 = 5,    // release of named upgrades
        Release6 = 6,    // release of named upgrades
        Release7 = 7,    // release of named upgrades
        Release8 = 8,    // release of named upgrades
        Release9 = 9,    // release of named upgrades
        Release10 = 10,  // newest release of the upgrades
    };
};

struct RemapHostObjsContextType {
    enum Enum : int {
        Default = 0,    // ordinary paste
        Alternate = 4,  // alternate context of the paste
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

struct ReportDirective {
    enum Enum : int {
        Kind1 = 1,  // given when a slave tracker takes its master's partition
    };
};

struct RigidLinksOptions {
    enum Enum : int {
        Head = 1,  // rigid link at the start of the analytical curve
        Tail = 2,  // rigid link at the end
    };
};

struct RoomRelationType {
    enum Enum : int {
        Containing = 0,  // room that contains the instance
        Side1 = 1,       // first room beside a door or window
        Side2 = 2,       // second room beside a door or window
    };
};

struct RoundConnectorDimensionType {
    enum Enum : int {
        Radius = 0,    // round connectors measured by radius
        Diameter = 1,  // round connectors measured by diameter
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

struct ShowLabel {
    enum Enum : int {
        Kind2 = 2,  // given to viewport types made by an upgrade
    };
};

struct SlantedOrVericalColumnType {
    enum Enum : int {
        CT_Vertical = 0,        // vertical column
        CT_AngleDriven = 1,     // slanted, keeps its angle when an end moves
        CT_EndPointDriven = 2,  // slanted, ends move independently
    };
};

struct SpotElevationLocation {
    enum Enum : int {
        Location0 = 0,  // first spot elevation of category user data
        Location1 = 1,  // second spot elevation of category user data
    };
};

struct StorageTypeEnum {
    enum Enum : int {
        STU_NONE = 0,       // no value
        STU_INT = 1,        // integer
        STU_DOUBLE = 2,     // double
        STU_STRING = 3,     // text
        STU_ELEMENTID = 4,  // element id
    };
};

struct StretchVerdict {
    enum Enum : int {
        NotStretchable = 0,  // not stretchable
        Stretchable = 1,     // stretchable
        Undecided = 2,       // undecided
    };
};

struct StructuralFramingJoinStatus {
    enum Enum : int {
        BothJoinsEnabled = 0,     // joins allowed at both ends
        NotBothJoinsEnabled = 1,  // joins disallowed at an end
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

struct SubstitutionNodeType {
    enum Enum : int {
        Continue = 0,     // substitution goes on
        Substituted = 1,  // end with success; node of the editor's substitution
        Skip = 2,         // end with success
    };
};

struct SubstitutionStrategy {
    enum Enum : int {
        Editor = 3,  // substitution in the family editor
    };
};

struct SystemClassification {
    enum Enum : int {
        Undefined = 0,                 // undefined
        SupplyAir = 1,                 // supply air
        ReturnAir = 2,                 // return air
        ExhaustAir = 3,                // exhaust air
        OtherAir = 4,                  // other air
        Data = 5,                      // data circuit
        Power = 6,                     // power circuit
        SupplyHydronic = 7,            // supply hydronic
        ReturnHydronic = 8,            // return hydronic
        Telephone = 9,                 // telephone
        Security = 10,                 // security
        FireAlarm = 11,                // fire alarm
        NurseCall = 12,                // nurse call
        Controls = 13,                 // controls
        Communication = 14,            // communication
        CondensateDrain = 15,          // condensate drain
        Sanitary = 16,                 // sanitary
        Vent = 17,                     // vent
        Storm = 18,                    // storm
        DomesticWaterDhw = 19,         // domestic water, DHW
        DomesticWaterChw = 20,         // domestic water, CHW
        Recirculation = 21,            // recirculation
        OtherPipe = 22,                // other pipe
        FireProtectionWet = 23,        // wet sprinkler piping
        FireProtectionDry = 24,        // dry sprinkler piping
        FireProtectionPreaction = 25,  // preaction sprinkler piping
        FireProtectionOther = 26,      // other sprinkler piping
        Fitting = 28,                  // fitting, read as undefined
        Global = 29,                   // global, read as undefined
        PowerBalanced = 30,            // balanced power, read as power
        PowerUnbalanced = 31,          // unbalanced power, read as power
        CableTrayConduit = 32,         // cable tray and conduit
    };
};

struct TilePatternExtents {
    enum Enum : int {
        FitToBorderTile = 0,  // panel fits the partial border tile
        OverhangCropped = 1,  // panel as on a whole tile, cropped
    };
};

struct TovelAPIEventStatus {
    enum Enum : int {
        Failed = -1,    // failed, the initial value
        Succeeded = 0,  // succeeded
        Cancelled = 1,  // cancelled
    };
};

struct UniqueElementKind {
    enum Enum : int {
        Kind16 = 16,                    // matched by kind when a family is merged
        FamilySlaveTrackerGlobal = 68,  // map from instances to master types
        Units = 1001,                   // the document's units
        Keynotes = 1002,                // the table of keynotes
        AssemblyCodes = 1003,           // the table of assembly codes
        PenWidths = 1004,               // the widths of the pens
    };
};

struct UnitSystem {
    enum Enum : int {
        Metric = 0,    // metric
        Imperial = 1,  // imperial
    };
};

struct UnitType {
    enum Enum : int {
        Length = 0,                // length
        Area = 1,                  // area
        Volume = 2,                // volume
        Angle = 3,                 // angle
        Number = 4,                // plain number, ratio or factor
        DuctSize = 16,             // duct dimension
        ElectricalCurrent = 19,    // electrical current
        ElectricalPotential = 20,  // electrical potential
        ElectricalPower = 24,      // electrical power
        ApparentPower = 34,        // apparent power
        PipeFlow = 37,             // pipe flow
        PipeFriction = 38,         // pipe friction
        Temperature = 40,          // temperature
        PipeVelocity = 41,         // pipe velocity
        PipeSize = 43,             // pipe dimension
        CableTrayRadius = 82,      // radius text of cable-tray fittings
        ConduitRadius = 83,        // radius text of conduit fittings
        DemandFactor = 86,         // electrical demand factor
    };
};

struct UserAnswer {
    enum Enum : int {
        Cancel = 2,  // cancel
        Yes = 6,     // yes
        No = 7,      // no
    };
};

struct VCurveShiftDir {
    enum Enum : int {
        None = 0,    // no shift
        Top = 1,     // to the top
        Bottom = 2,  // to the bottom
    };
};

struct ViewDetailLevel {
    enum Enum : int {
        Undefined = 0,  // none given
        Coarse = 1,     // coarse
        Middle = 2,     // between 1 and 3
        Detailed = 3,   // most detailed level
    };
};

struct ViewDiscipline {
    enum Enum : int {
        Bit4 = 4,    // building-systems discipline
        Bit8 = 8,    // building-systems discipline
        Bit16 = 16,  // building-systems discipline
    };
};

struct ViewFamily {
    enum Enum : int {
        FloorPlan = 101,    // floor plan
        ThreeD = 102,       // three-dimensional view
        Sheet = 103,        // sheet
        Legend = 104,       // legend
        Schedule = 105,     // schedule
        Drafting = 107,     // drafting view
        CeilingPlan = 111,  // ceiling plan
        Elevation = 114,    // elevation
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

struct WatchRuleStatus {
    enum Enum : int {
        Holds = 0,      // the rule holds
        Violated = 1,   // new violation
        NoActions = 4,  // no actions are offered
    };
};

struct YJustification {
    enum Enum : int {
        Left = 0,    // left
        Center = 1,  // centre
        Origin = 2,  // family origin
        Right = 3,   // right
    };
};

struct YZJustificationOption {
    enum Enum : int {
        Uniform = 0,      // both ends follow the start
        Independent = 1,  // each end has its own
    };
};

struct ZJustification {
    enum Enum : int {
        Top = 0,     // top
        Center = 1,  // centre
        Origin = 2,  // family origin
        Bottom = 3,  // bottom
    };
};
