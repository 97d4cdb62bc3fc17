// Creates solids. Each operation adds to the target and names new parts through the target's generator; on failure, the
// target is unchanged. Results: Err_InvalidInput, Err_ModelingFailed, or Err_BadOperand if an operand isn't a solid.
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

// Extrudes closed loops in a plane along its normal, from the start to the end distance. Loops within others are holes.
// Histories of the faces (FaceHistoryKind): (SweepCap, 0) at the start, (SweepCap, 1) at the end, and (SweepSide, tag)
// along the curve with that tag.
Err extrudeLoops(Geometry* target, const OwnerArr<CurveLoop>& loops, const XYZ& normal, double start, double end);

// Sweeps profile loops along a path of smoothly connected curves, or of lines with mitred corners. The loops are
// perpendicular to the path, at a raw parameter of one of its curves. Each end can be trimmed by a surface. Histories
// of the faces: (SweepCap, 0) and (SweepCap, 1) at the ends, and (SweepSide, tag in the profile, tag in the path). A
// closed path produces a ring without ends. A circle swept round a circle has two halves, the second named with -3 -
// tag in the path. A path with curves other than lines and arcs must not have corners.
Err createSweptSolid(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                     const OwnerArr<CurveLoop>& profile, const Surface* startTrim = nullptr,
                     const Surface* endTrim = nullptr);

// ---- Booleans -----------------------------------------------------------------------------------------------------
// Faces of the target remain the same objects, with their id, style and surface; removed ones can still be read as
// consumed faces. Faces are never split, but may get several outer loops. If faces of both solids coincide, the
// target's is kept. Open shells of the target, including single faces, are trimmed and stay open.

struct BooleanOptions {
    int index = -1;                // the last key in the histories of parts from the second solid
    bool keepFormerLoops = false;  // for openings: faces store their previous boundary
    bool forceKernel = false;      // disables fast paths; for tests
};
using BooleanOptionsAbsorb = BooleanOptions;
using BooleanOptionsCopy = BooleanOptions;

Err booleanSolidsAbsorbSecondOperand(Geometry* target, Owner<Geometry> solid, BooleanOperation::Enum operation,
                                     const BooleanOptions& options = BooleanOptions());
Err booleanSolidsCopySecondOperand(Geometry* target, const Geometry& solid, BooleanOperation::Enum operation,
                                   const BooleanOptions& options = BooleanOptions());

// One of several operands: either a solid, or everything within a closed loop along a direction, between two distances
// from the loop's first point.
struct SecondOperand {
    const Geometry* solid = nullptr;
    const CurveLoop* outline = nullptr;
    XYZ direction{};
    double from = -std::numeric_limits<double>::infinity();
    double to = std::numeric_limits<double>::infinity();
    int index = -1;  // replaces the index in the options
    Err result = Err_Success;
};
// Equivalent to a call for each operand in turn, with the same ids, but faster if several separate operands need the
// kernel. Failed operands are skipped, and so are all remaining ones once nothing is left. Returns the first error.
Err booleanSolidsCopySecondOperands(Geometry* target, std::vector<SecondOperand>* operands,
                                    BooleanOperation::Enum operation, const BooleanOptions& options = BooleanOptions());

// Removes the part on the side to which the plane's normal points. The cut is closed by a single face for all bodies,
// which gets the given history and is returned in `cutFace`; null if nothing was cut. Open shells stay open.
Err trimByPlane(Geometry* target, const Plane& plane, const FaceHist* cutFaceHistory = nullptr,
                Face** cutFace = nullptr, const BooleanOptions& options = BooleanOptions());

// ---- Further operations -------------------------------------------------------------------------------------------

// Hides edges between smoothly connected faces: all of them, or only those with the given ids.
void hideEdgesBetweenTangentFaces(Geometry* geometry, double angle, const kvo::Set<int>* edgeIds = nullptr);

// Extends or shortens a solid so that it ends at the target. The end faces are replaced by new ones on the target's
// surfaces, with the history (SewnFace, index in the target, old end face); the faces along the solid are kept. The
// target is a single surface of any kind, or an open shell that the extended solid passes through.
Err SewShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options = BooleanOptions());
Err SewShell(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options = BooleanOptions());

// Moves faces along their normals, outwards for a positive distance. Adjacent faces are adapted.
Err offsetFaces(Geometry* geometry, const Arr<Face*>& faces, double distance);

// Creates a solid between two distances along the normal of a planar face, which may belong to another solid. Histories
// of the faces: (base kind, face) at the bottom, (SideFace, edge) at the sides, (cap kind, face) at the top. Edges of
// the base have (BaseEdge, edge).
Err thickenFace(Geometry* target, const Face& face, double start, double end,
                int baseKind = FaceHistoryKind::FaceOnLoops, int capKind = FaceHistoryKind::CapFace);
// Turns a single planar face into a solid by extruding it along the direction. The face remains as its base.
Err extrudeOpenShell(Geometry* shell, const XYZ& direction, double distance);
// Creates only side faces, named after the curves of the loop, which may be open. Their normals point to the right of
// the curves.
Err extrudeShellFromCurveLoop(Geometry* target, const CurveLoop& loop, const XYZ& direction, double depth);
// A rectangular face over an envelope of the plane; null if the envelope is empty.
Face* makeFaceForEnvelope(Geometry* target, const Plane& plane, const Envelope& envelope, const FaceHist& history,
                          const EdgeHist (&edgeHistories)[4]);

// Cuts an opening through the whole solid: everything within the closed loop, along the direction. The faces of the
// opening have the history (CopiedFace, tag of the loop's curve, index of the options).
Err cutThrough(Geometry* target, const CurveLoop& outline, const XYZ& direction,
               const BooleanOptions& options = BooleanOptions());
