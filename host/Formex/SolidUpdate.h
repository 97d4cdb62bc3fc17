// Puts the result of an operation in the place of a solid's body. The solid's own faces and edges live on in it.
#pragma once

#include "Formex/Geometry.h"
#include "Formex/KernelResult.h"
#include "Formex/Solids.h"

#include <functional>

struct SolidUpdate {
    Owner<Geometry> made;
    // Of each face and edge made: operand 0 is the target, 1 the other solid.
    std::vector<KernelResult::Source> faceSources, edgeSources;
    // How a face of the other solid is named, by its index there; otherwise as a copy.
    std::function<FaceHist(int)> nameOther;

    void apply(Geometry* target, const Geometry* other, const BooleanOptions& options);
};

// What comes from a second operand looks as it did there. It gets an id with the old one in its history, unless both
// have the same generator.
void inheritFace(Face* face, const Face& old, const Geometry& operand, GeomGenerator* generator, int index);
// The pieces of one of its edges: the first stands for the edge, the others are to be named as new ones.
void inheritEdge(std::vector<Edge*> pieces, const Edge& old, const Geometry& operand, GeomGenerator* generator,
                 int index);
