// Moves faces of a solid to other surfaces. No face or edge is added or removed; adjacent faces are extended or
// shortened.
#pragma once

#include "Formex/Geometry.h"

#include <map>
#include <set>
#include <vector>

class FaceMover {
public:
    explicit FaceMover(Geometry& geometry) : m_geometry(geometry) {}
    void setSurface(const Face* face, const SharedConst<Surface>& surface, bool isReversed);
    // Fails if corners would pass each other, or if a corner of a moved face belongs to more than three faces.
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
    std::vector<XYZ> m_ends;  // two per edge
    std::vector<bool> m_isChanged;
    std::vector<SharedConst<GCurve>> m_curves;
};
