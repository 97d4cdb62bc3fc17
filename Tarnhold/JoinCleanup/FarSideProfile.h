// The cross-section of the space behind a member, as seen by another member that runs into it.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class CurveLoop;
class GPolyCurve;

struct FarSideInput {
    const GPolyCurve* profile;  // of the member, in its own plane
    XYZ across, upwards;        // the axes of that plane
    XYZ along;                  // direction of the member
    XYZ direction;              // direction of the other, towards this one
    double extension;           // depth of the space
    double span;                // how far it extends above and below the member
};

// A closed loop in the plane of the profile. Its inner side follows the far side of the section, without pockets that
// the other member can't reach. `isFlat`: the far side is a single straight line from top to bottom.
Err removeProfileShadows(const FarSideInput& input, Owner<CurveLoop>* loop, bool* isFlat);
