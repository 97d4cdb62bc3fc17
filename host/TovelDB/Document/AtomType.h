// The numbers of the regeneration atoms: what a change of one aspect of an element is called.
// Behind each: the element it belongs to and what its index means. One number may serve two kinds of element.
#pragma once

struct AtomType {
    enum Enum : int {
        Finish = 1,  // any element: The element is finished: runs after all its other steps and stands for the element
                     // as a whole
        Appearance = 2,  // any element: How the element looks in views, apart from its geometry
        GeomStep = 3,    // any element with geometry steps: One geometry step; the first solid one of a family type
                         // stands for its geometry (index: id of the geometry step)
        Param = 4,       // any element: The value of one parameter (index: parameter id)
        GroupPropagation = 5,    // ElementGroup: A group tells its members that something around it changed (index: 0)
        InstanceTransform = 6,   // FamilyInstance: The placement transform is computed and stored
        ShapeHandle = 7,         // FamilyInstance: The stored position of one shape handle (index: handle index)
        OffsetPositionStep = 8,  // FamilyInstance: One offset position is kept at its distance from its reference
                                 // (index: offset position index)
        OffsetPosition = 9,      // FamilyInstance: The record of one offset position (index: offset position index)
        HostParam = 10,          // FamilyInstance: The position along the curve of the host wall
        Elevation = 11,          // FamilyInstance: The elevation, or the height above the level
        Curve = 12,              // FamilyInstance, VWall, CurveElem: The whole driving curve
        CurveEnd = 13,           // FamilyInstance, VWall, CurveElem: One end of the driving curve (index: end: 0 or 1)
        CurveEndPoint = 14,  // FamilyInstance with a curve driver: One end of the driving curve is moved to what it is
                             // joined to (index: end: 0 or 1)
        AnalyticalElement = 17,  // AnalyticalModelFamilyInstanceNonStructural: The analytical element itself
        DimensionRefs = 17,      // Dimension: The references that a dimension measures between
        ViewFrame = 17,  // DBView: Read as the frame of a view, from which view-specific instances take their placement
        TypeInUse = 18,  // FamilyInstance, HostObj: Which type the element uses; also its seat on a face host
        DatumPlane = 20,   // Level, RefPlane: The position of a level or reference plane
        SketchPlane = 25,  // SketchPlane: The position of a sketch plane
        InstancePlacement =
            28,  // FamilyInstance: Origin, reference direction or Z axis changed, as far as parameters follow them
        OriginCoordinate =
            31,                // FamilyInstance: One coordinate of the instance origin (index: axis: 0, 1 or 2; -1 all)
        RefDirection = 32,     // FamilyInstance: The reference direction
        ControlIconLine = 36,  // ControlIconElem: One reference line of a control icon (index: reference line: 0 or 1)
        DimensionValue = 38,   // Dimension: The value, lock or label of a dimension
        FamilyOrder = 38,      // Family: A family document is being regenerated; without it no plane is solved
        RefPlaneSolve = 39,    // Family: The positions of the reference planes are solved
        HostLayers = 43,       // HostObj: Read as the layers of a host object; its inserts and columns depend on it
        CurveControl = 55,     // FamilyInstance with a curve driver: One control parameter of the curve driver, such as
                               // what an end refers to (index: control parameter id; for framing the end)
        AssocLevel = 59,       // FamilyInstance: The associated level
        Leaders = 60,          // FamilyInstance with leaders: The leaders of an instance
        PatternSource = 68,  // element named by the first id field of ElementType: Read as what the fill patterns of a
                             // type depend on
        MultiHostCutCheck = 76,     // FamilyInstance: Check that the instance cuts all its hosts
        ElemName = 79,              // Family, FamilySymbol: The name
        HostPhases = 83,            // FamilyInstance with a host: A phase of the host changed
        FamilyCategory = 87,        // Family: The category of a family
        CurveSketchPlane = 99,      // FamilyInstance with a curve driver: The driving curve is kept on its sketch plane
        FamilyElementParam = 101,   // Family: A family parameter whose value is an element (index: parameter id)
        RoomBounding = 104,         // FamilyInstance: Whether the instance bounds rooms is settled
        FamilyParamAdded = 109,     // Family: A family got a new parameter
        TypeParamAdded = 109,       // FamilySymbol: A type takes over the new parameters of its family
        TypeFaceTypes = 111,        // FamilySymbol: The face types of a wall type (index: 0: the step; -1: its parent)
        StructEndsCheck = 113,      // FamilyInstance: framing, column: Check that both ends are still attached
        FamilyParamsChanged = 116,  // Family: Parameters of a family were changed or removed
        StructWallJoinCheck = 117,  // FamilyInstance: framing, column: Check that joined walls are bearing
        Family131 = 131,            // Family: Purpose open; only types, dimensions and arrays may follow it
        SubstituteFaceMap =
            134,               // FamilyInstance, FamilySymbol: columns: Which wall faces lend a column their patterns
        DimensionLabel = 155,  // Dimension: Whether a dimension is labelled
        FamilyParametricity = 155,  // Family: Whether the family is parametric
        FamilyReload = 157,         // FamilyInstance: The family of an instance was loaded again
        InstanceCategory = 171,     // FamilyInstance: A type change brought another category
        JoinGeometry = 175,  // FamilyInstance: beam, column, footing: A change after which structural joins are looked
                             // at again (index: 4 only)
        DrivenDimsRedo = 190,  // Family: The system of driven dimensions is rebuilt
        DrivenDims = 191,      // Family: The driven values are settled; driven dimensions and forms follow
        JoinWidth = 197,       // HostObj, FamilyInstance: framing, column: Read as the width of a host or structural
                               // reference; inserts and set-backs depend on it
        InstanceParamInput = 205,  // FamilyInstance: The value asked for one instance parameter (index: parameter id)
        InstanceFormulas = 206,    // FamilyInstance: The formulas of the instance parameters are computed
        CompoundStructure = 207,   // HostObjAttr: The layers of a host type
        DrivenElemParams =
            210,              // any element with driven parameters: Parameters of the element are driven by the family
        ViewDirection = 218,  // DBView: Read as the direction of a view, which flat model families follow
        TypeChoice = 225,     // FamilyInstance: The instance chooses its master or slave type
        DimDriverUpdate = 232,   // Family: Works out which dimensions this regeneration drives
        DimsFromFamily = 234,    // Family: The dimensions got their values from the family
        Family237 = 237,         // Family: Purpose open; only reference points and curve elements may follow it
        BeamSystemLock = 238,    // beam system (host of the beam): A beam of the system was locked or unlocked
        BeamSystemMember = 239,  // FamilyInstance: beam of a beam system: The beam is placed by its beam system
        StructEndAttachment =
            241,  // FamilyInstance: framing, column: The attachment parameters of one end (index: end: 0 or 1)
        StructEndAttachmentType =
            242,  // FamilyInstance: framing, column: The attachment type of one end (index: end: 0 or 1)
        BeamSystemPlacement =
            256,  // FamilyInstance: beam of a beam system: Read as the place that a beam system gives its beam
        TitleBlockSchedules = 261,  // FamilyInstance: title block: The revision schedules in a title block
        ElectricalConnectorData =
            270,  // owner of an electrical connector: Old connector data was read and must be brought up to date
        CableFittingConnectors =
            272,  // FamilyInstance: cable tray or conduit fitting: The connectors of a cable tray or conduit fitting
        CurtainGrid = 275,       // HostObj with a curtain grid: A curtain grid, on which its panels and mullions depend
                                 // (index: grid tag; -1 all)
        CurtainGridCells = 276,  // HostObj with a curtain grid: Read as the cells of a curtain grid; its panels and
                                 // mullions depend on it (index: grid tag; -1 all)
        GeomRefHandles = 282,    // FamilyInstance: The handle values of reference-driven parameters
        SubInstances = 283,      // FamilyInstance: The sub-instances of nested shared families are made
        WorkPlaneChange =
            287,  // FamilyInstance on a work plane: Touched, it attaches the instance to its work plane again
        HostCutOrder = 289,  // FamilyInstance, HostObj: Orders an insert after the cuts in its hosts
        ColumnLevelOffset =
            296,  // FamilyInstance: column: A column end keeps its distance to its level (index: end: 0 or 1)
        RefLevelHeight = 296,     // FamilyInstance: framing: A beam moves with its reference level
        InstanceFlips = 307,      // FamilyInstance: Hand and facing flip
        InstanceParamSet = 308,   // FamilyInstance: Which instance parameters there are
        CurtainGridMargin = 312,  // HostObj with a curtain grid: A border mullion changed its type, and with it the
                                  // margin of the grid (index: grid tag)
        TypeParams = 315,         // FamilySymbol: Any parameter of a type changed
        FamilyContents = 316,     // Family: The contents of a family changed
        SubInstanceSelfDestroy =
            321,                // FamilyInstance: sub-instance: A sub-instance deletes itself when no longer wanted
        WorkPlaneOrigin = 323,  // FamilyInstance on a work plane: The instance moved or was detached from its work
                                // plane (index: axis: 0, 1 or 2; -1 the attachment)
        WorkPlaneAttach = 324,  // FamilyInstance on a work plane: The instance is attached to its sketch plane
        AnalyticalOrder =
            326,  // any element named by the structure module: Orders the analytical model after that of other elements
        HostPositionCheck = 335,  // FamilyInstance: Check that the instance still meets its host
        Mullion = 339,            // FamilyInstance: mullion: The mullion changed, so its type is chosen again
        RoomBoundsChange = 354,   // FamilyInstance: The instance changed as seen by rooms
        Connectors355 = 355,      // FamilyInstance with connectors: Purpose open; listed by the connector manager
        Connectors356 = 356,      // FamilyInstance with connectors: Purpose open; listed by the connector manager
        ColumnAttachmentCheck =
            357,  // FamilyInstance: column: Check the attachment of one column end (index: end: 0 base, 1 top)
        PointOnFace = 365,  // FamilyInstance with a point-on-face driver: The point on its host face
        ControlJoin = 369,  // FamilyInstance: framing, column: What one end is joined to has moved (index: end: 0 or 1)
        FabricationPart = 383,      // fabrication part: Orders connected instances after a fabrication part
        InPlaceFamilyParent = 391,  // any element outside an in-place family: Editing began of an in-place family that
                                    // depends on the element
        GroupedInstance393 = 393,   // FamilyInstance: Purpose open; may be touched on members of a group
        GroupedInstance394 = 394,   // FamilyInstance: Purpose open; may be touched on members of a group
        GroupedInstance395 = 395,   // FamilyInstance: Purpose open; may be touched on members of a group
        TypeChangeRequest = 402,    // FamilyInstance: The user gave the instance another type
        TypeOrigin = 436,           // FamilySymbol: The origin of a type
        FittingConnectors =
            437,            // FamilyInstance: duct, pipe, cable tray or conduit fitting: The connectors of a fitting
        TrussMember = 448,  // FamilyInstance: truss member: The member is placed by its truss
        HostPanel = 468,    // HostObj that is a curtain panel: Read as the seat of a panel, which its inserts follow
        HostInfill = 498,   // HostObj that is an infill: Read as the seat of an infill, which its inserts follow
        ConnectorLink =
            510,  // owner of a connector: A connector stays with what it is connected to (index: connector index)
        ConnectorCalculated = 517,  // owner of a connector: A calculated value of a connector (index: connector index)
        AutoJoins = 529,            // FamilyInstance: All automatic joins of the instance are looked at again
        GridJoins = 530,  // FamilyInstance: column, footing: A change after which joins with grids are looked at again
        StructEnd541 = 541,  // FamilyInstance: framing, column: Purpose open; set-backs and column end planes follow it
                             // (index: end: 0 or 1)
        ConnectorPosition = 550,  // owner of a connector: The position of a connector (index: connector index)
        StructEnd558 = 558,       // FamilyInstance: framing: Purpose open; set-backs follow it (index: end: 0 or 1)
        SystemsSetting = 559,  // settings element of the building systems: One setting for fittings and fixtures of one
                               // kind (index: number of the setting)
        ColumnOptionChange = 561,  // FamilyInstance: column: The column changed its design option
        DesignProperty0 = 570,  // FamilyInstance with design properties: Read as the first kind of design properties;
                                // touched when the design option changes
        GeometryRebuild = 577,  // any element with geometry steps: Touched, it makes the geometry of the element again
        OwnGeometry = 578,  // FamilyInstance with geometry of its own: The geometry that the instance does not share
                            // with its type
        ColumnAttachment = 596,  // FamilyInstance: column: The attachment of one column end (index: end: 0 base, 1 top)
        PrimaryBeamJoin = 610,   // FamilyInstance: framing: The columns joined to an end of the primary beam have moved
                                 // (index: end: 0 or 1)
        ColumnEndMove = 612,  // FamilyInstance: column: A further way by which a column end moves itself (index: end: 0
                              // base, 1 top)
        ColumnCurveValidity = 615,  // FamilyInstance: column: Check that the driving line of a column is valid
        ColumnLevelTracking = 616,  // FamilyInstance: column: The stored distance of a column end to its level (index:
                                    // end: 0 base, 1 top)
        ColumnEndMoved = 617,  // FamilyInstance: column: A column end has moved, so its neighbours follow (index: end:
                               // 0 base, 1 top)
        ColumnEndPlane =
            620,          // FamilyInstance: column: The plane that cuts off a column end (index: end: 0 base, 1 top)
        Family623 = 623,  // Family: Purpose open; only dimensions may follow it
        LabelledSegmentLock =
            624,  // Dimension: The lock of a labelled segment follows its parameter (index: segment index)
        HasLabeledDimensions = 626,  // Family: Whether the family has labelled dimensions
        BorderTileCut = 631,         // FamilyInstance: panel on a tile: Whether the panel is trimmed at the border
        InstanceRefs = 632,          // FamilyInstance: The family references of an instance
        SubInstanceGeomStep = 639,   // FamilyInstance: sub-instance: One geometry step that its super-instance gives it
                                     // (index: id of the geometry step)
        SubInstanceGeomSteps = 640,  // FamilyInstance: sub-instance: Which geometry steps its super-instance gives it
        AdaptiveRefs = 643,          // FamilyInstance: adaptive: The references of an adaptive instance to its points
        LinkedDocument = 649,        // type of a link: The linked document was loaded anew
        AdaptivePointMembership = 659,  // PointElement: A placement point is kept right for its adaptive instance
        SubInstanceRecheck =
            660,  // FamilyInstance: sub-instance: Compares a sub-instance once more after the transaction
        GroupedInstance676 = 676,       // FamilyInstance: Purpose open; may be touched on members of a group
        SettledTypeAndTransform = 746,  // FamilyInstance: Type and transform of the instance are settled
        FixedSketchCurves = 759,        // Family: A curve that must stay fixed belongs to a solved sketch
        Framing763 = 763,   // FamilyInstance: framing: Purpose open; end references and the insertion curve follow it
        Instance770 = 770,  // FamilyInstance: Purpose open; listed by every instance
        AdaptivePoint774 = 774,   // PointElement: Purpose open; the membership of a placement point follows it
        Connectors820 = 820,      // FamilyInstance with connectors: Purpose open; listed by the connector manager
        FamilyTypesFinish = 826,  // Family: The finish of types follows it in their family and in nested ones
        ExplicitHosts = 833,      // FamilyInstance: The elements that the user chose to be cut
        ConnectorDomain =
            872,  // FamilyInstance with connectors: The connectors of one domain (index: connector domain: 1 to 4)
        Connectors873 = 873,         // FamilyInstance with connectors: Purpose open; listed by the connector manager
        FamilyReplica = 877,         // Family: The copies of project elements in the content document are up to date
        FamilyCopiedElements = 891,  // Family: An element changed of which the content document holds a copy
        GeomRefHandleUpdate = 904,   // FamilyInstance: in-place: The handles of an in-place family are computed again
        ColumnAnalyticalModel =
            917,  // FamilyInstance: column with an analytical model: The analytical model follows a changed attachment
        Connectors921 = 921,        // FamilyInstance with connectors: Purpose open; listed by the connector manager
        SettledType = 962,          // FamilyInstance: The type of the instance is settled
        Connectors992 = 992,        // FamilyInstance with connectors: Purpose open; listed by the connector manager
        DivisionProfiles = 1033,    // PartMaker: Profiles for dividing a volume were made, so the parts are made again
        CurveElemEnds = 1037,       // CurveElem: The ends of a curve element that must stay fixed
        AssemblyMatch = 1055,       // FamilyInstance in an assembly: The data by which assemblies are compared
        RailingSupport = 1060,      // FamilyInstance: railing support: The seat of a railing support
        DrivenDimsEval = 1097,      // Family: Driven dimensions must be evaluated again
        DelayedParamWrites = 1099,  // FamilyInstance with connectors: Connector parameters that are written late
        VerticalColumn =
            1104,  // FamilyInstance: vertical column with a curve driver: The transform of a vertical column follows it
        VerticalColumnEnd = 1105,    // FamilyInstance: vertical column with a curve driver: The transform of a vertical
                                     // column follows it (index: end: 0 base, 1 top)
        InsertionCurve = 1106,       // FamilyInstance: framing: The location curve shifted by the justification
        ConnectorInit = 1113,        // FamilyInstance: The connectors of a new type are made
        AirTerminal = 1145,          // FamilyInstance: air terminal: An air terminal follows the duct it sits on
        GroupedInstance1190 = 1190,  // FamilyInstance: Purpose open; may be touched on members of a group
        DesignProperty1 = 1191,  // FamilyInstance with design properties: Read as the second kind of design properties;
                                 // touched when the design option changes
        EndReference = 1214,     // FamilyInstance: framing: The face at which one end is cut off (index: end: 0 or 1)
        FamilyDocument = 1217,   // Family: The content document of a family was replaced or changed by a load
        InstanceParamCheck =
            1233,  // FamilyInstance: Check that a type chosen as a value does not contain itself (index: parameter id)
        SlaveTracker =
            1251,  // FamilySlaveTrackerElem: The lists of slave types and their instances are brought up to date
        SlaveType = 1252,          // FamilySymbol: slave: A slave type appeared or changed
        SlaveTrackerReset = 1253,  // FamilySlaveTrackerElem: A tracker element must be filled again
        TilePatternReload = 1254,  // FamilyInstance: panel on a tile: Check that a reloaded family still fits its tile
        GlobalSlaveTracker =
            1255,               // FamilySlaveTrackerGlobal: Finds the trackers that changed instances and types concern
        InstancePasted = 1256,  // FamilyInstance: The instance was pasted
        TypeParamsAdjusted = 1257,  // FamilySymbol: A type follows changed or removed parameters of its family
        LocationLineOffset =
            1266,  // FamilyInstance: framing: The offset of the location line at one end (index: end: 0 or 1)
        LocationCurve = 1267,  // FamilyInstance: framing: The location curve is computed from the offsets of its ends
        SubInstanceTable = 1274,    // FamilyInstance: Sub-instances are missing, so they are made again
        WallInsertCuts = 1278,      // VWall: The cuts that the types of inserts make in a wall
        Family1279 = 1279,          // Family: Purpose open; every element may follow it
        CouplerParamsCheck = 1305,  // FamilySymbol: coupler: Check the parameters of a coupler type
        InPlaceTypeMove = 1322,     // FamilySymbol: in-place: The type of an in-place family moved with its instance
        SubInstanceCurve = 1344,    // FamilyInstance with or as a sub-instance: The curve of a sub-instance is moved
                                    // through its super-instance
        SubInstanceFlips = 1345,    // FamilyInstance with or as a sub-instance: The flips of a sub-instance are changed
                                    // through its super-instance
        PipeSettings = 1356,        // settings element of the pipes: The settings for pipes
        GeometrySnapshot = 5000,    // any element with geometry steps: The solids as they stand after that list
                                    // (GeomStepList::snapshotAtom) (index: geometry-step list: 1 to 6)
        HostFacesCreation = 5001,   // CeilingAndFloor: The top or bottom faces are made
                                    // (CeilingAndFloor::getTopOrBottomFacesCreationAtom)
        PointPosition = 5002,       // PointElement: The position of a point (PointElement::getPointAtom)
        ProjectCoordinates = 5003,  // GeoLocation: The project coordinates (GeoLocation::getProjectCoordinatesAtom)
        SharedCoordinates = 5004,   // GeoLocation: The shared coordinates (GeoLocation::getSharedCoordinatesAtom)
        SketchAbsorbedCurves = 5005,  // Sketch: The curves taken into a sketch (Sketch::getAbsorbedCurvesAtom)
        SketchPlaneModified = 5006,   // Sketch: The plane of a sketch moved (Sketch::getPlaneModifiedAtom)
        SketchResult = 5007,          // Sketch: The closed loops of a sketch (Sketch::getResultAtom)
        TotalLayersWidth = 5008,  // HostObjAttr: The total width of the layers (HostObjAttr::getTotalLayersWidthAtom)
        HostInfills = 5009,       // HostObj: What demolished inserts leave behind is filled
    };
};
