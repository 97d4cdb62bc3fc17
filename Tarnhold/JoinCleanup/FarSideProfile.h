// The section of the room behind a member, as seen by one that comes towards it.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class CurveLoop;
class GPolyCurve;

struct FarSideInput {
    const GPolyCurve* profile;  // of the member, in its own plane
    XYZ across, upwards;        // the axes of that plane
    XYZ along;                  // how the member runs
    XYZ direction;              // how the other comes
    double extension;           // how far the room reaches
    double span;                // and how far above and below the member
};

// A closed loop in the plane of the profile. Its inner side is the far side of the section, without the pockets into
// which the other does not look. `isFlat`: the far side is one straight line, all the way up and down.
Err removeProfileShadows(const FarSideInput& input, Owner<CurveLoop>* loop, bool* isFlat);
