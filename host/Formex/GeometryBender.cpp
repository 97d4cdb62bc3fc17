/*
 * Bends points, curves, surfaces, faces and solids by giving each distance along a line its own
 * rigid motion. The constructor checks the target curve and stores the motion of the first
 * section. Later calls turn a distance into a station on the curve and the station into a
 * transform. Solids and stand-alone faces go through a plan: new edge ends, curves and surfaces
 * are calculated first, then written in one go, and regions and fillings follow. Because that last
 * step can still fail, the callers first try it on a copy.
 */
#include "Formex/GeometryBender.h"

#include "Formex/Cylinder.h"
#include "Formex/GeomEdit.h"
#include "Formex/GeomHistComputer.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Ostrel/Outline.h"
#include "Pictal/GPolyCurve.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr double kSectionEps = 1e-6;  // anything thinner along the line counts as a single section
}

GeometryBender::GeometryBender(const GLine& line, const GCurve& curve, const Trf& trf, const TessEpsCntrl& eps,
                               Err* err)
    : m_line(line) {
    // A failed setup leaves the object unusable but intact: the public operations check m_isValid
    // and return an error.
    const Err result = setCurve(curve, trf, eps);
    m_isValid = !result;
    if (err)
        *err = result;
}

Err GeometryBender::setCurve(const GCurve& curve, const Trf& trf, const TessEpsCntrl& eps) {
    // Sections may only be moved rigidly, so a transform that scales or mirrors is rejected along
    // with unbounded or tiny curves.
    double scale = 0;
    bool isMirrored = false;
    if (!m_line.isBounded() || m_line.isTooShort(eps.getVertexEps()) || !curve.isBounded() ||
        curve.isTooShort(eps.getVertexEps()) || !trf.isConformal(&scale, &isMirrored) || isMirrored ||
        !almostEqual(scale, 1))
        return Err_InvalidInput;
    // `turned` is the line's direction after `trf` alone. It need not match the curve's tangent
    // yet; `turn` adds the missing rotation.
    const XYZ start = curve.getEnd(0), direction = curve.getTangent(0), turned = trf.mapVector(m_line.getDirection());
    Trf turn;
    if (const auto* arc = asKindOf<GArc>(&curve)) {
        if (!vecsAreOrthogonal(turned, arc->getNorm()))
            return Err_InvalidInput;  // the line isn't in the plane of the arc
        m_isArc = true;
        m_arc = *arc;
        // Rotating about the arc's normal keeps the tilt that `trf` gave the sections relative to
        // the arc's plane. Any other axis could tip them out of it.
        turn.setToRotation(arc->getNorm(), vecAngle(turned, direction, arc->getNorm()));
    } else if (curve.curveType() != CurveType::Line || turn.setToMinimalTransform(turned, direction, XYZ(), XYZ())) {
        return Err_NotApplicable;
    }
    // Only the rotation of `trf` is used. Its translation has no effect, because the origin is
    // then chosen so that the start of the line lands exactly on the start of the curve.
    Trf::concatLinearParts(turn, trf, &m_toStart);
    m_toStart.setOrigin(start - m_toStart.mapVector(m_line.getEnd(0)));
    m_length = curve.approxLength();
    return Err_Success;
}

// ---- Points and sections ------------------------------------------------------------------------------------------

double GeometryBender::stationOf(double distance) const {
    // Converts a distance along the line into a length along the curve. With a line of 10 and a
    // curve of 15, distance 4 gives 6, 12 gives 17 and -3 stays -3. The result is continuous at
    // both ends, so neighbouring sections never separate there.
    const double length = m_line.approxLength();
    if (distance <= 0)
        return distance;
    return distance < length ? distance * m_length / length : m_length + distance - length;
}

Trf GeometryBender::sectionTrf(double distance) const {
    // The line's direction at the start of the curve, which is also the curve's tangent there.
    const XYZ along = m_toStart.mapVector(m_line.getDirection());
    if (!m_isArc)
        return Trf::translation((stationOf(distance) - distance) * along) * m_toStart;
    // Read the product from right to left: bring the solid to the start of the curve, slide the
    // section back into the start plane, then turn it about the arc's axis. With radius 6, station
    // 3 turns by 0.5 radians. Stations below 0 or beyond the arc's length continue on the same
    // circle, not along a tangent.
    Trf turn;
    turn.setToRotationAtPoint(m_arc.getCenter(), m_arc.getNorm(), stationOf(distance) / m_arc.getRadius());
    return turn * Trf::translation(-distance * along) * m_toStart;
}

Err GeometryBender::mapPoint(const XYZ& point, XYZOut mapped) const {
    if (!m_isValid)
        return Err_InvalidInput;
    // The point is first slid into the start section, where the direction from the centre to the
    // arc's start points away from the axis. That vector is as long as the radius, so the test
    // demands more than 1e-6 of distance from the axis for any radius. With radius 10, a point 12
    // towards the centre ends up at -2 and fails. `mapped` is then left untouched.
    const double distance = distanceAlong(point);
    if (m_isArc) {
        const XYZ atStart = m_toStart.mapPoint(point - distance * m_line.getDirection()) - m_arc.getCenter();
        if (vecDot(atStart, m_arc.getEnd(0) - m_arc.getCenter()) <= kSectionEps * m_arc.getRadius())
            return Err_ModelingFailed;
    }
    mapped = sectionTrf(distance).mapPoint(point);
    return Err_Success;
}

Err GeometryBender::getSectionTrfAtPnt(const XYZ& point, Trf* trf) const {
    // The motion depends only on the distance along the line, so this also succeeds for points
    // that mapPoint() rejects as beyond the axis.
    if (!m_isValid)
        return Err_InvalidInput;
    *trf = sectionTrf(distanceAlong(point));
    return Err_Success;
}

// ---- Curves -------------------------------------------------------------------------------------------------------

GeometryBender::Span GeometryBender::spanOf(const Reach& reach) const {
    // A reach is measured from the model origin, a span from the start of the line. If the line
    // starts at 100, a reach of 103 to 105 becomes 3 to 5.
    const double start = vecDot(m_line.getEnd(0), m_line.getDirection());
    return {reach.low - start, reach.high - start};
}

// On a line, geometry beyond the ends is only moved, and so is everything if the length doesn't change.
bool GeometryBender::onlyMoves(Span span) const {
    // Thin geometry lies in one section and moves as a whole even on an arc. Otherwise the
    // stretched length must equal the old one. For a line of 10 bent to 15, a span of 11 to 14
    // becomes 16 to 19 and only moves, while 8 to 12 becomes 12 to 17 and doesn't.
    if (span.to - span.from <= kSectionEps)
        return true;
    return !m_isArc && std::fabs(stationOf(span.to) - stationOf(span.from) - (span.to - span.from)) <= kVecTolerance;
}

// The path between two points along the line; null if it is straight.
Owner<GCurve> GeometryBender::pathOf(const XYZ& from, const XYZ& to) const {
    if (!m_isArc)
        return nullptr;
    // Only the offset of `from` shapes the arc, so both points must lie on a parallel to the line.
    // Null also results if `from` can't be mapped; callers map both points beforehand, so for them
    // null means straight.
    XYZ start;
    if (mapPoint(from, &start))
        return nullptr;
    // The sweep must be positive, so a path running backwards gets the opposite axis. With radius
    // 6, going from station 9 to 3 gives an angle of -1, hence a flipped axis and a sweep from 0
    // to 1.
    const double angle = (stationOf(distanceAlong(to)) - stationOf(distanceAlong(from))) / m_arc.getRadius();
    const XYZ axis = angle < 0 ? -m_arc.getNorm() : m_arc.getNorm();
    // `foot` is the point on the axis level with `start`. mapPoint() has ensured that they are
    // apart, so the unit vector exists.
    const XYZ foot = m_arc.getCenter() + vecDot(start - m_arc.getCenter(), axis) * axis, out = (start - foot).unit();
    return Owner<GCurve>(new GArc(foot, out, vecCross(axis, out), vecDist(start, foot), 0, std::fabs(angle)));
}

Err GeometryBender::bendCurve(const GCurve& curve, Owner<GCurve>* bent) const {
    if (!m_isValid || !bent || !curve.isBounded())
        return Err_InvalidInput;
    Owner<GCurve> result;
    const Span span = spanOf(curve);
    // A rigid move would succeed even for a curve that reaches beyond the arc's axis, so points
    // along it are mapped just to get that error. The middle section then stands for all of them,
    // since they share one motion.
    if (onlyMoves(span)) {
        XYZ mapped;
        for (double t : {0.0, 0.25, 0.5, 0.75, 1.0})
            if (Err err = mapPoint(curve.getPoint(t), &mapped))
                return err;
        result = curve.copy();
        result->transform(sectionTrf(0.5 * (span.from + span.to)));
    } else if (const auto* poly = asKindOf<GPolyCurve>(&curve)) {
        // Each part is bent on its own and may change kind. In a rectangle on an arc, the sides
        // along the line become arcs while the sides across it only move.
        Owner<GPolyCurve> made(new GPolyCurve);
        for (const GCurve* part : poly->getParts()) {
            Owner<GCurve> bentPart;
            if (Err err = bendCurve(*part, &bentPart))
                return err;
            made->append(std::move(bentPart));
        }
        result = std::move(made);
    } else if (curve.curveType() == CurveType::Line) {
        // Between the ends the stretch is uniform, so an oblique line stays straight. Across an
        // end it would get a kink: with 10 stretched to 15, the part before the end grows by 1.5
        // and the rest not at all.
        const bool isAlong = vecsAreParallel(curve.getTangent(0), m_line.getDirection()) != 0;
        const bool isBetweenEnds = span.from >= -kSectionEps && span.to <= m_line.approxLength() + kSectionEps;
        if (!isAlong && (m_isArc || !isBetweenEnds))
            return Err_NotApplicable;  // the result would be neither a line nor an arc
        XYZ ends[2];
        for (int end = 0; end < 2; ++end)
            if (Err err = mapPoint(curve.getEnd(end), &ends[end]))
                return err;
        result = pathOf(curve.getEnd(0), curve.getEnd(1));
        if (!result)
            result.reset(new GLine(ends[0], ends[1]));
    } else {
        return Err_NotApplicable;
    }
    // The result may be a newly made line or arc, which knows nothing of the source's tag and
    // style.
    result->assignGInfo(curve);
    *bent = std::move(result);
    return Err_Success;
}

// ---- Surfaces -----------------------------------------------------------------------------------------------------

// The intersection of a surface parallel to the line with the section at its start.
Owner<GCurve> GeometryBender::profileOf(const Surface& surface) const {
    const XYZ along = m_line.getDirection();
    if (const auto* plane = asKindOf<Plane>(&surface)) {
        // The start of the line is dropped onto the plane. The direction is perpendicular to both
        // the normal and the line, so the profile lies in the plane and in the start section.
        const XYZ point = m_line.getEnd(0) - plane->signedDistance(m_line.getEnd(0)) * plane->getNorm();
        return Owner<GCurve>(new GLine(point, point + vecCross(plane->getNorm(), along)));
    }
    if (const auto* cylinder = asKindOf<Cylinder>(&surface))
        return Owner<GCurve>(new GArc(GArc::circle(cylinder->getCenter() - distanceAlong(cylinder->getCenter()) * along,
                                                   along, cylinder->getRadius())));
    Owner<GCurve> curve = getExtrudedCurve(surface);
    if (!curve)
        return nullptr;
    // An extruded curve serves as a profile only if it lies within one section. It is then slid
    // along the line to distance 0.
    const Span span = spanOf(*curve);
    if (span.to - span.from > kSectionEps)
        return nullptr;
    curve->move(-span.from * along);
    return curve;
}

Err GeometryBender::bendSurface(const Surface& surface, Owner<Surface>* bent) const {
    if (!m_isValid || !bent)
        return Err_InvalidInput;
    const XYZ along = m_line.getDirection();
    const auto* plane = asKindOf<Plane>(&surface);
    const bool isSquare = plane && vecsAreParallel(plane->getNorm(), along);
    if (!isSquare && !surface.isParallelToVec(along))
        return Err_NotApplicable;
    // A plane parallel to the arc's plane is mapped onto itself by every turn about the axis, so
    // one section's motion is enough.
    const bool isLevel = plane && m_isArc && vecsAreParallel(m_toStart.mapVector(plane->getNorm()), m_arc.getNorm());
    if (isSquare || isLevel || !m_isArc) {  // all sections move it to the same place, or there is only one
        const auto* cylinder = asKindOf<Cylinder>(&surface);
        // For a plane perpendicular to the line, this point selects the section it lies in. For
        // the other surfaces handled here, any point would do.
        const XYZ point = plane ? plane->getOrigin() : cylinder ? cylinder->getCenter() : m_line.getEnd(0);
        Owner<Surface> moved = surface.copy(false);
        if (Err err = moved->transform(sectionTrf(distanceAlong(point))))
            return err;
        *bent = std::move(moved);
        return Err_Success;
    }
    // What remains runs along an arc. Section 0 takes the profile to the arc's start, and the
    // revolution covers the arc's own angle: a length of 12 at radius 6 gives 2 radians.
    Owner<GCurve> profile = profileOf(surface);
    if (!profile || profile->transform(sectionTrf(0)))
        return Err_NotApplicable;
    SharedConst<Surface> revolved =
        makeRevolvedSurface(*profile, m_arc.getCenter(), m_arc.getNorm(), m_length / m_arc.getRadius());
    if (!revolved)
        return Err_ModelingFailed;
    *bent = revolved->copy(false);
    return Err_Success;
}

// ---- Solids -------------------------------------------------------------------------------------------------------

// The planned result for a solid, calculated before anything is changed. Connections between faces and edges don't
// change.
struct GeometryBender::Plan {
    // A null curve stands for a straight edge between the two ends.
    struct BentEdge {
        XYZ start, end;
        SharedConst<GCurve> curve;
    };
    struct BentFace {
        SharedConst<Surface> surface;
        bool isReversed;
    };
    // Entries are matched by index, so apply() must get the same lists in the same order as
    // makePlan().
    std::vector<BentEdge> edges;
    std::vector<BentFace> faces;

    // Call this only once, because the faces take ownership of the surfaces.
    void apply(const OwnerArr<Edge>& allEdges, const std::vector<Face*>& allFaces) {
        for (int i = 0; i < allEdges.size(); ++i) {
            GeomEdit::setEnds(allEdges[i], edges[i].start, edges[i].end);
            GeomEdit::setCurve(allEdges[i], edges[i].curve);
        }
        for (int i = 0; i < int(faces.size()); ++i) {
            allFaces[i]->replaceSurface(std::exchange(faces[i].surface, {}));
            allFaces[i]->setReversed(faces[i].isReversed);
            GeomEdit::dropFormerLoops(allFaces[i]);
            GeomEdit::updateEnvelope(allFaces[i]);
        }
    }
};

Err GeometryBender::planEdge(const Edge& edge, Plan* plan) const {
    Plan::BentEdge bent;
    if (Err err = mapPoint(edge.getVertex(0), &bent.start))
        return err;
    if (Err err = mapPoint(edge.getVertex(1), &bent.end))
        return err;
    // An edge with its own curve must move as a whole, although bendCurve() alone could bend more
    // kinds.
    if (edge.getCurve()) {
        if (!onlyMoves(spanOf(*edge.getCurve())))
            return Err_NotApplicable;
        Owner<GCurve> curve;
        if (Err err = bendCurve(*edge.getCurve(), &curve))
            return err;
        bent.curve.reset(curve.release());
    } else {
        // A straight edge that only moves is fully described by its new ends. If it is stretched
        // or bent, it must run parallel to the line, because pathOf() can only describe such a
        // path.
        XYZ across;
        if (!onlyMoves(spanOf(edge.getReach(m_line.getDirection())))) {
            vecDecompose(edge.getVertex(1) - edge.getVertex(0), m_line.getDirection(), nullptr, &across);
            if (vecLength(across) > kSectionEps)
                return Err_NotApplicable;
            bent.curve.reset(pathOf(edge.getVertex(0), edge.getVertex(1)).release());
        }
    }
    plan->edges.push_back(std::move(bent));
    return Err_Success;
}

Err GeometryBender::planFace(const Face& face, Plan* plan) const {
    Owner<Surface> surface;
    if (!face.getSurface())
        return Err_InvalidInput;
    // A face that moves as a whole may have any kind of surface, such as a sloped one beyond the
    // end of a straight line. The rest must suit bendSurface().
    if (const Span span = spanOf(face.getReach(m_line.getDirection())); face.getNumLoops() && onlyMoves(span)) {
        surface = face.getSurface()->copy(false);
        if (Err err = surface->transform(sectionTrf(0.5 * (span.from + span.to))))
            return err;
    } else if (Err err = bendSurface(*face.getSurface(), &surface)) {
        return err;
    }
    // Transforms the normal at some point of the face to find the side of the material.
    XYZ point, normal, mapped;
    if (const EdgeLoop* loop = face.getFirstLoop(); loop && loop->getFirstEdge())
        loop->getFirstEdge()->evalxyz(0.5, &point);
    else
        face.getSurface()->evaluate(UV(), &point);
    // A new surface may have its normal on the other side, for example after a revolution. The old
    // outward normal is therefore turned with its section and compared with the new surface's
    // normal at the mapped point; a negative product means the face must be reversed.
    normal = face.getNormal(point);
    UV uv;
    if (Err err = mapPoint(point, &mapped))
        return err;
    if (Err err = surface->projectPntToSurf(mapped, &uv))
        return err;
    const bool isReversed = vecDot(surface->getNormalAt(uv), sectionTrf(distanceAlong(point)).mapVector(normal)) < 0;
    plan->faces.push_back({SharedConst<Surface>(surface.release()), isReversed});
    return Err_Success;
}

Err GeometryBender::makePlan(const OwnerArr<Edge>& edges, const std::vector<Face*>& faces, Plan* plan) const {
    double first = 0, last = 0;
    for (int i = 0; i < edges.size(); ++i) {
        if (Err err = planEdge(*edges[i], plan))
            return err;
        for (int end = 0; end < 2; ++end) {
            const double distance = distanceAlong(edges[i]->getVertex(end));
            // The very first vertex, where i + end is 0, sets both limits. Starting from 0 would
            // wrongly include the start of the line.
            first = i + end ? std::min(first, distance) : distance;
            last = i + end ? std::max(last, distance) : distance;
        }
    }
    // Less than a full turn is allowed. At radius 1 the limit is about 6.283, so vertices spanning
    // stations 0 to 6.2 pass and 0 to 6.3 fail.
    if (m_isArc && stationOf(last) - stationOf(first) > 2 * std::numbers::pi * m_arc.getRadius() - kSectionEps)
        return Err_ModelingFailed;  // it would intersect itself
    for (const Face* face : faces)
        if (Err err = planFace(*face, plan))
            return err;
    return Err_Success;
}

// Bends the pattern and the regions of a face.
Err GeometryBender::bendContent(Face* face) const {
    // Regions are faces with their own edges, so they are bent like stand-alone ones, including
    // any regions within them.
    for (int i = 0; i < face->getNumRegions(); ++i)
        if (auto* region = asKindOf<Face>(face->getRegion(i)))
            if (Err err = bendFace(region))
                return err;
    if (face->getFilling()) {
        const XYZ* origin = face->getFilling()->getOrigin();
        const EdgeLoop* loop = face->getFirstLoop();
        const XYZ at = origin                         ? *origin
                       : loop && loop->getFirstEdge() ? loop->getFirstEdge()->getVertex(0)
                                                      : m_line.getEnd(0);
        face->getFillingForWrite()->transform(sectionTrf(distanceAlong(at)));
    }
    return Err_Success;
}

Err GeometryBender::bendParts(Geometry& geometry) const {
    const OwnerArr<Edge>& edges = GeomEdit::edges(geometry);
    const std::vector<Face*> faces(GeomEdit::faces(geometry).begin(), GeomEdit::faces(geometry).end());
    // Nothing is written until every edge and face has a planned result. After apply(), only
    // regions and fillings can still cause a failure.
    Plan plan;
    if (Err err = makePlan(edges, faces, &plan))
        return err;
    plan.apply(edges, faces);
    for (Face* face : faces)
        if (Err err = bendContent(face))
            return err;
    return Err_Success;
}

Err GeometryBender::bendGeometry(const Geometry& geometry, Owner<Geometry>* bent) const {
    if (!m_isValid)
        return Err_InvalidInput;
    Owner<Geometry> copy(new Geometry(geometry));
    if (Err err = bendParts(*copy))
        return err;
    // Bending can make a closed solid invalid, so it is checked again. An open shell is exempt,
    // because its edges without a second face would fail the check anyway.
    if (!geometry.isGeometryOpen() && !copy->validate())
        return Err_ModelingFailed;
    GeomEdit(*copy).finish();
    *bent = std::move(copy);
    return Err_Success;
}

Err GeometryBender::bendGeometry(Geometry* geometry, const GeomHistComputer* histories,
                                 const GNodeAttributeSurfacePatternBender*) const {
    // The whole operation, including validation, runs on a copy first, so an error leaves the
    // solid as it was. The second run edits the existing faces and edges in place, and pointers to
    // them stay valid.
    Owner<Geometry> trial;
    if (Err err = geometry ? bendGeometry(*geometry, &trial) : Err_InvalidInput)
        return err;
    bendParts(*geometry);
    if (histories)
        learnHistories(*geometry, *histories);
    GeomEdit(*geometry).finish(histories != nullptr);
    return Err_Success;
}

Err GeometryBender::bendFace(Face* face) const {
    // A face that belongs to a solid shares its edges with neighbours, which would be torn if it
    // were bent alone.
    if (!m_isValid || !face || face->getGeometry())
        return Err_InvalidInput;
    Plan plan;
    if (Err err = makePlan(GeomEdit::ownEdges(*face), {face}, &plan))
        return err;
    // Regions are tried on a copy, because a failure after apply() would leave the face bent and
    // its regions not.
    const Owner<Face> trial = face->copy();
    if (Err err = bendContent(trial.get()))
        return err;
    plan.apply(GeomEdit::ownEdges(*face), {face});
    return bendContent(face);
}

void GeometryBender::learnHistories(Geometry& geometry, const GeomHistComputer& histories) {
    GeomGenerator* generator = geometry.getGenerator();
    if (!generator)
        return;
    // A history is built from a bare pointer to its keys, so their number must match exactly.
    // Untagged faces and those whose keys can't be computed keep their old history.
    Arr<int> keys;
    for (int i = 0; i < geometry.getNumFaces(); ++i)
        if (Face* face = geometry.getFace(i); face->getTag() >= 0 &&
                                              !histories.computeKeys(GeomHistComputer::Face, face->getTag(), &keys) &&
                                              keys.size() == FaceHist::Size)
            generator->updateForFace(face, FaceHist(keys.data()));
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        if (Edge* edge = geometry.getEdge(i); edge->getTag() >= 0 &&
                                              !histories.computeKeys(GeomHistComputer::Edge, edge->getTag(), &keys) &&
                                              keys.size() == EdgeHist::Size)
            generator->updateForEdge(edge, EdgeHist(keys.data()));
}
