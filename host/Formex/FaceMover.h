// Puts faces of a solid onto other surfaces, while all its faces and edges stay: neighbours grow or shrink along
// themselves.
#pragma once

#include "Formex/Geometry.h"

#include <map>
#include <set>
#include <vector>

class FaceMover {
public:
    explicit FaceMover(Geometry& geometry) : m_geometry(geometry) {}
    void setSurface(const Face* face, const SharedConst<Surface>& surface, bool isReversed);
    // Fails when corners would pass each other, or when more than three faces meet in one that moves.
    Err plan();
    void apply();

private:
    const Surface& surfaceOf(const Face& face) const;
    bool slideAlongSide(const std::vector<const Edge*>& edges, XYZ* point) const;
    bool slideOnClosedEdge(const std::set<int>& faces, XYZ* point) const;
    bool findMeeting(const std::set<int>& faces, XYZ* point) const;  // of three faces
    Err placeCorners();
    Err placeEdge(const Edge& edge);

    struct Move {
        SharedConst<Surface> surface;
        bool isReversed;
    };
    Geometry& m_geometry;
    std::map<int, Move> m_moves;
    std::vector<XYZ> m_ends;  // two for each edge
    std::vector<bool> m_isChanged;
    std::vector<SharedConst<GCurve>> m_curves;
};
