// Sweeps along lines and arcs. Where two curves of the path meet, the profile is placed once, and the faces on both
// sides share its edges. A closed path produces a ring without ends. Where the profile touches the axis of an arc,
// sides on the axis produce no face and points no edge. Paths with other curves are left to the solid kernel.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/EdgeNames.h"
#include "Formex/FaceMover.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Formex/KernelSweep.h"
#include "Formex/Plane.h"
#include "Formex/Profile.h"
#include "Formex/Solids.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <numbers>

// Registers the histories of both ends without a face, start before end, which is the order in
// which build() adds the caps of an open path. The sides of a ring are therefore named after the
// ends, too. Does nothing without a generator.
void reserveEndIds(GeomGenerator* generator) {
    for (int end = 0; end < 2 && generator; ++end)
        generator->updateForFace(nullptr, FaceHist(FaceHistoryKind::SweepCap, end));
}

namespace {
// On a line, points are projected onto the two planes. On an arc, pointAt() turns them about the
// axis instead, and the planes only serve for the caps.
struct Segment {
    const GCurve* curve;
    Trf frame;      // maps the profile to the start of the curve
    Plane ends[2];  // the planes that limit its faces
};

// layOut() comes first, then trim(), isPassable() and build(), because frames and end planes must
// be final before points are computed. Path and profile are kept by reference and must outlive the
// object and its copies.
class Sweeper {
public:
    Sweeper(const CurveLoop& path, const Profile& profile, double eps)
        : m_path(path),
          m_profile(profile),
          m_eps(eps),
          m_isRing(
              vecAlmostEqual(path.getCurve(0)->getEnd(0), path.getCurve(path.getNumCurves() - 1)->getEnd(1), eps)) {}

    // Moves the profile from its position to the start of each curve.
    Err layOut(int pathCurve, double rawParam) {
        m_segments.resize(m_path.getNumCurves());
        for (int i = 0; i < m_path.getNumCurves(); ++i) {
            m_segments[i].curve = m_path.getCurve(i);
            // Perpendicular ends are the default. turnAtCorner() and trim() replace them at mitres
            // and trimmed ends.
            for (int end = 0; end < 2; ++end)
                m_segments[i].ends[end].setArbitraryPlane(m_segments[i].curve->getTangent(end),
                                                          m_segments[i].curve->getEnd(end));
        }
        m_segments[pathCurve].frame =
            carry(*m_segments[pathCurve].curve, rawParam, m_segments[pathCurve].curve->getEndParam(0));
        // A frame is at the start of its curve, just behind the corner. Going back, the turn is
        // undone first, then the curve before is run from end to start; products apply from right
        // to left. With four curves and pathCurve 2, this loop handles corners 1 and 0, the next
        // one corner 2, and closeRing() corner 3 if there is a ring.
        for (int i = pathCurve; i > 0; --i) {
            const GCurve& before = *m_segments[i - 1].curve;
            Trf corner;
            if (Err err = turnAtCorner(i - 1, &corner))
                return err;
            m_segments[i - 1].frame =
                carry(before, before.getEndParam(1), before.getEndParam(0)) * corner.invert() * m_segments[i].frame;
        }
        for (int i = pathCurve; i + 1 < int(m_segments.size()); ++i) {
            const GCurve& curve = *m_segments[i].curve;
            Trf corner;
            if (Err err = turnAtCorner(i, &corner))
                return err;
            m_segments[i + 1].frame =
                corner * carry(curve, curve.getEndParam(0), curve.getEndParam(1)) * m_segments[i].frame;
        }
        return m_isRing ? closeRing() : Err_Success;
    }

    Err trim(int end, const Surface* surface) {
        if (!surface)
            return Err_Success;
        if (m_isRing)
            return Err_NotApplicable;
        Segment& segment = end ? m_segments.back() : m_segments.front();
        // Only a plane across a line is handled here, since pointAt() slides points along the line
        // onto it. If the plane were parallel to the line, that would divide by zero.
        const auto* plane = asKindOf<Plane>(surface);
        if (!plane || segment.curve->curveType() != CurveType::Line ||
            plane->isParallelToVec(segment.curve->getTangent(0)))
            return Err_NotApplicable;
        segment.ends[end] = *plane;
        return Err_Success;
    }

    // Every point of the profile must move forward: a bend may be too tight for the profile, or a segment too short for
    // its mitres. Points may only stand still on the axis of an arc.
    bool isPassable() const {
        for (int i = 0; i < int(m_segments.size()); ++i) {
            const Segment& segment = m_segments[i];
            const auto* arc = asKindOf<GArc>(segment.curve);
            for (const Profile::Loop& loop : m_profile.loops)
                for (const Profile::Side& side : loop.sides)
                    for (int k = 0; k < (side.curve ? 8 : 1); ++k) {
                        // Curves are sampled from 0 to 7/8; their end is the start of the next
                        // side.
                        const XYZ point = side.curve ? side.curve->getPoint(k / 8.0) : side.start;
                        // On a line, this is the way between the end planes. With length 5 and
                        // right-angled corners to the same side at both ends, a point 1 inside the
                        // bends moves 5 - 1 - 1 = 3, but a point 3 inside would move 5 - 3 - 3 =
                        // -1. On an arc, the point must be on the same side of the axis as the
                        // path: at radius 2, a point 3 towards the centre is at -1, which gives -1
                        // * 2 = -2.
                        const XYZ way = arc ? segment.frame.mapPoint(point) - arc->getCenter()
                                            : pointAt(i, 1, point) - pointAt(i, 0, point);
                        const double gain =
                            vecDot(way, arc ? arc->getEnd(0) - arc->getCenter() : segment.curve->getTangent(0));
                        // Negated so that NaN fails as well. The limit for arcs is slightly
                        // negative to let points on the axis pass.
                        if (!(gain > (arc ? -1e-6 : 1e-6)))
                            return false;
                    }
        }
        return true;
    }

    Err build(Geometry* target) {
        const int count = int(m_segments.size());
        for (const Profile::Loop& loop : m_profile.loops)  // create all surfaces first, because one may fail
            for (const Profile::Side& side : loop.sides)
                for (int i = 0; i < count; ++i) {
                    // Sides on the axis keep an empty entry, because the faces below find their
                    // surfaces by a running number in the same order: loop, side, segment.
                    Made made = isSideOnAxis(i, side) ? Made() : makeSurface(i, side);
                    if (!made.surface && !isSideOnAxis(i, side))
                        return Err_ModelingFailed;
                    m_surfaces.push_back(made);
                }
        GeomEdit edit(*target);
        Face* caps[2];
        if (m_isRing)
            reserveEndIds(target->getGenerator());
        for (int end = 0; end < 2 && !m_isRing; ++end) {
            const Segment& segment = end ? m_segments.back() : m_segments.front();
            // Caps must look out of the solid: against the path at the start, along it at the end.
            // If the plane's normal follows the path, the start cap is reversed and the end cap
            // isn't; a turned plane swaps this.
            const bool isTurned = vecDot(segment.ends[end].getNorm(), segment.curve->getTangent(end)) < 0;
            FaceHist history(FaceHistoryKind::SweepCap, end);
            caps[end] = edit.addFace(SharedConst<Surface>(segment.ends[end].copy(false).release()),
                                     isTurned == (end != 0), &history);
        }
        std::vector<Face*> sides;
        int number = 0;
        for (const Profile::Loop& loop : m_profile.loops)
            for (const Profile::Side& side : loop.sides)
                for (int i = 0; i < count; ++i, ++number) {
                    const int pathTag = m_segments[i].curve->getTag();
                    const Made& made = m_surfaces[number];
                    // Both halves of a split side have the same tag, so the key for the path tells
                    // them apart: for the second half, tag 0 becomes -3 and tag 2 becomes -5.
                    FaceHist history(FaceHistoryKind::SweepSide, side.tag, side.isSecondHalf ? -3 - pathTag : pathTag);
                    sides.push_back(made.surface ? edit.addFace(made.surface, made.isReversed, &history) : nullptr);
                }
        Arr<EdgeLoop> capLoops[2];
        int firstSide = 0;
        for (const Profile::Loop& loop : m_profile.loops) {
            // Each side has one entry per segment, null ones included. After a loop of 4 sides on
            // 3 segments, the next loop starts at entry 12.
            addLoop(edit, loop, sides.data() + firstSide * count, capLoops);
            firstSide += int(loop.sides.size());
        }
        // All loops, holes included, contribute to the same two caps, so their boundaries are set
        // after the last one.
        for (int end = 0; end < 2 && !m_isRing; ++end) {
            GeomEdit::setLoops(caps[end], std::move(capLoops[end]));
            GeomEdit::updateEnvelope(caps[end]);
        }
        finishAndNameEdges(*target);
        return Err_Success;
    }

private:
    struct Made {
        SharedConst<Surface> surface;
        bool isReversed = false;
    };

    // Moves the profile between two raw parameters of a curve, backwards if `to` is the smaller
    // one. The parameter of an arc is its angle, so the difference is the rotation about its axis.
    static Trf carry(const GCurve& curve, double from, double to) {
        if (const auto* arc = asKindOf<GArc>(&curve)) {
            Trf turn;
            turn.setToRotationAtPoint(arc->getCenter(), arc->getNorm(), to - from);
            return turn;
        }
        return Trf::translation(curve.getPoint(to, false) - curve.getPoint(from, false));
    }

    // After one round, the profile must return to its initial position.
    Err closeRing() {
        const int last = int(m_segments.size()) - 1;
        const GCurve& curve = *m_segments[last].curve;
        Trf corner;
        // Also mitres the corner between the last curve and the first.
        if (Err err = turnAtCorner(last, &corner))
            return err;
        // If the lines of a path don't lie in one plane, the turns at the corners can add up to a
        // twist. Points are compared one by one, so even a square that comes back turned by 90
        // degrees is refused: addLoop() joins each side to itself, not to its neighbour.
        const Trf back = corner * carry(curve, curve.getEndParam(0), curve.getEndParam(1)) * m_segments[last].frame;
        for (const Profile::Loop& loop : m_profile.loops)
            for (const Profile::Side& side : loop.sides)
                if (!vecAlmostEqual(back.mapPoint(side.start), m_segments[0].frame.mapPoint(side.start), m_eps))
                    return Err_NotApplicable;
        return Err_Success;
    }

    // Lines that form a corner are mitred.
    Err turnAtCorner(int i, Trf* turn) {
        Segment &before = m_segments[i], &after = m_segments[(i + 1) % m_segments.size()];
        const XYZ from = before.curve->getTangent(1), to = after.curve->getTangent(0), corner = after.curve->getEnd(0);
        // On a smooth transition, the turn remains the identity and the planes remain
        // perpendicular.
        if (vecAngle(from, to) <= 1e-6)
            return Err_Success;
        // Near a complete reversal, the sum of the tangents tends to zero and the mitre becomes
        // extremely long.
        if (before.curve->curveType() != CurveType::Line || after.curve->curveType() != CurveType::Line ||
            vecAngle(from, to) > 3.1)
            return Err_NotApplicable;
        // The sum of the unit tangents is the normal of the mitre plane: (1, 0, 0) and (0, 1, 0)
        // give (1, 1, 0), at 45 degrees to both lines. Both segments get the same plane, so their
        // points meet there.
        before.ends[1].setArbitraryPlane(from + to, corner);
        after.ends[0] = before.ends[1];
        return turn->setToMinimalTransform(from, to, corner, corner);
    }

    bool isOnAxis(int i, const XYZ& point) const {
        const auto* arc = asKindOf<GArc>(m_segments[i].curve);
        // The cross product with the unit normal gives the distance from the axis.
        return arc && vecLength(vecCross(pointAt(i, 0, point) - arc->getCenter(), arc->getNorm())) <= m_eps;
    }
    // Only a straight side can lie on the axis as a whole. A curved one with both ends there still
    // sweeps a surface.
    bool isSideOnAxis(int i, const Profile::Side& side) const {
        return !side.curve && isOnAxis(i, side.start) && isOnAxis(i, side.end);
    }

    // The position of a profile point at an end of a segment.
    XYZ pointAt(int i, int end, const XYZ& point) const {
        const Segment& segment = m_segments[i];
        XYZ placed = segment.frame.mapPoint(point);
        if (segment.curve->curveType() == CurveType::Arc)
            return end ? carry(*segment.curve, segment.curve->getEndParam(0), segment.curve->getEndParam(1))
                             .mapPoint(placed)
                       : placed;
        const XYZ along = segment.curve->getTangent(0);
        const Plane& plane = segment.ends[end];
        // Slides the point along the line onto the plane. At a distance of 2, with 0.5 as the
        // product of direction and normal, it moves back by 4. A reversed normal changes both
        // signs, so the result is the same.
        return placed - plane.signedDistance(placed) / vecDot(along, plane.getNorm()) * along;
    }

    // The profile curve at an end of a segment. At a mitre, an arc becomes an ellipse.
    SharedConst<GCurve> curveAt(int i, int end, const Profile::Side& side) const {
        if (!side.curve)
            return nullptr;
        const Segment& segment = m_segments[i];
        Owner<GCurve> placed = side.curve->copy();
        placed->transform(segment.frame);
        if (segment.curve->curveType() == CurveType::Arc) {
            if (end)
                placed->transform(carry(*segment.curve, segment.curve->getEndParam(0), segment.curve->getEndParam(1)));
            return SharedConst<GCurve>(placed.release());
        }
        const auto* arc = asKindOf<GArc>(placed.get());
        if (!arc) {
            placed->move(pointAt(i, end, side.start) - placed->getEnd(0));
            return SharedConst<GCurve>(placed.release());
        }
        const XYZ center = side.curve ? static_cast<const GArc&>(*side.curve).getCenter() : XYZ();
        // The projection onto the end plane is linear, so the images of two radii define the
        // ellipse, and the parameters of the arc stay valid. At a 45-degree mitre, a circle of
        // radius 1 gets half axes of 1 and 1.41. Centre and axes are those of the curve before it
        // was placed, because pointAt() applies the frame itself.
        auto radiusTo = [&](const XYZ& axis) {
            return pointAt(i, end, center + arc->getRadius() * axis) - pointAt(i, end, center);
        };
        const auto& source = static_cast<const GArc&>(*side.curve);
        return SharedConst<GCurve>(makeEllipse(pointAt(i, end, center), radiusTo(source.getX()),
                                               radiusTo(source.getY()), arc->getEndParam(0), arc->getEndParam(1))
                                       .release());
    }

    Made makeSurface(int i, const Profile::Side& side) const {
        const Segment& segment = m_segments[i];
        const XYZ start = segment.frame.mapPoint(side.start), end = segment.frame.mapPoint(side.end);
        const XYZ along = segment.curve->getTangent(0);
        Owner<GCurve> placed = side.curve ? side.curve->copy() : Owner<GCurve>(new GLine(side.start, side.end));
        placed->transform(segment.frame);
        Made made;
        if (segment.curve->curveType() == CurveType::Line) {
            if (!side.curve) {
                XYZ across = (end - start).unit();
                made.surface.reset(
                    new Plane(along, vecCross(vecCross(across, along), along), vecCross(across, along), start));
            } else if (const auto* arc = asKindOf<GArc>(placed.get())) {
                made.surface.reset(
                    new Cylinder(arc->getCenter(), arc->getX(), vecCross(along, arc->getX()), along, arc->getRadius()));
            } else {
                made.surface = makeExtrudedSurface(*placed, along, 0);
            }
        } else {
            // The placed curve is at the start of the arc, so the surface is turned from there by
            // the arc's whole angle.
            const auto& path = static_cast<const GArc&>(*segment.curve);
            made.surface = makeRevolvedSurface(*placed, path.getCenter(), path.getNorm(),
                                               path.getEndParam(1) - path.getEndParam(0));
        }
        if (!made.surface)
            return made;
        // The face must look to the right of the side, seen with the path coming towards the
        // viewer: a side along x on a path along z needs the normal -y. This is tested in the
        // middle of the side, since its ends may be on the axis of an arc, where a surface of
        // revolution can shrink to a point.
        UV uv;
        XYZ middle, tangent;
        placed->evaluate(0.5, true, &middle, nullptr, &tangent);
        made.surface->projectPntToSurf(middle, &uv);
        made.isReversed = vecDot(made.surface->getNormalAt(uv), vecCross(tangent, along)) < 0;
        return made;
    }

    // Creates the edges of one loop and connects its faces by them. stations[s][k] is side k at
    // the start of segment s, or at the end of the last segment; lengthwise[i][k] is the way of
    // the start of side k along segment i. Neighbouring faces use the same edge objects.
    void addLoop(GeomEdit& edit, const Profile::Loop& loop, Face** faces, Arr<EdgeLoop> (&capLoops)[2]) const {
        const int count = int(m_segments.size()), sideCount = int(loop.sides.size());
        const bool isSeamless = m_isRing && count == 1;  // round a circle, the profile isn't needed at any station
        std::vector<std::vector<Edge*>> stations(count + 1), lengthwise(count);
        for (int station = 0; station < count + !m_isRing && !isSeamless; ++station)
            for (int k = 0; k < sideCount; ++k) {
                const Profile::Side& side = loop.sides[k];
                // An open path has one more station than segments; the last is taken at the end of
                // the last segment. With 3 segments, station 3 has i = 2 and end = 1.
                const int i = std::min(station, count - 1), end = station == count;
                // A side on the axis doesn't move during the segment, so both stations share its
                // edge. There is no face between them, and what adjoins on either side, such as
                // the two caps, meets directly at this edge.
                stations[station].push_back(
                    station > 0 && isSideOnAxis(station - 1, side)
                        ? stations[station - 1][k]
                        : edit.addEdge(pointAt(i, end, side.start), pointAt(i, end, side.end), curveAt(i, end, side)));
            }
        // This relies on closeRing(), which has checked that the profile returns to its place.
        if (m_isRing)
            stations[count] = stations[0];
        // Restores the sharing at the end of a ring, where the first station has just taken the
        // place of the last. With 4 segments and a side on the axis of the last one, station 3
        // gets the edge of station 0.
        for (int k = 0; m_isRing && k < sideCount && !isSeamless; ++k)
            for (int i = count - 1; i > 0 && isSideOnAxis(i, loop.sides[k]); --i)
                stations[i][k] = stations[i + 1][k];
        // A loop with a single side is closed in itself and has no corners to follow. A point on
        // the axis doesn't move; its null entry is skipped below.
        for (int i = 0; i < count && sideCount > 1; ++i)
            for (const Profile::Side& side : loop.sides)
                lengthwise[i].push_back(
                    isOnAxis(i, side.start)
                        ? nullptr
                        : edit.addEdge(pointAt(i, 0, side.start), pointAt(i, 1, side.start), pathOf(i, side.start)));
        for (int k = 0; k < sideCount; ++k)
            for (int i = 0; i < count; ++i) {
                Arr<EdgeLoop> boundary;
                const int next = (k + 1) % sideCount;
                Face* face = faces[k * count + i];
                if (!face)
                    continue;
                if (isSeamless) {
                    // Here each lengthwise edge is a full circle, so a face is a band between two
                    // of them, each a loop of its own. If one end of the side is on the axis, a
                    // single loop remains.
                    for (int side = 0; side < 2 && sideCount > 1; ++side)
                        if (Edge* edge = lengthwise[i][side ? k : next])
                            boundary.push_back(EdgeLoop({{edge, side}}));
                } else if (sideCount > 1) {
                    Arr<EdgeUse> uses;
                    // Round the face: along the side, forward from its end, back along the side at
                    // the next station, and back to its start. The 1 marks edges used against
                    // their direction. Where a point is on the axis, three edges remain.
                    for (const EdgeUse& use : {EdgeUse{stations[i][k], 0}, EdgeUse{lengthwise[i][next], 0},
                                               EdgeUse{stations[i + 1][k], 1}, EdgeUse{lengthwise[i][k], 1}})
                        if (use.edge)
                            uses.push_back(use);
                    boundary.push_back(EdgeLoop(std::move(uses)));
                } else {
                    // A tube has a closed edge at each end and nothing that connects them.
                    boundary.push_back(EdgeLoop({{stations[i][k], 0}}));
                    boundary.push_back(EdgeLoop({{stations[i + 1][k], 1}}));
                }
                GeomEdit::setLoops(face, std::move(boundary));
                if (isSeamless)
                    GeomEdit::markOuterLoops(face);
                GeomEdit::updateEnvelope(face);
            }
        if (m_isRing)
            return;
        Arr<EdgeUse> capUses[2];
        for (int k = 0; k < sideCount; ++k) {
            // The caps look in opposite directions, so the start cap takes the sides from last to
            // first and against their direction. Three sides give 2, 1, 0 at the start and 0, 1, 2
            // at the end.
            capUses[0].push_back({stations[0][sideCount - 1 - k], 1});
            capUses[1].push_back({stations[count][k], 0});
        }
        for (int end = 0; end < 2; ++end)
            capLoops[end].push_back(EdgeLoop(std::move(capUses[end]), loop.isOuter));
    }

    // The path of a profile point along a segment; null if it is straight.
    SharedConst<GCurve> pathOf(int i, const XYZ& point) const {
        const auto* path = asKindOf<GArc>(m_segments[i].curve);
        if (!path)
            return nullptr;
        // The point circles round its foot on the axis, in the same sense as in carry(). It must
        // not be on the axis itself, where `out` has no direction; addLoop() tests this before the
        // call.
        const XYZ start = pointAt(i, 0, point), axis = path->getNorm();
        const XYZ foot = path->getCenter() + vecDot(start - path->getCenter(), axis) * axis,
                  out = (start - foot).unit();
        return SharedConst<GCurve>(new GArc(foot, out, vecCross(axis, out), vecDist(start, foot), 0,
                                            path->getEndParam(1) - path->getEndParam(0)));
    }

    const CurveLoop& m_path;
    const Profile& m_profile;
    double m_eps;
    bool m_isRing;
    std::vector<Segment> m_segments;
    std::vector<Made> m_surfaces;
};
}  // namespace

namespace {
// A closed side swept round a circle would have no edges at all, so it is split into two halves. Each is in the middle
// of its circle's parameter range, away from the seam of the surface. The same applies to a side between two points on
// the axis.
void halveRoundSides(Profile* profile, const GCurve& path) {
    const auto* axis = asKindOf<GArc>(&path);
    auto isOnAxis = [&](const XYZ& point) {
        return axis && vecLength(vecCross(point - axis->getCenter(), axis->getNorm())) <= 1e-6;
    };
    for (Profile::Loop& loop : profile->loops) {
        for (std::size_t i = 0; i < loop.sides.size(); ++i) {
            // A copy, because the vector is changed below.
            const Profile::Side whole = loop.sides[i];
            // Among several sides, only a curved one between two points on the axis is split: a
            // semicircle over a diameter on the axis gives a sphere of two faces. A single side is
            // split here unless it is an arc, which is replaced further down.
            const bool isHalved = loop.sides.size() > 1 ? isOnAxis(whole.start) && isOnAxis(whole.end)
                                                        : !asKindOf<GArc>(whole.curve.get());
            if (!whole.curve || !isHalved)
                continue;
            Owner<GCurve> halves[2] = {whole.curve->copy(), whole.curve->copy()};
            for (int half = 0; half < 2; ++half)
                halves[half]->setEndParam(1 - half, whole.curve->rawParam(0.5));
            const XYZ middle = whole.curve->getPoint(0.5);
            loop.sides[i] = {whole.start, middle, SharedConst<GCurve>(halves[0].release()), whole.tag};
            // The index moves on to the second half, so that it isn't split again. The last value
            // marks it for its own history in build().
            loop.sides.insert(loop.sides.begin() + ++i,
                              {middle, whole.end, SharedConst<GCurve>(halves[1].release()), whole.tag, true});
        }
        const auto* circle = loop.sides.size() == 1 ? asKindOf<GArc>(loop.sides[0].curve.get()) : nullptr;
        if (!circle)
            continue;
        const XYZ center = circle->getCenter(), out = (loop.sides[0].start - center).unit(),
                  on = vecCross(circle->getNorm(), out);
        const Profile::Side whole = loop.sides[0];
        loop.sides.clear();
        for (double sign : {1, -1}) {
            // The first half is at the old start at 0.5 pi, in the direction `on` at pi, and
            // opposite the start at 1.5 pi. The second continues from there back to the start.
            // Both run in the sense of the circle, since the signs of the two axes change
            // together.
            SharedConst<GCurve> half(new GArc(center, -sign * on, sign * out, circle->getRadius(),
                                              0.5 * std::numbers::pi, 1.5 * std::numbers::pi));
            loop.sides.push_back({half->getEnd(0), half->getEnd(1), half, whole.tag, sign < 0});
        }
    }
}

bool holdsOtherCurves(const CurveLoop& path) {
    return std::any_of(path.begin(), path.end(), [](const GCurve* curve) {
        return curve->curveType() != CurveType::Line && curve->curveType() != CurveType::Arc;
    });
}

// Moves sections perpendicular to a curve along it, without rotating them about the curve.
class Carrier {
public:
    // If `from` is greater than `to`, the sections move backwards.
    Carrier(const GCurve& curve, double from, double to) : m_curve(curve), m_from(from), m_to(to) {}
    // Calls the visitor at every station with the transform from the first one.
    template <class Visitor>
    bool visit(Trf* carried, Visitor visitor) const {
        constexpr int steps = 64;
        for (int i = 0; i <= steps; ++i) {
            if (!visitor(stationAt(i, steps), *carried))
                return false;
            // The smallest rotation from one tangent to the next adds no twist. At the last
            // station, the step remains the identity, so `carried` finally belongs to the end of
            // the curve and can be passed on to the next one.
            Trf step;
            if (i < steps && step.setToMinimalTransform(tangentAt(i, steps), tangentAt(i + 1, steps),
                                                        m_curve.getPoint(stationAt(i, steps), false),
                                                        m_curve.getPoint(stationAt(i + 1, steps), false)))
                return false;
            *carried = step * *carried;
        }
        return true;
    }

private:
    double stationAt(int i, int steps) const { return m_from + (m_to - m_from) * i / steps; }
    XYZ tangentAt(int i, int steps) const { return m_curve.getTangent(stationAt(i, steps), false); }
    const GCurve& m_curve;
    double m_from, m_to;
};

// No point of the profile may be beyond the centre of a bend.
bool fitsRoundBends(const CurveLoop& path, const Profile& profile) {
    // One transform serves for the whole path, each curve continuing where the one before ended.
    // The profile must therefore be given at the start of the path.
    Trf carried;
    for (const GCurve* curve : path) {
        const bool fits = Carrier(*curve, curve->getEndParam(0), curve->getEndParam(1))
                              .visit(&carried, [&](double station, const Trf& trf) {
                                  XYZ point, first, second, bend;
                                  curve->evaluateRaw(station, &point, &first, &second);
                                  // `bend` points to the centre, and its length is the square of
                                  // the first derivative divided by the radius. The test below
                                  // thus compares the distance towards the centre with the radius:
                                  // at radius 2 and unit speed, `bend` has length 0.5, so a point
                                  // 1.9 inwards gives 0.95 and fits, while one at 2 gives 1 and
                                  // doesn't. Where the path is straight, everything fits.
                                  vecDecompose(second, first, nullptr, &bend);
                                  for (const Profile::Loop& loop : profile.loops)
                                      for (const Profile::Side& side : loop.sides)
                                          for (double t : {0.0, 0.25, 0.5, 0.75}) {
                                              const XYZ at = side.curve ? side.curve->getPoint(t) : side.start;
                                              if (vecDot(trf.mapPoint(at) - point, bend) > 0.999 * vecDot(first, first))
                                                  return false;
                                          }
                                  return true;
                              });
        if (!fits)
            return false;
    }
    return true;
}

Err sweepAlongAnyCurves(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                        const OwnerArr<CurveLoop>& loops) {
    for (int i = 0, count = path.getNumCurves(); i < count; ++i) {
        const GCurve &curve = *path.getCurve(i), &next = *path.getCurve((i + 1) % count);
        // The last curve is followed by the first, but the angle between them only counts if the
        // path is closed.
        if (vecAlmostEqual(curve.getEnd(1), next.getEnd(0), target->getEpsCntrl().getVertexEps()) &&
            vecAngle(curve.getTangent(1), next.getTangent(0)) > 1e-4)
            return Err_NotApplicable;
    }
    Trf toStart;
    auto passOn = [](double, const Trf&) { return true; };
    // Takes the loops back to the start of the path, where both the kernel and fitsRoundBends()
    // expect them: from rawParam on the given curve, and from the end on those before it.
    for (int i = pathCurve; i >= 0; --i) {
        const GCurve& curve = *path.getCurve(i);
        if (!Carrier(curve, i == pathCurve ? rawParam : curve.getEndParam(1), curve.getEndParam(0))
                 .visit(&toStart, passOn))
            return Err_ModelingFailed;
    }
    const Plane start(path.getCurve(0)->getTangent(0), path.getCurve(0)->getEnd(0));
    OwnerArr<CurveLoop> moved;
    for (const CurveLoop* loop : loops)
        moved.append(loop->transformLoop(toStart));
    Profile profile;
    if (Err err = profile.build(moved, start.getNorm(), target->getEpsCntrl()))
        return err;
    return fitsRoundBends(path, profile) ? sweepByKernel(target, path, start, moved) : Err_ModelingFailed;
}

// ---- Arcs that end at a plane: swept beyond it and cut off there

// Extends the path far enough beyond the plane for the whole profile to reach it.
Err lengthenBeyond(const Plane& plane, int end, double reach, CurveLoop* path) {
    GCurve& curve = *path->getCurve(end ? path->getNumCurves() - 1 : 0);
    double param = 0;
    if (!intersectSurfWithCurveNearEnd(plane, curve, end, &param))
        return Err_NotApplicable;
    // The slope is the cosine of the angle between curve and normal, and the root divided by it is
    // the tangent: how far an oblique plane runs ahead at the rim of the profile. At 45 degrees
    // and a reach of 1, the overhang is 0.01 + 1.5 = 1.51.
    const double slope = std::fabs(vecDot(curve.getTangent(param, false), plane.getNorm()));
    double overhang = 0.01 + 1.5 * reach * std::sqrt(std::max(0.0, 1 - slope * slope)) / slope;
    if (const auto* arc = asKindOf<GArc>(&curve))
        overhang /= std::max(arc->getRadius() - reach, 1e-3);
    param += end ? overhang : -overhang;
    // The new end is measured from the plane, not from the old end, so the curve may also become
    // shorter.
    const double length = end ? param - curve.getEndParam(0) : curve.getEndParam(1) - param;
    // Refuses planes that are too oblique, including a slope of 0, for which the overhang isn't
    // finite, and arcs that would run into their own beginning.
    if (slope < 0.1 || !(length > 0) || (curve.curveType() == CurveType::Arc && length > 2 * std::numbers::pi - 0.01))
        return Err_NotApplicable;
    curve.setEndParam(end, param);
    return Err_Success;
}

// The plane must not intersect the rest of the path.
bool cutsOnlyTheEnd(const CurveLoop& path, int end, const Plane& outward) {
    int changes = 0;
    bool isBeyond = false;
    for (int i = 0; i < path.getNumCurves(); ++i)
        for (int k = 0; k <= 32; ++k) {
            // The first point has no predecessor, so it doesn't count as a change. One change is
            // allowed, with the last point beyond the plane for the end and not beyond it for the
            // start. trimByPlane() removes everything beyond the plane, so a path that returned
            // there would lose another part as well.
            const bool was = std::exchange(isBeyond, outward.signedDistance(path.getCurve(i)->getPoint(k / 32.0)) > 0);
            changes += i + k && was != isBeyond;
        }
    return changes == 1 && isBeyond == (end == 1);
}

// Moves the solid to the target, which assigns ids in the same order as for every sweep.
void handOver(Owner<Geometry> solid, const GeomGenerator& passing, Geometry* target) {
    solid->dropConsumedFaces();
    // Ids of the temporary solid mean nothing in the target. Those of the faces are translated
    // into histories, from which the target's generator derives its own ids; edges are named at
    // the end.
    for (int i = 0; i < solid->getNumEdges(); ++i)
        solid->getEdge(i)->setTag(-1);
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        FaceHist history;
        passing.getFaceHistForId(solid->getFace(i)->getTag(), &history);
        solid->getFace(i)->setTag(-1);
        if (target->getGenerator())
            target->getGenerator()->updateForFace(solid->getFace(i), history);
    }
    // The generator is a local variable of the caller, so the solid must not refer to it any
    // longer.
    solid->setGenerator(nullptr);
    target->acquireGeometry(std::move(solid));
    finishAndNameEdges(*target, true);
}

Err sweepAndTrim(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                 const OwnerArr<CurveLoop>& loops, const Profile& profile, const Surface* const (&trims)[2]) {
    double reach = 0;
    const XYZ place = path.getCurve(pathCurve)->getPoint(rawParam, false);
    for (const Profile::Loop& loop : profile.loops)
        for (const Profile::Side& side : loop.sides)
            for (double t : {0.0, 0.25, 0.5, 0.75})
                reach = std::max(reach, vecDist(side.curve ? side.curve->getPoint(t) : side.start, place));
    // The given path stays as it is. rawParam still denotes the same place after an end has moved,
    // because it isn't relative to the ends.
    CurveLoop longer = path;
    for (int end = 0; end < 2; ++end)
        if (trims[end])
            if (Err err = lengthenBeyond(static_cast<const Plane&>(*trims[end]), end, reach, &longer))
                return err;
    LocalGeomGenerator passing;
    Owner<Geometry> solid(new Geometry(target->getEpsCntrl()));
    solid->setGenerator(&passing);
    // Without trims, this call doesn't come back here. The overlong ends get perpendicular caps,
    // which are cut off below.
    if (Err err = createSweptSolid(solid.get(), longer, pathCurve, rawParam, loops))
        return err;
    for (int end = 0; end < 2; ++end) {
        if (!trims[end])
            continue;
        const auto& plane = static_cast<const Plane&>(*trims[end]);
        const XYZ away =
            end ? longer.getCurve(longer.getNumCurves() - 1)->getTangent(1) : -longer.getCurve(0)->getTangent(0);
        // trimByPlane() removes the side to which the normal points, so the normal must point away
        // from the solid. The cut then takes over the history of the lost cap.
        const Plane outward(vecDot(plane.getNorm(), away) < 0 ? -plane.getNorm() : plane.getNorm(), plane.getOrigin());
        const FaceHist cap(FaceHistoryKind::SweepCap, end);
        if (!cutsOnlyTheEnd(longer, end, outward))
            return Err_NotApplicable;
        if (Err err = trimByPlane(solid.get(), outward, &cap))
            return err;
    }
    handOver(std::move(solid), passing, target);
    return Err_Success;
}

// ---- Ends on other surfaces: swept to a perpendicular end, which is then moved to the surface

Err sweepOntoSurfaces(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                      const OwnerArr<CurveLoop>& loops, const Surface* const (&trims)[2]) {
    // Planes on paths of lines and arcs are left to the inner call. Other trims are withheld from
    // it, as it would otherwise call this function again without end.
    auto isPlane = [&](int end) { return trims[end] && asKindOf<Plane>(trims[end]) && !holdsOtherCurves(path); };
    LocalGeomGenerator passing;
    Owner<Geometry> solid(new Geometry(target->getEpsCntrl()));
    solid->setGenerator(&passing);
    if (Err err = createSweptSolid(solid.get(), path, pathCurve, rawParam, loops, isPlane(0) ? trims[0] : nullptr,
                                   isPlane(1) ? trims[1] : nullptr))
        return err;
    FaceMover mover(*solid);
    for (int end = 0; end < 2; ++end) {
        if (!trims[end] || isPlane(end))
            continue;
        // The caps are found by their history. A ring has none and is refused.
        const Face* cap = solid->getFaceWithTag(passing.getFaceId(FaceHist(FaceHistoryKind::SweepCap, end)));
        const GCurve& curve = *path.getCurve(end ? path.getNumCurves() - 1 : 0);
        UV uv;
        if (!cap || trims[end]->projectPntToSurf(curve.getEnd(end), &uv))
            return Err_NotApplicable;
        const XYZ outward = end ? curve.getTangent(1) : -curve.getTangent(0);
        // The surface keeps its own normal; the flag makes the face look out of the solid.
        mover.setSurface(cap, SharedConst<Surface>(trims[end]->copy(false).release()),
                         vecDot(trims[end]->getNormalAt(uv), outward) < 0);
    }
    // So far, only the temporary solid is involved, so a failure leaves the target as it was.
    if (mover.plan())
        return Err_NotApplicable;
    mover.apply();
    if (!solid->validate())
        return Err_ModelingFailed;
    handOver(std::move(solid), passing, target);
    return Err_Success;
}
}  // namespace

Err createSweptSolid(Geometry* target, const CurveLoop& path, int pathCurve, double rawParam,
                     const OwnerArr<CurveLoop>& loops, const Surface* startTrim, const Surface* endTrim) {
    if (!target || pathCurve < 0 || pathCurve >= path.getNumCurves() || !isFinite(rawParam))
        return badInput("createSweptSolid");
    if (!path.isValid(target->getEpsCntrl(), 2))
        return Err_InvalidInput;
    XYZ along;
    path.getCurve(pathCurve)->evaluate(rawParam, false, nullptr, nullptr, &along);
    Profile profile;
    if (Err err = profile.build(loops, along, target->getEpsCntrl()))
        return err;
    const bool isOfAnyKind = holdsOtherCurves(path);
    auto isBeyondPlanes = [&](const Surface* trim) { return trim && (isOfAnyKind || !asKindOf<Plane>(trim)); };
    // The order of the cases matters. After the first two, the path consists of lines and arcs,
    // and trims are planes; after the third, they are only at lines, as Sweeper::trim() requires.
    if (isBeyondPlanes(startTrim) || isBeyondPlanes(endTrim))
        return sweepOntoSurfaces(target, path, pathCurve, rawParam, loops, {startTrim, endTrim});
    if (isOfAnyKind)
        return sweepAlongAnyCurves(target, path, pathCurve, rawParam, loops);
    const bool endsInArc[2] = {path.getCurve(0)->curveType() == CurveType::Arc,
                               path.getCurve(path.getNumCurves() - 1)->curveType() == CurveType::Arc};
    if ((startTrim && endsInArc[0]) || (endTrim && endsInArc[1]))
        return sweepAndTrim(target, path, pathCurve, rawParam, loops, profile, {startTrim, endTrim});
    const GCurve& first = *path.getCurve(0);
    // Round a full circle, addLoop() uses no edges across the path, so each loop needs at least
    // two sides.
    if (path.getNumCurves() == 1 &&
        vecAlmostEqual(first.getEnd(0), first.getEnd(1), target->getEpsCntrl().getVertexEps()))
        halveRoundSides(&profile, first);
    Sweeper sweeper(path, profile, target->getEpsCntrl().getVertexEps());
    if (Err err = sweeper.layOut(pathCurve, rawParam))
        return err;
    if (sweeper.trim(0, startTrim) || sweeper.trim(1, endTrim))
        return Err_NotApplicable;
    Geometry swept(target->getEpsCntrl());
    if (!sweeper.isPassable() || sweeper.build(&swept) || !swept.validate())  // try it on a separate solid first
        return Err_ModelingFailed;
    // Only now are faces named in the target, so a failed trial uses up none of its ids.
    return Sweeper(sweeper).build(target);
}
