// How the fittings of a family behave in their run; a family can have several of these.
#pragma once

struct MEPBehaviorBits {
    enum Enum : int {
        Elbow = 2,             // elbow, can become a tee; bend of a tray or conduit
        Tee = 4,               // tee, can become a cross or an elbow
        Cross = 8,             // cross, can become a tee
        InRun = 16,            // lies in a run, as valves do; it is moved across that
        Union = 32,            // union-like, may be removed between two ends
        Takeoff = 64,          // sits on a curve; its length can be a value of the instance
        OtherTakeoff = 128,    // another kind, which behaves the same
        TakeoffOnCurve = 256,  // takeoff that keeps a length from the curve
        FixedPlacement = 512,  // takeoff that cannot be placed by itself; size not writable
        SizeTested = 1024,     // size writability depends on the fixed parameters
        BendOnly = 32768,      // bend of a tray or conduit with two connectors
    };
};
