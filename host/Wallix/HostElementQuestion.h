// Properties of possible hosts that other modules query from the family module.
#pragma once

struct HostElementQuestion {
    enum Enum : int {
        IsHost = 0,
        IsHostToo = 1,     // the same
        TakesInserts = 2,  // has no curtain grid; includes the sample host of a family
        IsInfill = 3,
        IsHostPanel = 4,
        IsSubWall = 5,
        IsStackedWall = 6,
        IsCurtainWall = 7,
    };
};
