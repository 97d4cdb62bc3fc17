/*
 * Turns loops of curves into closed, flat outlines and holes with a fixed direction. build()
 * copies the curves into sides and checks that they are in one plane. It then breaks them into
 * chords to find crossings and contacts between loops. Only when no chords cross can a loop's
 * place among the others be told from a few points, and the number of loops around it decides
 * whether it is an outline or a hole. On failure, loops may be left partly filled.
 */
#include "Formex/Profile.h"

#include "Formex/FaceUV.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {
std::vector<BoundarySide> sidesOf(const Profile::Loop& loop) {
    std::vector<BoundarySide> sides;
    for (const Profile::Side& side : loop.sides)
        sides.emplace_back(side.start, side.end, side.curve.get());
    return sides;
}

// The order of the sides and the direction of each one have to change together, or the ends would
// no longer meet. Curves are shared and constant, so a copy is flipped.
void reverse(Profile::Loop& loop) {
    std::reverse(loop.sides.begin(), loop.sides.end());
    for (Profile::Side& side : loop.sides) {
        std::swap(side.start, side.end);
        if (side.curve) {
            Owner<GCurve> turned = side.curve->copy();
            turned->flip();
            side.curve.reset(turned.release());
        }
    }
}

bool isContinuous(const CurveLoop& loop, double eps) {
    // The index wraps around, so the end of the last curve is compared with the start of the
    // first.
    for (int i = 0; i < loop.getNumCurves(); ++i)
        if (!vecAlmostEqual(loop.getCurve(i)->getEnd(1), loop.getCurve((i + 1) % loop.getNumCurves())->getEnd(0), eps))
            return false;
    return loop.getNumCurves() > 0;
}

// Whether two chords intersect, excluding their ends.
bool cross(UV a, UV b, UV c, UV d) {
    // Twice the signed area of a triangle, positive if r is to the left of the line from p to q.
    // For a chord from (0, 0) to (4, 0), the points (1, 1) and (1, -1) give 4 and -4, so they are
    // on opposite sides. Values near zero count as neither, which excludes chords that merely
    // touch or are on one line.
    auto sideOf = [](UV p, UV q, UV r) { return (q.u - p.u) * (r.v - p.v) - (q.v - p.v) * (r.u - p.u); };
    auto opposite = [](double x, double y) {
        return (x > kVecTolerance && y < -kVecTolerance) || (x < -kVecTolerance && y > kVecTolerance);
    };
    return opposite(sideOf(a, b, c), sideOf(a, b, d)) && opposite(sideOf(c, d, a), sideOf(c, d, b));
}

struct Chord {
    UV left, right;
    int loop;
};

std::vector<Chord> chordsOf(const std::vector<Profile::Loop>& loops, const Plane& plane) {
    std::vector<Chord> chords;
    for (std::size_t loop = 0; loop < loops.size(); ++loop)
        for (const BoundarySide& side : sidesOf(loops[loop]))
            for (int i = 0, pieces = side.pieces(); i < pieces; ++i) {
                Chord chord{plane.toUV(side.at(double(i) / pieces)), plane.toUV(side.at(double(i + 1) / pieces)),
                            int(loop)};
                if (chord.left.u > chord.right.u)
                    std::swap(chord.left, chord.right);
                chords.push_back(chord);
            }
    // crossesItself() relies on this order to stop early.
    std::sort(chords.begin(), chords.end(), [](const auto& a, const auto& b) { return a.left.u < b.left.u; });
    return chords;
}

bool isOn(const Chord& chord, UV point, double eps) {
    const double du = chord.right.u - chord.left.u, dv = chord.right.v - chord.left.v;
    const double u = point.u - chord.left.u, v = point.v - chord.left.v, length = std::hypot(du, dv);
    // The nearest point of the chord, limited to its ends: for a chord from 0 to 10, a point at 12
    // gives 1.2 and is measured from the end. A chord without length is treated as a point.
    const double along = length > 0 ? std::clamp((u * du + v * dv) / (length * length), 0.0, 1.0) : 0.0;
    return std::hypot(u - along * du, v - along * dv) <= eps;
}

using Contacts = std::set<std::pair<int, int>>;  // touching loops, lower index first

bool crossesItself(const std::vector<Profile::Loop>& loops, const Plane& plane, double eps, Contacts* contacts) {
    const std::vector<Chord> chords = chordsOf(loops, plane);
    // Tests each pair once. Chords are sorted by their left end, so the first one that begins
    // beyond the right end of chord i ends the search for it.
    for (std::size_t i = 0; i < chords.size(); ++i)
        for (std::size_t k = i + 1; k < chords.size() && chords[k].left.u <= chords[i].right.u + eps; ++k) {
            const Chord &a = chords[i], &b = chords[k];
            if (cross(a.left, a.right, b.left, b.right))
                return true;
            // Also finds chords that overlap along a line, which cross() doesn't report. Within
            // one loop neighbours touch anyway, so those are left out.
            if (a.loop != b.loop &&
                (isOn(a, b.left, eps) || isOn(a, b.right, eps) || isOn(b, a.left, eps) || isOn(b, a.right, eps)))
                contacts->insert(std::minmax(a.loop, b.loop));
        }
    return false;
}

// 0: outside the other loop, 1: inside, -1: both, or on it.
int placeOf(const Profile::Loop& loop, const Profile::Loop& other, const Plane& plane, double eps) {
    const std::vector<BoundarySide> around = sidesOf(other);
    bool isAny[3] = {};
    // Takes the middle of each piece as well as its ends, since touching loops may have all their
    // corners in common and still differ between them.
    for (const BoundarySide& side : sidesOf(loop))
        for (int i = 0, halves = 2 * side.pieces(); i < halves; ++i)
            isAny[classifyPoint(plane, around, side.at(double(i) / halves), eps)] = true;
    // Equal means that points were found on both sides, or that all of them were on the other
    // loop.
    return isAny[0] == isAny[1] ? -1 : isAny[1];
}
}  // namespace

Err Profile::build(const OwnerArr<CurveLoop>& source, const XYZ& normal, const TessEpsCntrl& eps) {
    loops.clear();
    for (const CurveLoop* given : source) {
        Owner<CurveLoop> turned;
        const CurveLoop* curves = given;
        if (!isContinuous(*curves, eps.getVertexEps())) {
            // The source isn't changed: a copy is flipped, and turned keeps it alive while curves
            // points to it.
            turned = given->copy();
            if (!turned->flipCurvesToMakeContinuous(eps) || turned->isOpen())
                return Err_InvalidInput;
            curves = turned.get();
        }
        Loop& loop = loops.emplace_back();
        const int count = curves->getNumCurves();
        for (int i = 0; i < count; ++i) {
            const GCurve* curve = curves->getCurve(i);
            // A side ends at the next curve's start and not at its own curve's end, so gaps within
            // the tolerance disappear.
            Side side{curve->getEnd(0), curves->getCurve((i + 1) % count)->getEnd(0), nullptr, curve->getTag()};
            if (curve->curveType() != CurveType::Line)
                side.curve.reset(curve->copy().release());
            loop.sides.push_back(std::move(side));
        }
    }
    if (loops.empty())
        return Err_InvalidInput;
    const Plane plane(normal, loops[0].sides[0].start);
    // Pieces of curves are tested too, since a curve may leave the plane between its ends. The
    // negated comparison also rejects NaN.
    for (const Loop& loop : loops)
        for (const BoundarySide& side : sidesOf(loop))
            for (int i = 0, pieces = side.pieces(); i < pieces; ++i)
                if (!(std::fabs(plane.signedDistance(side.at(double(i) / pieces))) <= eps.getVertexEps()))
                    return Err_InvalidInput;
    Contacts contacts;
    if (crossesItself(loops, plane, eps.getVertexEps(), &contacts))
        return Err_InvalidInput;
    for (Loop& loop : loops) {
        int around = 0;
        for (const Loop& other : loops) {
            if (&other == &loop)
                continue;
            // The index pair is ordered in the same way as in contacts. Loops that don't touch are
            // entirely inside or outside each other, so one point is enough for them.
            const bool isTouching = contacts.count(std::minmax(int(&loop - &loops[0]), int(&other - &loops[0]))) != 0;
            const int place = isTouching
                                  ? placeOf(loop, other, plane, eps.getVertexEps())
                                  : classifyPoint(plane, sidesOf(other), loop.sides[0].start, eps.getVertexEps());
            if (place < 0)
                return Err_InvalidInput;
            around += place == 1;
        }
        // An outline has 0 loops around it, a hole 1, and an outline within that hole 2.
        loop.isOuter = around % 2 == 0;
        double area = areaInside(sidesOf(loop), plane.getNorm());
        if (!(std::fabs(area) > eps.getVertexEps() * eps.getVertexEps()))
            return Err_InvalidInput;
        // A positive area means counter-clockwise, which only outer loops may be.
        if ((area > 0) != loop.isOuter)
            reverse(loop);
    }
    return Err_Success;
}

// Holes run clockwise and count negative: a square of 10 by 10 with a hole of 2 by 2 gives 100 - 4
// = 96.
double Profile::getArea(const XYZ& normal) const {
    double area = 0;
    for (const Loop& loop : loops)
        area += areaInside(sidesOf(loop), normal.unit());
    return area;
}
