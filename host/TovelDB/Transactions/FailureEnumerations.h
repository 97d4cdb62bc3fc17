// How failures are cleared: what resolutions do, and the callbacks that do it.
#pragma once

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
        ResetInstParamToDefault = 83,    // Gives an instance the value of its type (ResetInstParamToDefault)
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
