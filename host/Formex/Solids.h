// Making solids. Each operation adds to the target and names what it makes through the target's generator; on failure
// the target is as it was. Results: 0 done, 5 unfit input, 28 the operation failed, 29 an operand is no solid.
#pragma once

#include "Formex/Enumerations.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class Face;
class FaceHist;
class Geometry;
class Plane;
struct XYZ;

// Closed loops in a plane, moved along its normal from the start to the end distance. The loops may hold others, which
// are holes. Faces: (201, 0) at the start, (201, 1) at the end, and (202, tag) along the curve with that tag.
Err extrudeLoops(Geometry* target, const OwnerArr<CurveLoop>& loops, const XYZ& normal, double start, double end);

// ---- Booleans -----------------------------------------------------------------------------------------------------
// The target's faces stay the objects that they are, with id, style and surface; one that is gone can still be read as a
// consumed face. No face is split: it may get several outer loops. Where faces of both lie on each other, the target's
// holds. The target may be a single face, which is then trimmed.

struct BooleanOptions {
    int index = -1;                 // the last key in the histories of what comes from the second solid
    bool keepFormerLoops = false;   // openings: a face remembers what bounded it before
    bool forceKernel = false;       // no short cuts; for tests
};
using BooleanOptionsAbsorb = BooleanOptions;
using BooleanOptionsCopy = BooleanOptions;

Err booleanSolidsAbsorbSecondOperand(Geometry* target, Owner<Geometry> solid, BooleanOperation::Enum operation,
                                     const BooleanOptions& options = BooleanOptions());
Err booleanSolidsCopySecondOperand(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                                   const BooleanOptions& options = BooleanOptions());

// Takes away what lies on the side to which the plane's normal points. The cut is closed by one face for all bodies; it is
// named by the history, and handed out, null when nothing was cut.
Err trimByPlane(Geometry* target, const Plane& plane, const FaceHist* cutFaceHistory = nullptr, Face** cutFace = nullptr,
                const BooleanOptions& options = BooleanOptions());
