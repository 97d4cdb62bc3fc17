// The lists of geometry steps that an element goes through, in this order.
#pragma once

struct GStepType {
    enum Enum : int {
        NonSolid = 1,    // Step and list of anything but a solid: reference lines, analytical curves
        Element = 2,     // Step and list of the own solid: geometry of a type, its copy in an instance
        Join = 3,        // Step and list of join clean-up and border trims
        Cut = 4,         // Step and list of the cuts by inserts and openings
        Finish = 5,      // Step and list after the cuts
        FaceSplit = 6,   // Step and list of split faces
        JoinedEnds = 7,  // A state only: within Join, before the steps that run after the others
    };
};
