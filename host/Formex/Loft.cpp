// Splits both outlines into matching sides and pairs these. Caps and sides are then created edge by edge, as for a
// prism.
#include "Formex/Loft.h"

#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Formex/KernelSurface.h"
#include "Formex/Plane.h"
#include "Formex/Profile.h"
#include "Pictal/GLine.h"

#include <GeomFill.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_Failure.hxx>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

using Sides = std::vector<Profile::Side>;
constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kSameAngle = 1e-6;

// A side without a curve is straight. Turning it into a line lets callers evaluate both kinds in
// the same way, with parameters from 0 to 1.
Owner<GCurve> curveOf(const Profile::Side& side) {
    return side.curve ? side.curve->copy() : Owner<GCurve>(new GLine(side.start, side.end));
}

// A straight side stays without a curve, because its end points define it; the caller must set
// these. A complete side keeps its shared curve, and only a real part gets a copy with new bounds.
SharedConst<GCurve> partOf(const Profile::Side& side, double from, double to) {
    if (!side.curve || (from == 0 && to == 1))
        return side.curve;
    Owner<GCurve> part = side.curve->copy();
    part->boundCurve(side.curve->rawParam(from), side.curve->rawParam(to));
    return SharedConst<GCurve>(part.release());
}

// One of the outlines, in polar coordinates about its centre.
class Ring {
public:
    Ring(Sides sides, const XYZ& normal) : m_sides(std::move(sides)), m_normal(normal) {
        // Both rings are created with the same normal and so share the zero direction, which makes
        // the angles of one usable in the other.
        m_x = getOrientedOrthoVecFrom(normal);
        const XYZ from = m_sides[0].start;
        std::vector<XYZ> points;
        for (const Profile::Side& side : m_sides)
            for (int i = 0; i < (side.curve ? 16 : 1); ++i)
                points.push_back(side.curve ? side.curve->getPoint(i / 16.0) : side.start);
        double area = 0;
        XYZ sum;
        for (std::size_t i = 0; i < points.size(); ++i) {
            const XYZ a = points[i] - from, b = points[(i + 1) % points.size()] - from;
            // The centre is found from a fan of triangles at the first corner. part is twice the
            // signed area of a triangle and (a + b) / 3 its centroid, and the factor 2 cancels in
            // the division. For a = (3, 0) and b = (0, 3), part is 9 and sum is (9, 9), so the
            // centre lies at (1, 1) from the corner.
            const double part = vecVolume(a, b, normal);
            area += part;
            sum += part / 3 * (a + b);
        }
        m_middle = from + 1 / area * sum;
    }

    const Sides& getSides() const { return m_sides; }
    // Corners are relative to the centre, so rings of different position and height can be
    // compared directly. The index wraps around.
    XYZ getCorner(std::size_t i) const { return m_sides[i % m_sides.size()].start - m_middle; }
    std::vector<double> getAngles() const {
        std::vector<double> angles;
        for (const Profile::Side& side : m_sides)
            angles.push_back(angleOf(side.start));
        return angles;
    }

    // Fails if the outline turns back, seen from its centre.
    Err splitAt(const std::vector<double>& angles) {
        Sides pieces;
        double around = 0;
        for (const Profile::Side& side : m_sides) {
            const Owner<GCurve> curve = curveOf(side);
            // A side that turns back by 0.1 gets the width 2 pi - 0.1 here. The widths then add up
            // to two turns instead of one, which the test at the end rejects.
            const double start = angleOf(side.start), width = turnFrom(start, angleOf(side.end));
            around += width;
            std::vector<double> cuts;
            for (const double angle : angles)
                if (const double turn = turnFrom(start, angle); turn > kSameAngle && turn < width - kSameAngle)
                    cuts.push_back(turn);
            std::sort(cuts.begin(), cuts.end());
            // The copy carries the tag and the half along, so each piece is later named after the
            // curve it came from.
            Profile::Side rest = side;
            double from = 0;
            for (const double cut : cuts) {
                const double at = findParam(*curve, start, cut);
                // Cuts must advance along the curve. Two at the same parameter would leave a piece
                // without length.
                if (!(at > from))
                    return Err_InvalidInput;
                Profile::Side piece = rest;
                // Both neighbours get the identical point, so no gap can arise between them.
                piece.end = rest.start = curve->getPoint(at);
                piece.curve = partOf(side, from, at);
                pieces.push_back(std::move(piece));
                from = at;
            }
            rest.curve = partOf(side, from, 1);
            pieces.push_back(std::move(rest));
        }
        // The sides are replaced even if the test below fails, so a ring must not be used after an
        // error.
        m_sides = std::move(pieces);
        return std::fabs(around - kTurn) < kSameAngle ? Err_Success : Err_InvalidInput;
    }

private:
    // The angle runs counter-clockwise when looking against the normal, from -pi to pi, with zero
    // along m_x.
    double angleOf(const XYZ& point) const {
        const XYZ way = point - m_middle;
        return std::atan2(vecDot(way, vecCross(m_normal, m_x)), vecDot(way, m_x));
    }
    // The turn from one angle to another, from 0 to just below a full turn. From 3 to -3 it is -6
    // + 4 pi = 6.566, less 2 pi, so 0.283. Two turns are added because the difference can reach -2
    // pi and fmod would keep the minus sign. A result just short of a full turn is rounding noise
    // and becomes 0.
    static double turnFrom(double start, double angle) {
        const double turn = std::fmod(angle - start + 2 * kTurn, kTurn);
        return turn > kTurn - kSameAngle ? 0 : turn;
    }
    // Finds the parameter by bisection, which requires the angle to increase along the curve.
    // After 60 halvings the interval is as narrow as a double allows.
    double findParam(const GCurve& curve, double start, double turn) const {
        double low = 0, high = 1;
        for (int i = 0; i < 60; ++i) {
            const double middle = (low + high) / 2;
            (turnFrom(start, angleOf(curve.getPoint(middle))) < turn ? low : high) = middle;
        }
        return high;
    }

    Sides m_sides;
    XYZ m_normal, m_x, m_middle;
};

// The index of the high side that corresponds to the first low side.
std::size_t findShift(const Ring& low, const Ring& high) {
    const std::size_t count = low.getSides().size();
    std::size_t best = 0;
    double least = std::numeric_limits<double>::max();
    // Each rotation is rated by the sum of squared distances between paired corners. Both rings
    // must have the same number of sides.
    for (std::size_t shift = 0; shift < count; ++shift) {
        double sum = 0;
        for (std::size_t i = 0; i < count; ++i) {
            const XYZ way = high.getCorner(i + shift) - low.getCorner(i);
            sum += vecDot(way, way);
        }
        // The margin makes the earlier shift win a tie. For two squares turned by 45 degrees
        // against each other, rounding would otherwise decide.
        if (sum < least - kVecTolerance) {
            least = sum;
            best = shift;
        }
    }
    return best;
}

// The normal points outwards: low side x upwards.
SharedConst<Surface> makeSide(const GCurve& low, const GCurve& high, bool* isReversed) {
    Owner<Surface> surface = createRuledSurf_DEPRECATED(low, high, nullptr);
    if (!surface)
        try {
            const auto bounded = [](const GCurve& curve) {
                // The kernel's curve is limited to the part between the end parameters, so that
                // the surface spans just this side.
                return new Geom_TrimmedCurve(toKernel(curve), curve.getEndParam(0), curve.getEndParam(1));
            };
            surface.reset(new KernelSurface(GeomFill::Surface(bounded(low), bounded(high))));
        } catch (const Standard_Failure&) {
            return nullptr;
        }
    UV uv;
    // The orientation is tested at the middle of the low curve. If that runs along x and upwards
    // is z, the cross product is -y, which points away from an outline that lies at larger y.
    surface->projectPntToSurf(low.getPoint(0.5), &uv);
    *isReversed =
        vecDot(surface->getNormalAt(uv), vecCross(low.getTangent(0.5), high.getPoint(0.5) - low.getPoint(0.5))) < 0;
    return SharedConst<Surface>(surface.release());
}

// A closed curve has no corner at which to start, so it is split into two.
Err findSides(const CurveLoop& loop, const XYZ& normal, const TessEpsCntrl& eps, Sides* sides) {
    OwnerArr<CurveLoop> loops;
    loops.append(loop.copy());
    Profile profile;
    if (const Err err = profile.build(loops, normal, eps))
        return err;
    *sides = std::move(profile.loops[0].sides);
    if (sides->size() > 1)
        return Err_Success;
    // A copy, because the assignment below overwrites the element while its parts are still
    // needed. Both halves keep the tag and differ in the last flag: for tag 5, getLoftKey gives 5
    // and -8.
    const Profile::Side whole = sides->front();
    const XYZ middle = whole.curve->getPoint(0.5);
    *sides = {{whole.start, middle, partOf(whole, 0, 0.5), whole.tag},
              {middle, whole.end, partOf(whole, 0.5, 1), whole.tag, true}};
    return Err_Success;
}

// Gives the faces their loops. Every edge is used twice, once per direction: a low edge by its
// side face and the low cap, a high edge likewise, and an upright by two neighbouring side faces.
// With four sides, the last face closes at upright 0.
void layOut(GeomEdit& edit, const Sides& low, const Sides& high, Face* const (&caps)[2],
            const std::vector<Face*>& faces) {
    const std::size_t count = low.size();
    std::vector<Edge*> uprights;
    for (std::size_t i = 0; i < count; ++i)
        uprights.push_back(edit.addEdge(low[i].start, high[i].start));
    Arr<EdgeUse> uses[2];
    // The low cap is seen from below, so its loop is filled from the back: with three sides,
    // positions 2, 1, 0.
    uses[0].resize(int(count));
    for (std::size_t i = 0; i < count; ++i) {
        Edge* below = edit.addEdge(low[i].start, low[i].end, low[i].curve);
        Edge* above = edit.addEdge(high[i].start, high[i].end, high[i].curve);
        Arr<EdgeLoop> boundary;
        boundary.push_back(EdgeLoop({{below, 0}, {uprights[(i + 1) % count], 0}, {above, 1}, {uprights[i], 1}}));
        GeomEdit::setLoops(faces[i], std::move(boundary));
        GeomEdit::updateEnvelope(faces[i]);
        uses[0][int(count - 1 - i)] = {below, 1};
        uses[1].push_back({above, 0});
    }
    for (int end = 0; end < 2; ++end) {
        Arr<EdgeLoop> boundary;
        boundary.push_back(EdgeLoop(std::move(uses[end])));
        GeomEdit::setLoops(caps[end], std::move(boundary));
        GeomEdit::updateEnvelope(caps[end]);
    }
}

}  // namespace

Err loftLoops(Geometry* target, const CurveLoop& low, const CurveLoop& high, const XYZ& normal) {
    XYZ up = normal;
    if (!target || !isFinite(normal) || vecUnit(&up))
        return badInput("loftLoops");
    Sides lowSides, highSides;
    Err err = findSides(low, up, target->getEpsCntrl(), &lowSides);
    if (!err)
        err = findSides(high, up, target->getEpsCntrl(), &highSides);
    if (err)
        return err;
    // One corner of each is enough, since both outlines are perpendicular to the normal. Outlines
    // in the wrong order fail here too.
    if (vecDot(highSides[0].start - lowSides[0].start, up) <= target->getEpsCntrl().getVertexEps())
        return Err_InvalidInput;
    Ring lowRing(lowSides, up), highRing(highSides, up);
    // Outlines with two sides, such as circles, are matched by angle even if the counts agree. The
    // low ring is split first, and its new corners that match the high ring's own are skipped
    // there. A square and a triangle without a common direction get seven sides each.
    if (lowSides.size() != highSides.size() || lowSides.size() < 3) {
        err = lowRing.splitAt(highRing.getAngles());
        if (!err)
            err = highRing.splitAt(lowRing.getAngles());
        if (err || lowRing.getSides().size() != highRing.getSides().size() || lowRing.getSides().size() < 2)
            return Err_InvalidInput;
    }
    lowSides = lowRing.getSides();
    highSides = highRing.getSides();
    // From here on, equal indices belong together in both lists.
    std::rotate(highSides.begin(), highSides.begin() + findShift(lowRing, highRing), highSides.end());

    struct Made {
        SharedConst<Surface> surface;
        bool isReversed = false;
    };
    std::vector<Made> made(lowSides.size());
    for (std::size_t i = 0; i < made.size(); ++i) {  // create all surfaces first, because one may fail
        made[i].surface = makeSide(*curveOf(lowSides[i]), *curveOf(highSides[i]), &made[i].isReversed);
        if (!made[i].surface)
            return Err_ModelingFailed;
    }
    // No error is returned after this point, so the target is edited only once everything that can
    // be rejected has been checked.
    GeomEdit edit(*target);
    Face* caps[2];
    for (int end = 0; end < 2; ++end) {  // caps first, because other code expects their ids
        const FaceHist history(FaceHistoryKind::SweepCap, end);
        const SharedConst<Surface> plane(end ? new Plane(up, highSides[0].start) : new Plane(-up, lowSides[0].start));
        caps[end] = edit.addFace(plane, false, &history);
    }
    std::vector<Face*> faces;
    for (std::size_t i = 0; i < made.size(); ++i) {
        const FaceHist history(FaceHistoryKind::SweepSide, getLoftKey(lowSides[i].tag, lowSides[i].isSecondHalf),
                               getLoftKey(highSides[i].tag, highSides[i].isSecondHalf));
        faces.push_back(edit.addFace(made[i].surface, made[i].isReversed, &history));
    }
    // The faces have no boundary until now, so the edges can be named only afterwards.
    layOut(edit, lowSides, highSides, caps, faces);
    finishAndNameEdges(*target);
    return Err_Success;
}
