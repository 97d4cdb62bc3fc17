// Carries geometry that stands along a line over to another line, or onto an arc. Every section square to the line
// moves as a whole; sections between the ends of the line share out the length of the curve, those beyond keep their
// distance from the end. So faces along the line and square to it keep their kind on a line, and become faces round the
// arc's axis. Anything else can be carried over only where all its sections make the same move.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <vector>

class Edge;
class Face;
class FillPatternTable;
class GeomHistComputer;
class Geometry;
class Surface;

// Surface patterns of bent faces. They keep their scale, and go with the section in which they start.
class GNodeAttributeSurfacePatternBender {
public:
    explicit GNodeAttributeSurfacePatternBender(const FillPatternTable* patterns) : m_patterns(patterns) {}
    const FillPatternTable* getFillPatternTable() const { return m_patterns; }

private:
    const FillPatternTable* m_patterns;
};

class GeometryBender {
public:
    // The transform, a rigid one, turns the sections from the line's side to that of the curve; where they end up, the
    // curve tells. Curves are lines and arcs.
    GeometryBender(const GLine& line, const GCurve& curve, const Trf& trf, const TessEpsCntrl& eps = TessEpsCntrl(),
                   Err* err = nullptr);
    bool isValid() const { return m_isValid; }
    const GLine& getLine() const { return m_line; }

    // Fails for a point that would come to lie behind the axis of the arc.
    Err mapPoint(const XYZ& point, XYZOut mapped) const;
    // The rigid move of the section through a point.
    Err getSectionTrfAtPnt(const XYZ& point, Trf* trf) const;

    // Lines along the line, and whatever lies in one section or keeps its shape. Tag and style stay.
    Err bendCurve(const GCurve& curve, Owner<GCurve>* bent) const;
    // Surfaces along the line or square to it; other faces move only as a part of a solid. The envelope is not kept.
    Err bendSurface(const Surface& surface, Owner<Surface>* bent) const;
    // A copy with the same ids.
    Err bendGeometry(const Geometry& geometry, Owner<Geometry>* bent) const;
    // In place; a failure leaves the solid as it was. Ids stay. With histories, the solid's generator learns them.
    Err bendGeometry(Geometry* geometry, const GeomHistComputer* histories = nullptr,
                     const GNodeAttributeSurfacePatternBender* patterns = nullptr) const;
    Err bendFace(Face* face) const;  // one that stands alone

private:
    struct Plan;
    struct Span {
        double from, to;  // distances along the line
    };
    Err setCurve(const GCurve& curve, const Trf& trf, const TessEpsCntrl& eps);
    double distanceAlong(const XYZ& point) const { return vecDot(point - m_line.getEnd(0), m_line.getDirection()); }
    double stationOf(double distance) const;
    Trf sectionTrf(double distance) const;
    Span spanOf(const Reach& reach) const;
    Span spanOf(const GCurve& curve) const { return spanOf(curve.getReach(m_line.getDirection())); }
    bool onlyMoves(Span span) const;
    Owner<GCurve> pathOf(const XYZ& from, const XYZ& to) const;
    Owner<GCurve> profileOf(const Surface& surface) const;
    Err makePlan(const OwnerArr<Edge>& edges, const std::vector<Face*>& faces, Plan* plan) const;
    Err planEdge(const Edge& edge, Plan* plan) const;
    Err planFace(const Face& face, Plan* plan) const;
    Err bendContent(Face* face) const;
    Err bendParts(Geometry& geometry) const;  // a failure leaves it half done
    static void learnHistories(Geometry& geometry, const GeomHistComputer& histories);

    GLine m_line;
    GArc m_arc;  // when the curve is one
    bool m_isArc = false;
    double m_length = 0;  // of the curve
    Trf m_toStart;        // places the section at the start of the line
    bool m_isValid = false;
};
