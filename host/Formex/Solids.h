// Making solids. Each operation adds to the target and names what it makes through the target's generator; on failure
// the target is as it was. Results: Err_InvalidInput, Err_ModelingFailed, or Err_BadOperand when an operand is no
// solid.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

#include <limits>
#include <vector>

class CurveLoop;
class EdgeHist;
class Envelope;
class Face;
class FaceHist;
class Geometry;
class Plane;
class Surface;

// Closed loops in a plane, moved along its normal from the start to the end distance. The loops may hold others, which
// are holes. Faces: (201, 0) at the start, (201, 1) at the end, and (202, tag) along the curve with that tag.
Err extrudeLoops(Geometry* target, const OwnerArr<CurveLoop>& loops, const XYZ& normal, double start, double end);

// Profile loops moved along a path of curves that follow one another smoothly, or with mitres between lines. The loops
// stand square on the path, at a raw parameter of one of its curves. Each end may reach to a surface. Faces: (201, 0)
// and (201, 1) at the ends, and (202, tag in the profile, tag in the path). A closed path makes a ring without ends; a
// circle swept round a circle has two halves, the second named with -3 - tag in the path. A path with other curves than
// lines and arcs has no corners.
Err createSweptSolid(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                     const OwnerArr<CurveLoop>& profile, const Surface* startTrim = nullptr,
                     const Surface* endTrim = nullptr);

// ---- Booleans -----------------------------------------------------------------------------------------------------
// The target's faces stay the objects that they are, with id, style and surface; one that is gone can still be read as
// a consumed face. No face is split: it may get several outer loops. Where faces of both lie on each other, the
// target's holds. Open shells of the target, single faces too, are trimmed and stay open.

struct BooleanOptions {
    int index = -1;                // the last key in the histories of what comes from the second solid
    bool keepFormerLoops = false;  // openings: a face remembers what bounded it before
    bool forceKernel = false;      // no short cuts; for tests
};
using BooleanOptionsAbsorb = BooleanOptions;
using BooleanOptionsCopy = BooleanOptions;

Err booleanSolidsAbsorbSecondOperand(Geometry* target, Owner<Geometry> solid, BooleanOperation::Enum operation,
                                     const BooleanOptions& options = BooleanOptions());
Err booleanSolidsCopySecondOperand(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                                   const BooleanOptions& options = BooleanOptions());

// One of several that change a target: a solid, or all that lies inside a closed loop along a direction, between two
// distances from the loop's first point.
struct SecondOperand {
    const Geometry* solid = nullptr;
    const CurveLoop* outline = nullptr;
    XYZ direction{};
    double from = -std::numeric_limits<double>::infinity();
    double to = std::numeric_limits<double>::infinity();
    int index = -1;  // takes the place of the one in the options
    Err result = Err_Success;
};
// The same as a call for each in turn, and with the same ids, but faster where several that lie apart need the solid
// kernel. One that fails is passed over, and so are all that follow when nothing is left. Returns the first failure.
Err booleanSolidsCopySecondOperands(Geometry* target, std::vector<SecondOperand>* operands,
                                    BooleanOperation::Enum operation, const BooleanOptions& options = BooleanOptions());

// Takes away what lies on the side to which the plane's normal points. The cut is closed by one face for all bodies; it
// is named by the history, and handed out, null when nothing was cut. Open shells stay open.
Err trimByPlane(Geometry* target, const Plane& plane, const FaceHist* cutFaceHistory = nullptr,
                Face** cutFace = nullptr, const BooleanOptions& options = BooleanOptions());

// ---- Further operations -------------------------------------------------------------------------------------------

// Hides the edges in which two faces go over into each other without a crease: all of them, or those with the given
// ids.
void hideEdgesBetweenTangentFaces(Geometry* geometry, double angle, const kvo::Set<int>* edgeIds = nullptr);

// Lengthens or shortens a solid until it ends on the target: the end faces give way to new ones on the target's
// surfaces, (203, place in the target, old end face). The faces along the solid stay. The target is one surface of any
// kind, or an open shell that the lengthened solid runs through.
Err SewShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options = BooleanOptions());
Err SewShell(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options = BooleanOptions());

// Moves faces of a solid along their normals, outwards for a positive distance. Neighbours follow.
Err offsetFaces(Geometry* geometry, const Arr<Face*>& faces, double distance);

// A solid between two distances along the normal of a planar face, which may belong to another solid. Faces: (base
// kind, face) below, (3, edge) at the sides, (cap kind, face) above; the edges of the base: (26, edge).
Err thickenFace(Geometry* target, const Face& face, double start, double end,
                int baseKind = FaceHistoryKind::FaceOnLoops, int capKind = FaceHistoryKind::CapFace);
// Closes a single planar face into a solid that reaches a distance to the side of the direction. The face stays its
// base.
Err extrudeOpenShell(Geometry* shell, const XYZ& direction, double distance);
// Side faces only, named after the curves of the loop, which may be open. Their normals point to the right of the
// curves.
Err extrudeShellFromCurveLoop(Geometry* target, const CurveLoop& loop, const XYZ& direction, double depth);
// A rectangular face over an envelope of the plane. Null when it is empty.
Face* makeFaceForEnvelope(Geometry* target, const Plane& plane, const Envelope& envelope, const FaceHist& history,
                          const EdgeHist (&edgeHistories)[4]);

// Cuts an opening right through a solid: what lies inside the closed loop, all along the direction. Faces of the
// opening: (5, tag of the loop's curve, index of the options).
Err cutThrough(Geometry* target, const CurveLoop& outline, const XYZ& direction,
               const BooleanOptions& options = BooleanOptions());
