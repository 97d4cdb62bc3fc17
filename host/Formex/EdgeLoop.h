// One closed boundary of a face. Outer loops run counter-clockwise seen from outside the solid, holes clockwise.
#pragma once

#include "Ostrel/Arr.h"

class Edge;
class Face;
struct XYZ;

// An edge and the direction in which a loop uses it.
struct EdgeUse {
    Edge* edge = nullptr;
    int side = 0;  // 0: forward
    const XYZ& start() const;
    const XYZ& end() const;
    friend bool operator==(const EdgeUse&, const EdgeUse&) = default;
};

class EdgeLoop {
public:
    EdgeLoop() = default;
    explicit EdgeLoop(Arr<EdgeUse> edges, bool isOuter = true) : m_edges(std::move(edges)), m_isOuter(isOuter) {}

    Face* getFace() const { return m_face; }
    bool isOuter() const { return m_isOuter; }
    int getNumEdges() const { return m_edges.size(); }
    Edge* getEdge(int index) const { return m_edges[index].edge; }
    Edge* getFirstEdge() const { return m_edges.empty() ? nullptr : m_edges[0].edge; }
    const Arr<EdgeUse>& getUses() const { return m_edges; }
    const EdgeLoop* nextLoop() const;  // of the same face; null after the last one

private:
    friend class GeomBody;
    friend class GeomEdit;
    Face* m_face = nullptr;
    Arr<EdgeUse> m_edges;
    bool m_isOuter = true;
    bool m_isInOrder = false;  // starts with its lowest edge
};
