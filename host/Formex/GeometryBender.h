// Bends geometry along a line to another line or onto an arc. Every section perpendicular to the line moves as a rigid
// body. Sections between the ends of the line are distributed over the length of the curve; those beyond an end keep
// their distance from it.
//
// On a line, faces parallel or perpendicular to it keep their kind; on an arc, faces along the line become surfaces of
// revolution about its axis. Other geometry can only be bent if all its sections move together.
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

// Bends the surface patterns of faces. They keep their scale and move with the section in which they start.
class GNodeAttributeSurfacePatternBender {
public:
    explicit GNodeAttributeSurfacePatternBender(const FillPatternTable* patterns) : m_patterns(patterns) {}
    const FillPatternTable* getFillPatternTable() const { return m_patterns; }

private:
    const FillPatternTable* m_patterns;
};

class GeometryBender {
public:
    // `trf` is a rigid transform that rotates the sections from the line's orientation to the curve's. Their positions
    // result from the curve, which must be a line or an arc.
    GeometryBender(const GLine& line, const GCurve& curve, const Trf& trf, const TessEpsCntrl& eps = TessEpsCntrl(),
                   Err* err = nullptr);
    bool isValid() const { return m_isValid; }
    const GLine& getLine() const { return m_line; }

    // Fails for a point that would end up beyond the axis of the arc.
    Err mapPoint(const XYZ& point, XYZOut mapped) const;
    // The rigid motion of the section that contains the point.
    Err getSectionTrfAtPnt(const XYZ& point, Trf* trf) const;

    // Supports curves parallel to the line, and those within one section or that keep their shape. Tag and style are
    // kept.
    Err bendCurve(const GCurve& curve, Owner<GCurve>* bent) const;
    // Supports surfaces parallel or perpendicular to the line; other surfaces can only be moved as part of a solid. The
    // envelope is not kept.
    Err bendSurface(const Surface& surface, Owner<Surface>* bent) const;
    // Creates a copy with the same ids.
    Err bendGeometry(const Geometry& geometry, Owner<Geometry>* bent) const;
    // Modifies the solid; on failure, it is unchanged. Ids are kept. If `histories` is given, the solid's generator
    // stores the new histories.
    Err bendGeometry(Geometry* geometry, const GeomHistComputer* histories = nullptr,
                     const GNodeAttributeSurfacePatternBender* patterns = nullptr) const;
    Err bendFace(Face* face) const;  // only for stand-alone faces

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
    Err bendParts(Geometry& geometry) const;  // on failure, the geometry is left incomplete
    static void learnHistories(Geometry& geometry, const GeomHistComputer& histories);

    GLine m_line;
    GArc m_arc;  // if the curve is an arc
    bool m_isArc = false;
    double m_length = 0;  // of the curve
    Trf m_toStart;        // moves the section to the start of the line
    bool m_isValid = false;
};
