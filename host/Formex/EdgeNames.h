// Names edges that don't come from an operand.
#pragma once

#include <vector>

class Edge;
class GeomGenerator;
class Geometry;

// Completes an operation (see GeomEdit::finish). Edges without an id are named after the two faces that they connect.
// If these have several common edges, the name also contains the position along their intersection. If a cutter has
// left a single face, the cutter's face counts as the second one. Without a generator, edges stay unnamed.
void finishAndNameEdges(Geometry& geometry, bool idsChanged = false, const Geometry* cutter = nullptr);

// The same for some edges of a solid. The other edges' ids are taken; those of the given edges are added to them.
class TakenIds {
public:
    void set(int id, bool isTaken = true);
    bool contains(int id) const { return id >= 0 && id < int(m_ids.size()) && m_ids[id]; }

private:
    std::vector<bool> m_ids;
};
void nameEdges(GeomGenerator* generator, const std::vector<Edge*>& edges, TakenIds* taken,
               const Geometry* cutter = nullptr);

// Makes new edges run forward along the older of their faces. This way, the direction doesn't depend on how the
// operation was carried out.
void runAlongOlderFace(const std::vector<Edge*>& edges);
