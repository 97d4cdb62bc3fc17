// Operations on single faces: intersections, coincidence, splitting and merging.
#pragma once

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Arr.h"
#include "Ostrel/VecOps.h"

class GLine;
class Geometry;
class Trf;

// ---- Intersections (FaceTools_Meet.cpp) ---------------------------------------------------------------------------
// Both use the boundary from before openings were cut. An insert that moves by less than its width therefore still
// finds the face that contains its own opening. Return whether there is a hit.

// With `within`, only the face itself including its boundary; otherwise its whole surface.
bool intersectFaceWithLine(const Face& face, const GLine& line, Arr<UV>* hits, double eps = kVecTolerance,
                           bool within = true);
// Also returns hits in holes.
bool doesLineIntFaceInOuterBd(const Face& face, const GLine& line, Arr<UV>* hits);

// Whether they are on the same surface, regardless of their boundaries. `relative` maps b's coordinates to a's.
bool facesAreCoincident(const Face& a, const Face& b, bool* sameSense = nullptr, double eps = kVecTolerance,
                        const Trf* relative = nullptr);
// Whether part of the edge is in the face.
Err edgeOverlapsFace(const Edge& edge, const Face& face, double eps, bool* overlaps);

// ---- Splitting and merging (FaceTools_Split.cpp) ------------------------------------------------------------------

// Merges a coplanar face into the first one. Common edges disappear.
Err mergeFaces(Face* first, const Face& other);
// Turns each outer loop of a face into a separate face. All but the first are new and named after the original.
Err splitFacesWithMultipleOuterLoops(Geometry* geometry);
// The same, but leaves the face unchanged. The pieces stand alone but refer to their neighbours. If there is only one
// outer loop, there are no pieces.
Err splitDisjointContoursIntoSeparateFaces(const Face& face, Geometry* geometry, bool* wasSplit,
                                           OwnerArr<Face>* pieces);
Err removeLoopFromFace(Face* face, int loop);
Err removeLoopFromFace(const EdgeLoop* loop);

// Offsets the sides of a stand-alone planar face inwards, each by the width given for the adjacent face.
class OffsetBoundaryBySideFaceHelper {
public:
    explicit OffsetBoundaryBySideFaceHelper(const Face& face)
        : m_face(face.standAloneCopy(nullptr, nullptr, &m_copies)) {
        for (const auto& [edge, copy] : m_copies)
            m_sideFaces[copy] = edge->getOtherFace(&face);
    }
    Err setFaceOffset(const Face* sideFace, double width);
    // The remaining core; null if there is none.
    Owner<Face> makeCore() const;

private:
    kvo::Map<const Edge*, Edge*> m_copies;
    Owner<Face> m_face;
    kvo::Map<const Edge*, const Face*> m_sideFaces;
    kvo::Map<const Face*, double> m_widths;
};
// Cuts the next band along the sides off the remaining face. If no core would remain, it fails and leaves the face
// unchanged.
Err splitFaceByOffsettingSideFaces(Owner<Face>* face, const OffsetBoundaryBySideFaceHelper& offsetter,
                                   Owner<Face>* band);
