// Single faces: what meets them, whether two lie on each other, and taking them apart or together.
#pragma once

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Arr.h"
#include "Ostrel/VecOps.h"

class GLine;
class Geometry;
class Trf;

// ---- Meetings (FaceTools_Meet.cpp) --------------------------------------------------------------------------------
// Both test what bounded the face before openings were cut: an insert that moves by less than its width still finds the
// face in which its own opening is. Returns whether there is a hit.

// Within: the face itself, its boundary included; otherwise all of its surface.
bool intersectFaceWithLine(const Face& face, const GLine& line, Arr<UV>* hits, double eps = kVecTolerance,
                           bool within = true);
// Also what goes through a hole.
bool doesLineIntFaceInOuterBd(const Face& face, const GLine& line, Arr<UV>* hits);

// Whether they lie on the same surface; the bounds are not compared. The transform leads from b's coordinates to a's.
bool facesAreCoincident(const Face& a, const Face& b, bool* sameSense = nullptr, double eps = kVecTolerance,
                        const Trf* relative = nullptr);
// Whether a part of the edge lies in the face.
Err edgeOverlapsFace(const Edge& edge, const Face& face, double eps, bool* overlaps);

// ---- Taking apart and together (FaceTools_Split.cpp) --------------------------------------------------------------

// Unites a face in the same plane into the first one. Edges that both had are gone.
Err mergeFaces(Face* first, const Face& other);
// Every outer loop of a face becomes a face; those after the first are new, named after it.
Err splitFacesWithMultipleOuterLoops(Geometry* geometry);
// The same for a face that stays as it is. The pieces stand alone but know their neighbours; with one outer loop there
// are none.
Err splitDisjointContoursIntoSeparateFaces(const Face& face, Geometry* geometry, bool* wasSplit,
                                           OwnerArr<Face>* pieces);
Err removeLoopFromFace(Face* face, int loop);
Err removeLoopFromFace(const EdgeLoop* loop);

// Moves the sides of a planar face that stands alone inwards, each by the width given for the face beyond it.
class OffsetBoundaryBySideFaceHelper {
public:
    explicit OffsetBoundaryBySideFaceHelper(const Face& face)
        : m_face(face.standAloneCopy(nullptr, nullptr, &m_copies)) {
        for (const auto& [edge, copy] : m_copies)
            m_sideFaces[copy] = edge->getOtherFace(&face);
    }
    Err setFaceOffset(const Face* sideFace, double width);
    // What is left inside; null when nothing is.
    Owner<Face> makeCore() const;

private:
    kvo::Map<const Edge*, Edge*> m_copies;
    Owner<Face> m_face;
    kvo::Map<const Edge*, const Face*> m_sideFaces;
    kvo::Map<const Face*, double> m_widths;
};
// Cuts the band along the sides off what earlier calls left. When no core would remain it fails and leaves the face.
Err splitFaceByOffsettingSideFaces(Owner<Face>* face, const OffsetBoundaryBySideFaceHelper& offsetter,
                                   Owner<Face>* band);
