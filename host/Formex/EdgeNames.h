// Names edges that don't come from an operand.
#pragma once

#include <vector>

class Edge;
class Geometry;

// Completes an operation (see GeomEdit::finish). Edges without an id are named after the two faces that they connect.
// If these have several common edges, the name also contains the position along their intersection. If a cutter has
// left a single face, the cutter's face counts as the second one. Without a generator, edges stay unnamed.
void finishAndNameEdges(Geometry& geometry, bool idsChanged = false, const Geometry* cutter = nullptr);

// Makes new edges run forward along the older of their faces. This way, the direction doesn't depend on how the
// operation was carried out.
void runAlongOlderFace(const std::vector<Edge*>& edges);
