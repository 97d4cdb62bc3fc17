// The numbers in the operations of Element. Nearly every source sees them: others are with what they belong to.
#pragma once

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

struct FailureSeverity {
    enum Enum : int {
        None = 0,     // no failure
        Warning = 1,  // warning
        Error = 2,    // error that a resolution can clear
        Fatal = 3,    // error that ends the operation
    };
};

struct FlipCapability {
    enum Enum : int {
        None = -1,  // no flip offered
        Kind0 = 0,  // commands as listed, without flip control of the type
        Flip = 2,   // flip commands listed
    };
};

struct RefType {
    enum Enum : int {
        MainModel = 0,    // The element belongs to the main model
        SameOption = 1,   // The element belongs to the same design option
        OtherOption = 2,  // The element belongs to another design option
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
