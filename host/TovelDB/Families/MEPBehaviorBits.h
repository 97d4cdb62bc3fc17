// How a family's fittings behave in pipe, duct and tray runs. The bits can be combined.
#pragma once

struct MEPBehaviorBits {
    enum Enum : int {
        Elbow = 2,             // can become a tee; bend of a tray or conduit
        Tee = 4,               // can become a cross or an elbow
        Cross = 8,             // can become a tee
        InRun = 16,            // inline, like a valve; can only be moved across the run
        Union = 32,            // union-like; may be removed between two ends
        Takeoff = 64,          // sits on a curve; its length can be an instance parameter
        OtherTakeoff = 128,    // behaves the same as Takeoff
        TakeoffOnCurve = 256,  // keeps its length from the curve
        FixedPlacement = 512,  // takeoff that can't be placed separately; size is read-only
        SizeTested = 1024,     // whether the size is writable depends on the fixed parameters
        BendOnly = 32768,      // tray or conduit bend with two connectors
    };
};
