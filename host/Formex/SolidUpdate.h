// Replaces a solid's body by the result of an operation. Existing face and edge objects of the solid are kept.
#pragma once

#include "Formex/Geometry.h"
#include "Formex/KernelResult.h"
#include "Formex/Solids.h"

#include <functional>

struct SolidUpdate {
    Owner<Geometry> made;
    // The source of each new face and edge: operand 0 is the target, the others follow.
    std::vector<KernelResult::Source> faceSources, edgeSources;
    // The history for a face of the other solid, by its index there. If empty, the face is named as a copy.
    std::function<FaceHist(int)> nameOther;

    void apply(Geometry* target, const Geometry* other, const BooleanOptions& options);

    struct Other {
        const Geometry* solid;
        int index;  // instead of that in the options
    };
    // For several solids that are apart from each other. Ids are the same as if they were applied one by one. Returns
    // false and changes nothing if the result doesn't show what these would be.
    bool applyAll(Geometry* target, const std::vector<Other>& others, const BooleanOptions& options);
};

// A face from the second operand keeps its appearance. It gets a new id whose history contains the old one, unless both
// solids have the same generator.
void inheritFace(Face* face, const Face& old, const Geometry& operand, GeomGenerator* generator, int index);
// The pieces of one of its edges: the first one represents the edge, the others are named as new edges.
void inheritEdge(std::vector<Edge*> pieces, const Edge& old, const Geometry& operand, GeomGenerator* generator,
                 int index);
