// Enumerations used by the operations of Element. They are included almost everywhere, so define others next to the
// classes they belong to.
#pragma once

struct CoreId {
    enum Enum : int {
        ConnectHvac = 5219,   // icon of an unconnected duct connector
        EditDiameter = 5271,  // diameter text of a connector
        EditHeight = 5274,    // height text of a connector
        EditWidth = 5277,     // width text of a connector
        EditPoles = 5344,
        EditVoltage = 5345,
        EditApparentLoad = 5348,
        EditApparentLoadPhase = 5349,  // apparent load of phase 1
        TeeToCross = 5413,
        TeeToElbow = 5414,
        ToTee = 5419,          // elbow or cross to tee
        ConnectPiping = 6008,  // icon of an unconnected pipe connector
        EditCircuit = 6155,    // electrical connector that belongs to a system
        FlipFitting = 7278,
        ConnectorControl = 10288,  // connector control and its label
        RotateFitting = 10292,
        PlaceDoor = 32772,
        PlaceWindow = 32773,
        PlaceSpaceTag = 32785,
        PlaceColumn = 32918,  // architectural column
        PlaceComponent = 33003,
        FlipHand = 33027,           // hand
        FlipFacing = 33028,         // facing
        FlipSingle = 33029,         // single arrow
        CreateControlIcon = 33034,  // control of "create similar"
        PlaceMullion = 33200,
        PlaceRoomTag = 33208,
        PlaceSymbol = 33221,  // annotation symbol
        PlaceTag = 33329,     // tag for a model category
        PlaceDetailComponent = 33424,
        EditInPlaceFamily = 33544,  // except masses
        CopyElements = 33696,
        PlaceParking = 33698,
        PlaceAreaTag = 33718,
        PlaceTitleBlock = 33806,
        QuarterPointControl = 33920,  // quarter-point control of a closed curve
        PlaceBeam = 34972,
        PlaceBrace = 34973,
        PlaceStructuralColumn = 34974,  // structural column, if no element is given
        PlaceSpanDirection = 34980,
        PlaceFoundation = 35114,  // isolated foundation
        PlaceMaterialTag = 35145,
        PlaceElementKeynote = 35158,  // any other kind
        PlaceKeynoteKind1 = 35159,
        PlaceKeynoteKind2 = 35160,
        PlaceMultiCategoryTag = 35203,
        PlacePathReinforcementSpan = 35228,
        PlaceVerticalColumn = 35680,  // structural column without a curve
        PlaceSlantedColumn = 35681,   // structural column with a curve
        SeparateFamilies = 35756,
        PlaceFabricSpan = 35793,
        PlaceSiteComponent = 40239,
        PlaceMass = 42644,
        EditInPlaceMass = 42645,
        PlaceTruss = 43213,
        FlipWorkPlane = 46191,  // offered if the type has no flip control
        PlaceBeamSystemTag = 46567,
        DragCurveEnd = 46624,  // end of a line-based instance
        PlaceAreaReinforcementSpan = 46959,
        EditRadius = 49901,  // bend radius of a fitting
    };
};

struct FailureSeverity {
    enum Enum : int {
        None = 0,
        Warning = 1,
        Error = 2,  // can be resolved
        Fatal = 3,  // aborts the operation
    };
};

struct FlipCapability {
    enum Enum : int {
        None = -1,  // no flip offered
        Kind0 = 0,  // commands as listed, without the type's flip control
        Flip = 2,   // flip commands are listed
    };
};

struct RefType {
    enum Enum : int {
        MainModel = 0,    // in the main model
        SameOption = 1,   // in the same design option
        OtherOption = 2,  // in another design option
    };
};

struct ViewDetailLevel {
    enum Enum : int {
        Undefined = 0,  // not specified
        Coarse = 1,
        Middle = 2,
        Detailed = 3,
    };
};
