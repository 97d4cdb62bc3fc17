// Openings with straight sides and no corner that points inwards, through solids that are planar there. Each face loses
// what lies in the opening; the edges that then lack a partner bound the faces of the opening, one for each side.
#pragma once

#include "Formex/Geometry.h"

#include <functional>
#include <vector>

class GeomEdit;

class ConvexCut {
public:
    // The outline runs counter-clockwise about the direction.
    ConvexCut(Geometry& geometry, const std::vector<XYZ>& outline, const XYZ& direction);

    enum class Outcome { Nothing, Cut, NeedsKernel };
    Outcome plan();
    // Names what the opening is made of. The edges along the direction come by the corners of the outline.
    struct Naming {
        std::vector<int> order;  // in which the sides get their ids
        std::function<void(int side, Face* face)> nameSide;
        std::function<void(const std::vector<std::vector<Edge*>>& uprights)>
            nameUprights;  // before the sides; may be empty
    };
    void apply(const Naming& naming, bool keepFormerLoops);

private:
    struct Side {
        XYZ start, along, normal;  // the normal points out of the opening
        double length;
        double away(const XYZ& p) const { return vecDot(p - start, normal); }
    };
    // A part of an old edge, from 0 to 1 along it.
    struct Piece {
        int edge;
        double from, to;
        XYZ start, end;
        unsigned onSides = 0;  // the sides of the opening in which it lies, one bit each
        bool isInside = false;
    };
    struct NewEdge {
        XYZ start, end;
        int side;         // of the opening
        int next = -1;    // an upright stands between two
        int corner = -1;  // of the outline, in which it stands
    };
    struct Use {
        int item;  // a piece, or a new edge
        int side;
        bool isNew;
    };
    struct Corner {  // where an upright edge of the opening pierces a face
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
        std::vector<LoopState> old;  // what becomes of its loops
        std::vector<std::vector<Use>> loops;
    };

    // Where a side runs through a face: a line, as far as the other sides let it go.
    struct SideLine {
        XYZ base, along, across, normal;  // of the face
        double from = -1e30, to = 1e30;
        int limits[2] = {-1, -1};  // the sides at which it ends
    };

    struct MadeEdges {
        std::vector<Edge*> ofPieces, ofOpening;  // in the order of m_pieces and of m_newEdges
    };

    int countUses(int piece) const { return m_pieceUses[2 * piece] + m_pieceUses[2 * piece + 1]; }
    bool isApart(const std::vector<XYZ>& points) const;
    bool isApart(const EdgeLoop& loop);
    Range getPieces(const Edge& edge);
    void splitEdge(const Edge& edge);
    bool cutFace(const Face& face);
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
    int m_lastApart = 0;  // the side beyond which the last thing lay: the next one often lies there too
    std::vector<Piece> m_pieces;
    std::vector<Range> m_piecesOf;  // by edge; none of an edge that nobody asked for
    std::vector<int> m_askedEdges;
    std::vector<int> m_pieceUses;  // how many loops run along a piece on each of its sides
    std::vector<bool> m_isSplit;   // by edge: some of it goes, or changes its neighbour
    std::vector<NewEdge> m_newEdges;
    std::vector<std::vector<Corner>> m_corners;  // at the start of each side
    std::vector<FaceResult> m_results;           // of the faces that change
    std::vector<int> m_resultOf;                 // by face; -1: none
    std::vector<std::vector<std::vector<Use>>> m_sideLoops;
};
