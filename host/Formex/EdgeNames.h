// Names for edges that no operand brought along.
#pragma once

#include <vector>

class Edge;
class Geometry;

// Ends an operation: see GeomEdit::finish. An edge without an id is named after the two faces that meet in it, and,
// when they meet several times, after its place along the line in which they meet. Where a cutter ended a single face,
// the cutter's face is the second one. Without a generator an edge stays unnamed.
void finishAndNameEdges(Geometry& geometry, bool idsChanged = false, const Geometry* cutter = nullptr);

// Makes edges that an operation brought about run forward along the face that was there first, however it was done.
void runAlongOlderFace(const std::vector<Edge*>& edges);
