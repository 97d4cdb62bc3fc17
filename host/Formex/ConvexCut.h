// Cuts openings with straight sides and a convex outline through solids that are planar there. Each face loses the part
// within the opening; the edges that then lack a second face bound the faces of the opening, one per side.
//
// Cuts of such simple solids are written by hand although the solid kernel is linked, because they take at most a
// hundredth of the kernel's time. A benchmark (`bench/Formex/Solids.cpp`) watches that, and a test checks their results
// against the kernel's.
#pragma once

#include "Formex/Geometry.h"

#include <functional>
#include <vector>

class GeomEdit;

class ConvexCut {
public:
    // The outline must be counter-clockwise about the direction.
    ConvexCut(Geometry& geometry, const std::vector<XYZ>& outline, const XYZ& direction);

    enum class Outcome { Nothing, Cut, NeedsKernel };
    Outcome plan();
    // Assigns names to the new faces and edges. Edges along the direction are grouped by the corners of the outline.
    struct Naming {
        std::vector<int> order;  // the order in which the sides get their ids
        std::function<void(int side, Face* face)> nameSide;
        std::function<void(const std::vector<std::vector<Edge*>>& uprights)>
            nameUprights;  // called before the sides are named; may be empty
    };
    void apply(const Naming& naming, bool keepFormerLoops);

private:
    struct Side {
        XYZ start, along, normal;  // the normal points out of the opening
        double length;
        double away(const XYZ& p) const { return vecDot(p - start, normal); }
    };
    // Part of an old edge; `from` and `to` are between 0 and 1.
    struct Piece {
        int edge;
        double from, to;
        XYZ start, end;
        unsigned onSides = 0;  // the sides of the opening that contain it, one bit each
        bool isInside = false;
    };
    struct NewEdge {
        XYZ start, end;
        int side;         // of the opening
        int next = -1;    // the next side, for an edge between two sides
        int corner = -1;  // the corner of the outline at which such an edge is
    };
    struct Use {
        int item;  // index of a piece or of a new edge
        int side;
        bool isNew;
    };
    struct Corner {  // where an edge of the opening along its direction intersects a face
        double height;
        XYZ point;
        bool entersSolid;
    };
    struct Range {
        int first = 0, count = 0;
    };
    enum class LoopState : char { Replaced, Kept, Split };
    struct FaceResult {
        int face;
        bool isTouched = false;
        std::vector<LoopState> old;  // what happens to each of its old loops
        std::vector<std::vector<Use>> loops;
    };

    // The intersection of a side with a face: a line, limited by the other sides.
    struct SideLine {
        XYZ base, along, across, normal;  // `normal` is that of the face
        double from = -1e30, to = 1e30;
        int limits[2] = {-1, -1};  // the sides that limit it
    };

    struct MadeEdges {
        std::vector<Edge*> ofPieces, ofOpening;  // in the order of m_pieces and m_newEdges
    };

    int countUses(int piece) const { return m_pieceUses[2 * piece] + m_pieceUses[2 * piece + 1]; }
    bool isApart(const std::vector<XYZ>& points) const;
    bool isApart(const EdgeLoop& loop);
    Range getPieces(const Edge& edge);
    void splitEdge(const Edge& edge);
    bool cutFace(const Face& face);
    int findFlushSide(const XYZ& corner, const XYZ& normal) const;
    bool keepOutside(const EdgeLoop& loop, const XYZ& normal, int flush, std::vector<Use>* uses, bool* isTouched);
    void addSideOf(const Face& face, const std::vector<const EdgeLoop*>& loops, int side, int flush);
    bool findLine(const Face& face, int side, SideLine* line) const;
    bool limitLine(int side, int flush, SideLine* line) const;
    std::vector<double> findStops(const SideLine& line, const std::vector<const EdgeLoop*>& loops) const;
    bool isInside(const SideLine& line, const std::vector<const EdgeLoop*>& loops, double place) const;
    void addNewEdge(const SideLine& line, double start, double end, int side, int flush);
    bool touchesOnly(const Face& face, const std::vector<const EdgeLoop*>& near, const std::vector<Use>& uses,
                     std::size_t firstNew, const std::vector<Use>& past) const;
    bool joinUprights();
    void countPieces();
    bool collectOpen();
    FaceResult& resultOf(const Face& face);
    bool chain(const std::vector<Use>& uses, std::vector<std::vector<Use>>* loops) const;
    const XYZ& startOf(const Use& use) const;
    const XYZ& endOf(const Use& use) const;
    MadeEdges makeEdges(GeomEdit* edit) const;
    EdgeLoop makeLoop(const MadeEdges& made, const std::vector<Use>& steps) const;
    EdgeLoop splitLoop(const MadeEdges& made, const EdgeLoop& loop) const;
    void changeFaces(const MadeEdges& made, bool keepFormerLoops, GeomEdit* edit) const;
    void addSides(const MadeEdges& made, const Naming& naming, GeomEdit* edit) const;

    Geometry& m_geometry;
    XYZ m_direction;
    double m_eps;
    std::vector<Side> m_sides;
    int m_lastApart = 0;  // the side that excluded the last item; it often excludes the next one as well
    std::vector<Piece> m_pieces;
    std::vector<Range> m_piecesOf;  // by edge; empty for edges that weren't needed
    std::vector<int> m_askedEdges;
    std::vector<int> m_pieceUses;  // number of loops along each side of each piece
    std::vector<bool> m_isSplit;   // by edge: whether part of it is removed or gets another neighbour
    std::vector<NewEdge> m_newEdges;
    std::vector<std::vector<Corner>> m_corners;  // by the side that starts there
    std::vector<FaceResult> m_results;           // for faces that change
    std::vector<int> m_resultOf;                 // by face; -1 if it doesn't change
    std::vector<std::vector<std::vector<Use>>> m_sideLoops;
};
