// The types of resolutions and of the callbacks that perform them.
#pragma once

struct FailureCallbackType {
    enum Enum : int {
        DeleteElements = 2,           // DeleteElements
        UnlockConstraints = 9,        // UnlockConstraints: unlocks dimensions
        UnjoinStructElement = 20,     // UnjoinStructElement: unjoins a framing or column end
        MakeWallBearing = 21,         // MakeWallBearing: makes walls load-bearing
        SilentUnjoin = 30,            // SilentUnjoin: unjoins an end without asking
        RemoveAdjustedJoin = 57,      // RemoveEndsFromAdjustEndGStep: removes ends from the old join clean-up
        UnjoinColumnFromTarget = 58,  // UnjoinColumnFromTarget: detaches a column from its target
        CloneAndTailorFamily = 59,    // CloneAndTailorFamily: creates a suitable type for an instance
        RemoveConcreteJoin = 67,      // RemoveEndsFromConcreteJoinGStep: removes ends from the concrete join clean-up
        DoNothing = 69,               // DoNothingResolution
        ResetSlantedColumnOffsets = 74,  // ResetSlantedColumnOffsets: resets the end offsets of a slanted column
        RemoveExpression = 76,           // RemoveExpression: removes formulas
        RemoveEndReference = 82,         // RemoveEndReference: removes an end reference
        ResetInstParamToDefault = 83,    // ResetInstParamToDefault: resets a value to that of the type
    };
};

struct FailureResolutionType {
    enum Enum : int {
        DeleteElements = 3,
        ChangeElement = 6,  // changes the element or sets a default value
        Detach = 7,         // unjoins or detaches
        UnlockConstraints = 9,
        Custom = 100000,  // described by the caption
    };
};
