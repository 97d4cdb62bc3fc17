// What other modules ask the family module about an element that may hold inserts.
#pragma once

struct HostElementQuestion {
    enum Enum : int {
        IsHost = 0,
        IsHostToo = 1,     // the same
        TakesInserts = 2,  // no curtain grid; also the host that a family is drawn for
        IsInfill = 3,
        IsHostPanel = 4,
        IsSubWall = 5,
        IsStackedWall = 6,
        IsCurtainWall = 7,
    };
};
