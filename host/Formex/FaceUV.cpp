/*
 * Finds the extent, area, volume share, loop nesting and point membership of faces from their
 * loops and the parameters u and v of their surfaces. BoundarySide turns an edge use or a stored
 * former edge into a path over t from 0 to 1, and the other code samples or integrates along such
 * paths. Round surfaces repeat in u, so a walk along a loop takes each step by the nearest turn,
 * and poles, where u is undefined, get separate treatment. The signs of areas and turns rely on
 * the face lying to the left of its sides. Faces on other surfaces than planes and cylinders are
 * measured by the kernel.
 */
#include "Formex/FaceUV.h"

#include "Formex/Cylinder.h"
#include "Formex/Edge.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr double kPi = std::numbers::pi;
}

// The curve keeps the direction of the edge, while start and end follow the loop. The flag for
// side 1 reconciles them.
BoundarySide::BoundarySide(const EdgeUse& use)
    : start(use.start()), end(use.end()), curve(use.edge->getCurve()), isReversed(use.side == 1) {}

// A line is dropped, so that the code below can take a missing curve to mean a straight side.
BoundarySide::BoundarySide(const XYZ& start, const XYZ& end, const GCurve* curve)
    : start(start), end(end), curve(curve && curve->curveType() == CurveType::Line ? nullptr : curve) {}

XYZ BoundarySide::at(double t) const {
    // The stored ends are returned exactly, so that adjacent sides meet without a gap from
    // evaluating their curves.
    if (t <= 0)
        return start;
    if (t >= 1)
        return end;
    return curve ? curve->getPoint(isReversed ? 1 - t : t) : start + t * (end - start);
}

XYZ BoundarySide::derivative(double t) const {
    if (!curve)
        return end - start;
    XYZ d;
    curve->evaluate(isReversed ? 1 - t : t, true, nullptr, &d);
    // The chain rule turns the derivative by the curve's own parameter into one by t. A quarter
    // arc of radius 2 has a range of pi / 2 and a derivative of length 2, which gives pi, the
    // length of the arc.
    return (isReversed ? -1 : 1) * (curve->getEndParam(1) - curve->getEndParam(0)) * d;
}

int BoundarySide::pieces() const {
    if (!curve)
        return 1;
    double turned = curve->getEndParam(1) - curve->getEndParam(0);
    // An arc is cut into pieces of at most pi / 8, so a quarter turn gives 4. The tolerance keeps
    // rounding from making this 5.
    return curve->curveType() == CurveType::Arc ? std::max(1, int(std::ceil(turned / (kPi / 8) - kVecTolerance))) : 32;
}

namespace {

// Integrates over t from 0 to 1. The function must be smooth on each piece.
template <class Function>
double integrate(int pieces, Function function) {
    // Gauss-Legendre quadrature with five points per piece, which is exact for polynomials up to
    // degree nine. With 4 pieces, half is 0.125 and piece 1 is centred at 0.125 * 3 = 0.375.
    constexpr double offsets[5] = {-0.9061798459386640, -0.5384693101056831, 0, 0.5384693101056831, 0.9061798459386640};
    constexpr double weights[5] = {0.2369268850561891, 0.4786286704993665, 0.5688888888888889, 0.4786286704993665,
                                   0.2369268850561891};
    double sum = 0, half = 0.5 / pieces;
    for (int piece = 0; piece < pieces; ++piece)
        for (int i = 0; i < 5; ++i)
            sum += weights[i] * half * function(half * (2 * piece + 1 + offsets[i]));
    return sum;
}

// Twice the area swept by the side about a point, seen along the normal.
double sweptArea(const BoundarySide& side, const XYZ& about, const XYZ& normal) {
    if (!side.curve)
        return vecVolume(side.start - about, side.end - about, normal);
    // The first term is the area swept by the arc's centre as if it saw the chord, the second is
    // twice the sector. For a full circle of radius 2 the chord vanishes, and 4 * 2 pi is twice
    // the area of 4 pi.
    if (const auto* arc = asKindOf<GArc>(side.curve)) {
        double turned = arc->getEndParam(1) - arc->getEndParam(0), sense = side.isReversed ? -1 : 1;
        return vecVolume(arc->getCenter() - about, side.end - side.start, normal) +
               sense * arc->getRadius() * arc->getRadius() * turned * vecDot(arc->getNorm(), normal);
    }
    return integrate(side.pieces(),
                     [&](double t) { return vecVolume(side.at(t) - about, side.derivative(t), normal); });
}
}  // namespace

// ---- Extents ------------------------------------------------------------------------------------------------------

namespace {
void addArcExtremes(const GArc& arc, const Plane& plane, Envelope* envelope) {
    for (const XYZ& axis : {plane.getX(), plane.getY()})
        for (int half = 0; half < 2; ++half) {
            // The angle at which the arc's full circle reaches farthest along the axis; the other
            // half turn gives the opposite extreme.
            double angle = std::atan2(vecDot(arc.getY(), axis), vecDot(arc.getX(), axis)) + half * kPi;
            // Moves the angle to its first occurrence from the start of the arc on. For an arc
            // from 3 to 5, the angle pi stays and counts, while 0 becomes 2 pi and falls beyond
            // the end.
            angle += 2 * kPi * std::ceil((arc.getEndParam(0) - angle) / (2 * kPi));
            if (angle < arc.getEndParam(1))
                envelope->updateEnvelopeForPnt(plane.toUV(arc.getPoint(angle, false)));
        }
}

double nearestTurn(double value, double to, double period) {
    // Shifts the value by whole periods next to the other one: 0.1 becomes 6.38 near 6.2 with a
    // period of 2 pi. A period of 0 means that nothing repeats.
    return period > 0 ? value + period * std::round((to - value) / period) : value;
}

bool isPole(const std::vector<double>& poles, UV place) {
    return std::any_of(poles.begin(), poles.end(), [&](double pole) { return std::fabs(place.v - pole) <= 1e-6; });
}

// Whether v is to the left of u, seen along the face's normal.
bool hasParametersOnLeft(const Face& face, UV place) {
    XYZ normal, du, dv;
    face.getSurface()->evaluate(place, nullptr, &normal, &du, &dv);
    // If true, a side that runs towards larger u has the face above it, since the face is on its
    // left.
    return (vecVolume(du, dv, normal) > 0) != face.isReversed();
}
}  // namespace

// The change of u on passing a pole, always in the direction that keeps the face on the left: down
// if the pole is above, up if it is below. From 1 to 2 with a period of 2 pi, this gives 1 at a
// lower pole and about -5.28 at an upper one.
double turnAtPole(double from, double to, double period, bool isPoleAbove) {
    const double sense = isPoleAbove ? -1 : 1;
    const double turn = sense * (to - from) - period * std::floor(sense * (to - from) / period);
    // Almost a full period comes from rounding if both values of u are equal, so it counts as no
    // turn.
    return turn > period - kVecTolerance ? 0 : sense * turn;
}

namespace {
// The box of a loop in parameter space. The loop is followed across the seam of the surface and past its poles.
class LoopEnvelope {
public:
    LoopEnvelope(const Face& face, const std::vector<double>& poles)
        : m_face(face), m_surface(*face.getSurface()), m_poles(poles) {}

    void follow(const BoundarySide& side) {
        // A straight side on a plane or cylinder is straight in u and v as well, so its ends
        // suffice. On other surfaces it can bend there and needs samples between.
        const int pieces = side.curve ? side.pieces() : m_surface.surfaceType() == SurfaceType::Other ? 8 : 1;
        for (int k = 0; k <= pieces; ++k)
            if (UV uv; !m_surface.projectPntToSurf(side.at(double(k) / pieces), &uv))
                goTo(uv);
    }
    // To be called after the whole loop was followed. The last u lies in the box already, so that
    // a pole extends the box only in v.
    void addPoles() {
        for (const double pole : m_passedPoles)
            m_box.updateEnvelopeForPnt({m_last.u, pole});
    }

    bool endsFace() const { return turnsInU() && m_passedPoles.empty(); }
    // Shifts the box by whole periods next to the others. A loop round the surface bounds the face there.
    Envelope placeBeside(const Envelope& others) const {
        if (others.isEmpty() || m_box.isEmpty())
            return m_box;
        const UV middle = 0.5 * (m_box.getMin() + m_box.getMax()), near = 0.5 * (others.getMin() + others.getMax());
        UV shift = UV(nearestTurn(middle.u, near.u, m_surface.getPeriodU()),
                      nearestTurn(middle.v, near.v, m_surface.getPeriodV())) -
                   middle;
        // A loop that runs round in u is a limit in v, so its v must stay; the same holds below
        // with u and v exchanged.
        if (turnsInU())
            shift.v = 0;
        if (std::fabs(m_last.v - m_first.v) > 1e-3)
            shift.u = 0;
        return Envelope(m_box.getMin() + shift, m_box.getMax() + shift);
    }

private:
    // A closed loop returns to its first point, so first and last can differ only by whole turns.
    bool turnsInU() const { return std::fabs(m_last.u - m_first.u) > 1e-3; }
    void goTo(UV uv) {
        if (isPole(m_poles, uv)) {  // u is undefined at a pole
            m_passedPoles.push_back(uv.v);
            m_isAtPole = true;
            return;
        }
        const double period = m_surface.getPeriodU();
        // A pole at the very start of the loop has no place before it from which to measure a
        // turn.
        const bool comesFromPole = std::exchange(m_isAtPole, false) && !m_box.isEmpty();
        if (m_box.isEmpty())
            m_first = m_last = uv;
        // Assumes that samples are less than half a period apart: from 6.2 to 0.1 the step is
        // 0.18, not -6.1.
        double turn = nearestTurn(uv.u - m_last.u, 0, period);
        // Across a pole the shortest step can be the wrong one, so the side on which the face lies
        // decides. With mirrored parameters the turn goes the other way.
        if (comesFromPole) {
            const bool isPoleAbove = m_passedPoles.back() > m_last.v;
            turn = hasParametersOnLeft(m_face, uv) ? turnAtPole(m_last.u, uv.u, period, isPoleAbove)
                                                   : -turnAtPole(uv.u, m_last.u, period, isPoleAbove);
        }
        m_last = {m_last.u + turn, nearestTurn(uv.v, m_last.v, m_surface.getPeriodV())};
        m_box.updateEnvelopeForPnt(m_last);
    }

    const Face& m_face;
    const Surface& m_surface;
    const std::vector<double>& m_poles;
    Envelope m_box;
    std::vector<double> m_passedPoles;
    bool m_isAtPole = false;
    UV m_first, m_last;
};
}  // namespace

Envelope computeEnvelope(const Face& face) {
    Envelope envelope;
    const Surface* surface = face.getSurface();
    const Plane* plane = face.isPlanar() ? static_cast<const Plane*>(surface) : nullptr;
    if (!surface)
        return envelope;
    // Without loops the face covers its whole surface.
    if (!face.getNumLoops())
        return surface->getEnvelope();
    const std::vector<double> poles = surface->getPoles();
    int countAround = 0;
    for (int i = 0; i < face.getNumLoops(); ++i) {
        // Holes in a plane lie within the outer loops and cannot extend the box.
        if (plane && !face.getLoop(i)->isOuter())
            continue;
        LoopEnvelope loop(face, poles);
        for (const EdgeUse& use : face.getLoop(i)->getUses()) {
            const BoundarySide side(use);
            // Straight sides and arcs in a plane are handled exactly below; the rest is sampled.
            if (!plane || (side.curve && side.curve->curveType() != CurveType::Arc)) {
                loop.follow(side);
                continue;
            }
            // The start is enough, as the end is the start of the next side.
            envelope.updateEnvelopeForPnt(plane->toUV(side.start));
            if (side.curve)
                addArcExtremes(*static_cast<const GArc*>(side.curve), *plane, &envelope);
        }
        loop.addPoles();
        countAround += loop.endsFace();
        envelope.updateEnvelope(loop.placeBeside(envelope));
    }
    // Loops that run round limit the face in pairs, so an odd number leaves it open towards a
    // pole. A hemisphere has the equator as its only such loop; both poles are tested, and the one
    // in the face extends the box.
    for (const double pole : countAround % 2 ? poles : std::vector<double>())  // the face contains the pole
        if (classifyPoint(face, surface->getPoint({0, pole}), 1e-7, false))
            envelope.updateEnvelopeForPnt({envelope.getMin().u, pole});
    return envelope;
}

namespace {
// How many times a loop runs round its surface in u, and its mean v; or the reverse.
int turnsOf(const Surface& surface, const EdgeLoop& loop, bool inV, double* height) {
    const double period = inV ? surface.getPeriodV() : surface.getPeriodU();
    double turned = 0, last = 0;
    int count = 0;
    *height = 0;
    if (period == 0)
        return 0;
    for (const EdgeUse& use : loop.getUses()) {
        BoundarySide side(use);
        // The least number of four samples keeps the steps short enough for nearestTurn() to tell
        // the direction.
        for (int k = 0, pieces = std::max(4, side.pieces()); k <= pieces; ++k) {
            UV uv;
            surface.projectPntToSurf(side.at(double(k) / pieces), &uv);
            if (inV)
                std::swap(uv.u, uv.v);
            // The first sample has no predecessor. Where two sides join, the shared point is
            // sampled twice, which adds no turn.
            if (count++)
                turned += nearestTurn(uv.u - last, 0, period);
            last = uv.u;
            *height += uv.v;
        }
    }
    *height /= std::max(count, 1);
    // The sum is close to a multiple of the period; rounding removes the error of the projections.
    return int(std::round(turned / period));
}

// For a loop that runs round the surface: the face is on its left.
bool isBelowFace(const Face& face, const EdgeLoop& loop) {
    double height = 0;
    const int turns = turnsOf(*face.getSurface(), loop, false, &height);
    UV uv;
    // Any place on the loop would tell the sense of the parameters, but one inside a side avoids
    // the corners.
    face.getSurface()->projectPntToSurf(BoundarySide(loop.getUses()[0]).at(0.4), &uv);
    // The face is above if the loop runs to larger u with the parameters on the left, or if both
    // are the other way round. The loop must have a turn other than 0.
    return (turns > 0) == hasParametersOnLeft(face, uv);
}
}  // namespace

bool runsRoundInV(const Face& face) {
    double height = 0;
    for (int i = 0; face.getSurface()->getPeriodV() > 0 && i < face.getNumLoops(); ++i)
        if (turnsOf(*face.getSurface(), *face.getLoop(i), true, &height) != 0)
            return true;
    return false;
}

std::vector<int> regionsOfLoops(const Face& face) {
    std::vector<int> regions(face.getNumLoops(), 0);
    int outerCount = 0;
    for (int i = 0; i < face.getNumLoops(); ++i)
        outerCount += face.getLoop(i)->isOuter();
    // With fewer than two outer loops, everything belongs to region 0.
    if (outerCount < 2 || !face.getSurface())
        return regions;
    // Loops that run round the surface bound it in pairs; each of the others bounds a region on its own.
    std::vector<std::pair<double, int>> around;
    std::vector<int> single;
    int count = 0;
    const Surface& surface = *face.getSurface();
    const bool inV = runsRoundInV(face);
    for (int i = 0; i < face.getNumLoops(); ++i) {
        double height = 0;
        if (!face.getLoop(i)->isOuter())
            continue;
        if (turnsOf(*face.getSurface(), *face.getLoop(i), inV, &height) != 0) {
            around.emplace_back(height, i);
        } else {
            // Regions with a loop of their own get the first numbers. Those between loops that run
            // round follow, so their numbers are given out only after this pass.
            regions[i] = count++;
            single.push_back(i);
        }
    }
    std::sort(around.begin(), around.end());
    // If there is no second loop above it, the region ends at a pole.
    std::vector<double> tops;
    for (std::size_t i = 0; i < around.size(); ++i) {
        // Heights 0, 2, 5 and 7 on a cylinder give the pairs 0 to 2 and 5 to 7. With poles, a loop
        // can also close the region below it. At heights -1, 0 and 1 on a sphere, the first can
        // bound a lower cap alone, and the other two form a pair.
        const bool hasPartner =
            i + 1 < around.size() && (surface.getPoles().empty() || isBelowFace(face, *face.getLoop(around[i].second)));
        regions[around[i].second] = count + int(tops.size());
        // Advancing i here skips the partner in the next round.
        if (hasPartner)
            regions[around[++i].second] = count + int(tops.size());
        tops.push_back(around[i].first);
    }
    for (int i = 0; i < face.getNumLoops(); ++i) {
        if (face.getLoop(i)->isOuter())
            continue;
        // A hole does not cross the outer loops, so its first point decides for all of it.
        const XYZ& point = face.getLoop(i)->getUses()[0].start();
        int region = -1;
        for (int outer : single) {
            std::vector<BoundarySide> sides;
            for (const EdgeUse& use : face.getLoop(outer)->getUses())
                sides.emplace_back(use);
            if (classifyPoint(*face.getSurface(), sides, point, 1e-7))
                region = regions[outer];
        }
        UV uv;
        face.getSurface()->projectPntToSurf(point, &uv);
        // Takes the first region whose top is above the hole, and the last one for the rest. With
        // tops 2 and 7, a hole at 6 belongs to the second.
        for (std::size_t k = 0; region < 0 && k < tops.size(); ++k)
            if ((inV ? uv.u : uv.v) < tops[k] || k + 1 == tops.size())
                region = count + int(k);
        regions[i] = std::max(region, 0);
    }
    return regions;
}

bool isOuterLoop(const Face& face, const EdgeLoop& loop) {
    const Surface* surface = face.getSurface();
    if (!surface || loop.getUses().empty())
        return true;
    // Counter-clockwise about the plane's normal is outer, unless the face is reversed. Only the
    // sign matters, so the doubled area is good enough.
    if (face.isPlanar()) {
        double area = 0;
        for (const EdgeUse& use : loop.getUses())
            area +=
                sweptArea(BoundarySide(use), loop.getUses()[0].start(), static_cast<const Plane*>(surface)->getNorm());
        return (area > 0) != face.isReversed();
    }
    // The area in parameter space, and the number of turns round the surface.
    const std::vector<double> poles = surface->getPoles();
    UV first, last;
    double area = 0;
    bool isFirst = true;
    for (const EdgeUse& use : loop.getUses()) {
        BoundarySide side(use);
        for (int k = 0, pieces = std::max(4, side.pieces()); k <= pieces; ++k) {
            UV uv;
            if (surface->projectPntToSurf(side.at(double(k) / pieces), &uv) || isPole(poles, uv))
                continue;
            // Continues from the last sample, so that the path does not jump at the seam.
            if (!isFirst)
                uv = {nearestTurn(uv.u, last.u, surface->getPeriodU()),
                      nearestTurn(uv.v, last.v, surface->getPeriodV())};
            else
                first = uv;
            // Adds twice the area of the triangle formed by the first, the last and this sample.
            area += isFirst ? 0 : (last.u - first.u) * (uv.v - first.v) - (last.v - first.v) * (uv.u - first.u);
            last = uv;
            isFirst = false;
        }
    }
    // A path that does not close in u and v runs round the surface. It encloses no area there and
    // counts as outer.
    if (std::fabs(last.u - first.u) > 1e-3 || std::fabs(last.v - first.v) > 1e-3)
        return true;
    XYZ normal, du, dv;
    surface->evaluate(first, nullptr, &normal, &du, &dv);
    // A positive area in u and v means counter-clockwise only if these directions are right-handed
    // about the normal.
    bool runsLeft = (area > 0) == (vecVolume(du, dv, normal) > 0);  // about the surface's normal
    return runsLeft != face.isReversed();
}

// ---- Areas and volumes --------------------------------------------------------------------------------------------

double areaInside(const std::vector<BoundarySide>& sides, const XYZ& normal) {
    // The sides must form closed loops, as only then the reference point has no influence. No
    // sides give 0.
    double area = 0;
    for (const BoundarySide& side : sides)
        area += sweptArea(side, sides[0].start, normal);
    return area / 2;
}

namespace {
FaceMeasure measurePlanar(const Face& face, const XYZ& origin) {
    const auto& plane = static_cast<const Plane&>(*face.getSurface());
    XYZ normal = face.isReversed() ? -plane.getNorm() : plane.getNorm();
    FaceMeasure measure;
    for (int i = 0; i < face.getNumLoops(); ++i)
        for (const EdgeUse& use : face.getLoop(i)->getUses())
            measure.area += sweptArea(BoundarySide(use), face.getLoop(i)->getUses()[0].start(), normal) / 2;
    // The signed volume of the pyramid from the origin to the face. Summed over a closed solid,
    // these give its volume: for a cube of side 2 around the origin, six times 1 * 4 / 3 is 8.
    measure.volume = vecDot(plane.getOrigin() - origin, normal) * measure.area / 3;
    return measure;
}

// Green's theorem on the unrolled surface: the integral of f(u) over the face equals that of -v f(u) du along its
// loops, including loops that run round the cylinder.
FaceMeasure measureCylinder(const Face& face, const XYZ& origin) {
    const auto& cylinder = static_cast<const Cylinder&>(*face.getSurface());
    const double radius = cylinder.getRadius(), sign = face.isReversed() != cylinder.isInward() ? -1 : 1;
    // Compensates for left-handed axes, in which u runs the other way about the axis.
    const double hand = vecVolume(cylinder.getX(), cylinder.getY(), cylinder.getAxis()) < 0 ? -1 : 1;
    const XYZ center = cylinder.getCenter() - origin;
    FaceMeasure measure;
    for (int i = 0; i < face.getNumLoops(); ++i)
        for (const EdgeUse& use : face.getLoop(i)->getUses()) {
            BoundarySide side(use);
            if (!side.curve)
                continue;  // parallel to the axis
            auto flow = [&](double t, bool isVolume) {
                XYZ from = side.at(t) - cylinder.getCenter(),
                    out = from - vecDot(from, cylinder.getAxis()) * cylinder.getAxis();
                // Now a unit vector away from the axis, as the point lies on the cylinder.
                out = out / radius;
                XYZ along =
                    vecDot(out, cylinder.getX()) * cylinder.getY() - vecDot(out, cylinder.getY()) * cylinder.getX();
                double du = vecDot(side.derivative(t), along);  // multiplied by the radius
                // A point relative to the origin, multiplied by the outward direction, gives this
                // sum; a third of it is the height factor of a pyramid. For radius 1 and height 3
                // around the origin, the side gives 2 pi and the two caps pi.
                double weight = isVolume ? (vecDot(center, out) + radius) / 3 : 1;
                return -vecDot(from, cylinder.getAxis()) * du * weight;
            };
            measure.area += sign * hand * integrate(side.pieces(), [&](double t) { return flow(t, false); });
            // The sign is missing on purpose: a reversed face flips both its normal and the sense
            // of its loops, which cancels out in the volume.
            measure.volume += hand * integrate(side.pieces(), [&](double t) { return flow(t, true); });
        }
    return measure;
}
}  // namespace

FaceMeasure measureFace(const Face& face, const XYZ& origin) {
    switch (face.surfaceType()) {
        case SurfaceType::Plane:
            return measurePlanar(face, origin);
        case SurfaceType::Cylinder:
            return measureCylinder(face, origin);
        default:
            return face.getSurface() ? measureFaceByKernel(face, origin) : FaceMeasure();
    }
}

// ---- Points -------------------------------------------------------------------------------------------------------

namespace {
// Counts how often the boundary passes above the point, in the direction of v. This also works on a cylinder.
class PointTest {
public:
    PointTest(const Surface& surface, const XYZ& point, double eps) : m_surface(surface), m_point(point), m_eps(eps) {
        // The other places are taken relative to this one, so the tested point is at u = 0 and v =
        // 0.
        surface.projectPntToSurf(point, &m_uv);
    }
    void add(const BoundarySide& side) {
        // Once the point is on the boundary, this result is final and further sides are ignored.
        if (m_isOnBoundary || isNear(side)) {
            m_isOnBoundary = true;
            return;
        }
        const int pieces = side.pieces();
        UV from = relative(side.start);
        for (int i = 1; i <= pieces; ++i) {
            const double low = double(i - 1) / pieces, high = double(i) / pieces;
            const UV to = relative(side.at(high));
            // A curved piece can pass the point and come back, which its ends do not show. It is
            // then split where it is beyond, so that both crossings are counted.
            if (const double beyond = mayBulge(side, from, to) ? findBulge(side, low, high, from.u < 0) : low;
                beyond > low) {
                const UV middle = relative(side.at(beyond));
                addPiece(side, low, beyond, from, middle);
                addPiece(side, beyond, high, middle, to);
            } else
                addPiece(side, low, high, from, to);
            from = to;
        }
    }
    PointInFace::Enum getState() const {
        return m_isOnBoundary ? PointInFace::OnBoundary : m_isInside ? PointInFace::Inside : PointInFace::Outside;
    }

private:
    void addPiece(const BoundarySide& side, double low, double high, UV from, UV to) {
        const double period = m_surface.getPeriodU();
        // Zero counts as the positive side, so a corner exactly above the point is counted once.
        // On a cylinder the sign also changes opposite the point: from 3.1 to -3.1 is more than
        // half a period and no crossing.
        const bool crosses = (from.u < 0) != (to.u < 0) && (period == 0 || std::fabs(from.u - to.u) < period / 2);
        if (crosses && crossingHeight(side, low, high, from, to) > 0)
            m_isInside = !m_isInside;
    }
    // Whether both ends of a curved piece are on the same side of the point, but near enough for the rest to pass it.
    bool mayBulge(const BoundarySide& side, UV from, UV to) const {
        if (!side.curve || (from.u < 0) != (to.u < 0))
            return false;
        XYZ alongU;
        m_surface.evaluate(m_uv, nullptr, nullptr, &alongU);
        const double unit = vecLength(alongU);
        // Compares lengths, so u is scaled first. In a plane with unit axes, ends at u = 1 and 3
        // are near enough, as 1 < 2, while ends at 5 and 6 with equal v are not.
        return unit * std::min(std::fabs(from.u), std::fabs(to.u)) < std::hypot(unit * (to.u - from.u), to.v - from.v);
    }
    // A place between the two at which the piece is on the other side of the point; the lower one if there is none.
    double findBulge(const BoundarySide& side, double low, double high, bool isNegative) const {
        const double start = low;
        for (int i = 0; i < 50 && high - low > 1e-12; ++i) {
            // Narrows the range by a third per step towards the smaller distance in u, and stops
            // at the first place found beyond the point.
            const double places[] = {low + (high - low) / 3, high - (high - low) / 3};
            const double us[] = {relative(side.at(places[0])).u, relative(side.at(places[1])).u};
            for (const int k : {0, 1})
                if ((us[k] < 0) != isNegative)
                    return places[k];
            (std::fabs(us[0]) < std::fabs(us[1]) ? high : low) = places[std::fabs(us[0]) < std::fabs(us[1]) ? 1 : 0];
        }
        return start;
    }
    bool isNear(const BoundarySide& side) const {
        double distance = 0;
        if (side.curve)
            return !side.curve->closestPoint(m_point, nullptr, nullptr, false, &distance) && distance <= m_eps;
        XYZ along = side.end - side.start;
        // The place on the side nearest to the point, limited to its ends. The tiny divisor
        // prevents a division by zero if the side has no length.
        double t = std::clamp(vecDot(m_point - side.start, along) / std::max(vecDot(along, along), 1e-300), 0.0, 1.0);
        return vecDist(m_point, side.start + t * along) <= m_eps;
    }
    UV relative(const XYZ& point) const {
        UV uv;
        m_surface.projectPntToSurf(point, &uv);
        // Takes u the short way round, so it lies within half a period of the point.
        return {nearestTurn(uv.u - m_uv.u, 0, m_surface.getPeriodU()), uv.v - m_uv.v};
    }
    double crossingHeight(const BoundarySide& side, double low, double high, UV from, UV to) const {
        // From (-1, 2) to (3, 4), u = 0 is reached after a quarter: 2 + 2 * 0.25 = 2.5. The
        // divisor is not zero, because the ends have different signs.
        if (!side.curve)
            return from.v + (to.v - from.v) * from.u / (from.u - to.u);
        UV at;
        // Bisection: the low end stays on the side of the point where the piece starts.
        for (int i = 0; i < 50 && high - low > 1e-15; ++i) {
            double middle = (low + high) / 2;
            at = relative(side.at(middle));
            ((at.u < 0) == (from.u < 0) ? low : high) = middle;
        }
        return at.v;
    }
    const Surface& m_surface;
    XYZ m_point;
    double m_eps;
    UV m_uv;
    bool m_isInside = false, m_isOnBoundary = false;
};
}  // namespace

PointInFace::Enum classifyPoint(const Face& face, const XYZ& point, double eps, bool ignoreHoles) {
    // A face without loops covers its whole surface and so contains the point.
    if (!face.getNumLoops())
        return PointInFace::Inside;
    if (face.surfaceType() == SurfaceType::Other)
        return classifyPointByKernel(face, point, eps, ignoreHoles);
    PointTest test(*face.getSurface(), point, eps);
    for (int i = 0; i < face.getNumLoops(); ++i)
        if (const EdgeLoop* loop = face.getLoop(i); loop->isOuter() || !ignoreHoles)
            for (const EdgeUse& use : loop->getUses())
                test.add(BoundarySide(use));
    return test.getState();
}

// Treats the given sides as the whole boundary, so that regionsOfLoops() can test against a single
// loop.
PointInFace::Enum classifyPoint(const Surface& surface, const std::vector<BoundarySide>& sides, const XYZ& point,
                                double eps) {
    PointTest test(surface, point, eps);
    for (const BoundarySide& side : sides)
        test.add(side);
    return test.getState();
}

PointInFace::Enum classifyPointInFormerLoops(const Face& face, const XYZ& point, double eps, bool ignoreHoles) {
    // Falls back to the present loops if none were stored, or if the kernel has to decide.
    const SharedConst<FormerLoops>& former = GeomEdit::formerLoops(&face);
    if (!former || face.surfaceType() == SurfaceType::Other)
        return classifyPoint(face, point, eps, ignoreHoles);
    PointTest test(*face.getSurface(), point, eps);
    // A former edge is stored with its start only. Its end is the start of the next one, and the
    // last returns to the first: of four edges, number 3 ends where number 0 starts.
    for (const FormerLoops::Loop& loop : former->loops)
        if (loop.isOuter || !ignoreHoles)
            for (std::size_t i = 0; i < loop.edges.size(); ++i)
                test.add(BoundarySide(loop.edges[i].first, loop.edges[(i + 1) % loop.edges.size()].first,
                                      loop.edges[i].second.get()));
    return test.getState();
}
