// The lists of geometry steps, in the order in which they run.
#pragma once

struct GStepType {
    enum Enum : int {
        NonSolid = 1,    // everything that isn't a solid: reference lines, analytical curves
        Element = 2,     // the element's own solid: geometry of a type, or its copy in an instance
        Join = 3,        // join clean-up and trimming at borders
        Cut = 4,         // cuts by inserts and openings
        Finish = 5,      // steps after the cuts
        FaceSplit = 6,   // split faces
        JoinedEnds = 7,  // only a snapshot: after Join, but without its steps that run after the others
    };
};
