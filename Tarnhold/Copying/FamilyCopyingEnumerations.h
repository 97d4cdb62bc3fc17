// Result codes for copies that watch their original.
#pragma once

struct MaintainFixturePhaseError {
    enum Enum : int {
        None = 0,               // no violation
        CreatedDiffers = 1,     // created phase differs
        DemolishedDiffers = 2,  // demolished phase differs
        BothDiffer = 3,
    };
};
