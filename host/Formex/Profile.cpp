#include "Formex/Profile.h"

#include "Formex/FaceUV.h"
#include "Formex/Plane.h"

#include <algorithm>

namespace {
std::vector<BoundarySide> sidesOf(const Profile::Loop& loop) {
    std::vector<BoundarySide> sides;
    for (const Profile::Side& side : loop.sides)
        sides.emplace_back(side.start, side.end, side.curve.get());
    return sides;
}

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
    for (int i = 0; i < loop.getNumCurves(); ++i)
        if (!vecAlmostEqual(loop.getCurve(i)->getEnd(1), loop.getCurve((i + 1) % loop.getNumCurves())->getEnd(0), eps))
            return false;
    return loop.getNumCurves() > 0;
}

// Where two chords cross, ends not counted.
bool cross(UV a, UV b, UV c, UV d) {
    auto sideOf = [](UV p, UV q, UV r) { return (q.u - p.u) * (r.v - p.v) - (q.v - p.v) * (r.u - p.u); };
    auto opposite = [](double x, double y) { return (x > 1e-9 && y < -1e-9) || (x < -1e-9 && y > 1e-9); };
    return opposite(sideOf(a, b, c), sideOf(a, b, d)) && opposite(sideOf(c, d, a), sideOf(c, d, b));
}

bool crossesItself(const std::vector<Profile::Loop>& loops, const Plane& plane) {
    std::vector<std::pair<UV, UV>> chords;  // each from left to right
    for (const Profile::Loop& loop : loops)
        for (const BoundarySide& side : sidesOf(loop))
            for (int i = 0, pieces = side.pieces(); i < pieces; ++i)
                chords.emplace_back(plane.toUV(side.at(double(i) / pieces)), plane.toUV(side.at(double(i + 1) / pieces)));
    for (auto& [left, right] : chords)
        if (left.u > right.u)
            std::swap(left, right);
    std::sort(chords.begin(), chords.end(), [](const auto& a, const auto& b) { return a.first.u < b.first.u; });
    for (std::size_t i = 0; i < chords.size(); ++i)
        for (std::size_t k = i + 1; k < chords.size() && chords[k].first.u < chords[i].second.u; ++k)
            if (cross(chords[i].first, chords[i].second, chords[k].first, chords[k].second))
                return true;
    return false;
}
}  // namespace

Err Profile::build(const OwnerArr<CurveLoop>& source, const XYZ& normal, const TessEpsCntrl& eps) {
    loops.clear();
    for (const CurveLoop* given : source) {
        Owner<CurveLoop> turned;
        const CurveLoop* curves = given;
        if (!isContinuous(*curves, eps.getVertexEps())) {
            turned = given->copy();
            if (!turned->flipCurvesToMakeContinuous(eps) || turned->isOpen())
                return Err_InvalidInput;
            curves = turned.get();
        }
        Loop& loop = loops.emplace_back();
        const int count = curves->getNumCurves();
        for (int i = 0; i < count; ++i) {
            const GCurve* curve = curves->getCurve(i);
            Side side{curve->getEnd(0), curves->getCurve((i + 1) % count)->getEnd(0), nullptr, curve->getTag()};
            if (curve->curveType() != CurveType::Line)
                side.curve.reset(curve->copy().release());
            loop.sides.push_back(std::move(side));
        }
    }
    if (loops.empty())
        return Err_InvalidInput;
    const Plane plane(normal, loops[0].sides[0].start);
    for (const Loop& loop : loops)
        for (const BoundarySide& side : sidesOf(loop))
            for (int i = 0, pieces = side.pieces(); i < pieces; ++i)
                if (!(std::fabs(plane.signedDistance(side.at(double(i) / pieces))) <= eps.getVertexEps()))
                    return Err_InvalidInput;
    if (crossesItself(loops, plane))
        return Err_InvalidInput;
    for (Loop& loop : loops) {
        int around = 0;
        for (const Loop& other : loops)
            if (&other != &loop)
                around += classifyPoint(plane, sidesOf(other), loop.sides[0].start, eps.getVertexEps()) == 1;
        loop.isOuter = around % 2 == 0;
        double area = areaInside(sidesOf(loop), plane.getNorm());
        if (!(std::fabs(area) > eps.getVertexEps() * eps.getVertexEps()))
            return Err_InvalidInput;
        if ((area > 0) != loop.isOuter)
            reverse(loop);
    }
    return Err_Success;
}

double Profile::getArea(const XYZ& normal) const {
    double area = 0;
    for (const Loop& loop : loops)
        area += areaInside(sidesOf(loop), normal.unit());
    return area;
}
