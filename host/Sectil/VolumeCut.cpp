/*
 * Divides bodies at a plane by taking two copies of each and subtracting from either copy what
 * lies beyond its own dividing line. The constructor builds a frame with X along the plane's
 * normal and Y across the thickness, and lists the places where the plane crosses material.
 * divide() then draws one closed outline per side in that frame and removes it, straight along Z
 * or swept around the axis of a round body. A nonzero m_radius selects the sweep. Without
 * crossings, the dividing line is straight.
 */
#include "Sectil/VolumeCut.h"

#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Sectil/DivisionProfileRequest.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr double kMargin = 1.0;  // how far the cutting solid extends beyond the body

// Makes the direction independent of which of two equal sides comes first.
XYZ orientPositively(const XYZ& direction) {
    // The first component that isn't almost zero decides the sign: (-1, 0, 0) becomes (1, 0, 0),
    // and (0, -0.6, 0.8) becomes (0, 0.6, -0.8).
    for (int axis = 0; axis < 3; ++axis)
        if (std::fabs(direction[axis]) > kVecTolerance)
            return direction[axis] > 0 ? direction : -direction;
    return direction;
}

// The largest side: a planar one perpendicular to the cutting plane, or a cylindrical one.
const Face* findLargestSide(const Geometry& body, const XYZ& normal) {
    const Face* found = nullptr;
    double largest = 0.0;
    for (int i = 0; i < body.getNumFaces(); ++i) {
        const Face* face = body.getFace(i);
        const auto* flat = asKindOf<const Plane>(face->getSurface());
        const auto* round = asKindOf<const Cylinder>(face->getSurface());
        // A face that is neither planar nor cylindrical gets the normal itself as its direction,
        // so the test below rejects it. Cylinders pass with any axis; the constructor sorts them
        // out.
        const XYZ direction = flat ? flat->getNorm() : round ? round->getAxis() : normal;
        if (!round && std::fabs(vecDot(direction, normal)) > kVecTolerance)
            continue;
        // Of two sides with almost the same area, the first one wins. It may face either way,
        // which is why the constructor orients the direction afterwards.
        if (const double area = face->getArea(); area > largest + kVecTolerance) {
            largest = area;
            found = face;
        }
    }
    return found;
}

}  // namespace

VolumeCut::VolumeCut(const Geometry& body, const Plane& plane) {
    const XYZ &normal = plane.getNorm(), &origin = plane.getOrigin();
    const Face* side = findLargestSide(body, normal);
    const auto* round = side ? asKindOf<const Cylinder>(side->getSurface()) : nullptr;
    const bool isAlongAxis = round && std::fabs(vecDot(round->getAxis(), normal)) <= kVecTolerance;
    // Each choice is perpendicular to the normal, as the frame requires. The last one also serves
    // cylinders whose axis isn't in the plane; it picks the basis vector that can't be parallel to
    // the normal.
    XYZ across = isAlongAxis      ? vecCross(normal, round->getAxis())
                 : side && !round ? static_cast<const Plane*>(side->getSurface())->getNorm()
                                  : vecCross(normal, vecGetBasis(std::fabs(normal.z) < 0.5 ? 2 : 0));
    vecUnit(&across);
    across = orientPositively(across);
    const auto reach = body.getReach(across);
    // The origin moves within the plane to the middle of the body. With a reach from 2 to 6 and a
    // plane origin at 1, it moves by 3, and the body then extends from -2 to 2 along Y.
    m_frame = Trf(normal, across, vecCross(normal, across),
                  origin + (0.5 * (reach.low + reach.high) - vecDot(origin, across)) * across);
    Outline box;
    body.addToBBox(&box);
    // No point of the box is farther from the plane's origin than its diagonal plus the distance
    // to its minimum.
    m_reach = m_reachAcross = vecDist(box.getMin(), box.getMax()) + vecDist(box.getMin(), origin) + kMargin;
    // A cylinder with an oblique axis matches none of these cases and leaves m_crossings empty.
    if (isAlongAxis)
        findCrossingsOfRoundBody(body, round->getAxis());
    else if (!round)
        m_crossings.push_back({0.0, reach.high - reach.low});
    else if (vecsAreParallel(round->getAxis(), normal))
        followRoundBody(body, *round);
}

// The thickness is the distance between the sides with this axis. A round post only has one side, and no profile.
void VolumeCut::followRoundBody(const Geometry& body, const Cylinder& side) {
    const XYZ &normal = m_frame.getX(), &y = m_frame.getY();
    const auto findFoot = [&](const XYZ& point) {  // projected onto the plane
        return point + vecDot(m_frame.getOrigin() - point, normal) * normal;
    };
    const XYZ center = findFoot(side.getCenter());
    double inner = side.getRadius(), outer = inner;
    // Cylinders belong to the same axis if their centers have the same foot, whatever their
    // height.
    for (int i = 0; i < body.getNumFaces(); ++i)
        if (const auto* other = asKindOf<const Cylinder>(body.getFace(i)->getSurface());
            other && vecsAreParallel(other->getAxis(), normal) &&
            vecAlmostEqual(findFoot(other->getCenter()), center)) {
            inner = std::min(inner, other->getRadius());
            outer = std::max(outer, other->getRadius());
        }
    const double thickness = outer - inner;
    // m_radius is still 0 here, so cutAway() will cut straight through.
    if (thickness <= kVecTolerance)
        return;
    // Radii of 10 and 10.3 give a thickness of 0.3, and a profile that is swept at a radius of
    // 10.15.
    m_radius = 0.5 * (inner + outer);
    m_frame.setOrigin(center + m_radius * y);
    // Half the inner radius is the limit so that the swept outline can't reach the axis. Radii of
    // 0.4 and 1 give 0.3 + 0.2 = 0.5, which is less than the sweep radius of 0.7.
    m_reachAcross = 0.5 * thickness + std::min(kMargin, 0.5 * inner);
    m_crossings.push_back({0.0, thickness});
}

// Intersects the body with a line at half its height, ignoring openings there.
void VolumeCut::findCrossingsOfRoundBody(const Geometry& body, const XYZ& up) {
    const auto height = body.getReach(up);
    const XYZ& origin = m_frame.getOrigin();
    const GLine line =
        GLine::unbounded(origin + (0.5 * (height.low + height.high) - vecDot(origin, up)) * up, m_frame.getY());
    std::vector<double> places;
    for (int i = 0; i < body.getNumFaces(); ++i) {
        Arr<UV> hits;
        const Face& face = *body.getFace(i);
        if (face.isParallelToVec(up) && doesLineIntFaceInOuterBd(face, line, &hits))
            for (const UV& hit : hits)
                places.push_back(vecDot(face.getSurface()->getPoint(hit) - origin, m_frame.getY()));
    }
    std::sort(places.begin(), places.end());
    // Sorted places pair up as entry and exit: -5.3, -5, 5 and 5.3 become two crossings of
    // thickness 0.3 around -5.15 and 5.15. An odd number can't be paired, so no crossing is
    // recorded.
    for (std::size_t i = 1; i < places.size() && places.size() % 2 == 0; i += 2)
        m_crossings.push_back({0.5 * (places[i - 1] + places[i]), places[i] - places[i - 1]});
}

std::vector<double> VolumeCut::getThicknesses() const {
    std::vector<double> all;
    // There is one entry per crossing, in the order of m_crossings, so a thickness can occur
    // twice. The result is empty if the dividing line is straight.
    for (const Crossing& crossing : m_crossings)
        all.push_back(crossing.thickness);
    return all;
}

// The area on one side of the profiles, which are extended beyond the body in a straight line.
Owner<CurveLoop> VolumeCut::makeOutlineBeyond(const FindProfile& findProfile, double gap, bool isSecond) const {
    Owner<CurveLoop> chain(new CurveLoop);
    const auto getLast = [&] { return chain->getCurve(chain->getNumCurves() - 1)->getEnd(1); };
    const auto addLineTo = [&](const XYZ& to) { chain->append(Owner<GCurve>(new GLine(getLast(), to))); };
    // A gap of 0.2 puts the first line at X = -0.1 and the second at 0.1.
    const double straight = (isSecond ? 0.5 : -0.5) * gap;
    for (const Crossing& crossing : m_crossings) {
        const DivisionProfileRequest* profile = findProfile(crossing.thickness);
        const CurveLoop* side = profile && isSecond && profile->m_right ? profile->m_right.get()
                                : profile                               ? profile->m_left.get()
                                                                        : nullptr;
        // The sides of a two-sided profile already contain their gap, so they aren't shifted. A
        // single-sided one is used for both parts and moved by half the gap each way.
        const double shift = side && profile->m_right ? 0.0 : straight, end = 0.5 * crossing.thickness;
        CurveLoop flat;
        if (!side)
            flat.append(Owner<GCurve>(new GLine({0, -end, 0}, {0, end, 0})));
        const Owner<CurveLoop> placed =
            (side ? *side : flat).transformLoop(Trf::translation({shift, crossing.middle, 0}));
        if (!placed)
            return nullptr;
        // Bridges the space between two crossings, such as the inside of a curved wall that is
        // crossed twice.
        if (chain->getNumCurves() > 0)
            addLineTo(placed->getCurve(0)->getEnd(0));
        for (int i = 0; i < placed->getNumCurves(); ++i)
            chain->append(placed->getCurve(i)->copy());
    }
    if (m_crossings.empty())
        chain->append(Owner<GCurve>(new GLine({straight, -0.5 * m_reach, 0}, {straight, 0.5 * m_reach, 0})));
    // The outline covers what is removed, so it extends away from the part that is kept: towards
    // +X for the first part and towards -X for the second. The corners close it from the upper end
    // of the chain around to its start.
    const double far = isSecond ? -m_reach : m_reach;
    const XYZ first = chain->getCurve(0)->getEnd(0);
    for (const XYZ& corner : {XYZ(getLast().x, m_reachAcross, 0), XYZ(far, m_reachAcross, 0),
                              XYZ(far, -m_reachAcross, 0), XYZ(first.x, -m_reachAcross, 0), first})
        addLineTo(corner);
    // Tags follow the order of the chain, so they stay the same as long as the crossings and the
    // number of curves in each profile do.
    for (int i = 0; i < chain->getNumCurves(); ++i)
        chain->getCurve(i)->setTag(i);
    chain->updateOpenStatus();
    return chain->transformLoop(m_frame);
}

// Removes everything inside the outline.
Err VolumeCut::cutAway(Geometry* part, const CurveLoop& outline, int index) const {
    BooleanOptions options;
    options.index = index;
    if (m_radius == 0.0)
        return cutThrough(part, outline, m_frame.getZ(), options);
    const XYZ &y = m_frame.getY(), center = m_frame.getOrigin() - m_radius * y;
    CurveLoop path;
    // The circle starts at the frame's origin, where the outline is drawn, and goes once around
    // the axis of the body.
    path.append(Owner<GCurve>(new GArc(center, y, m_frame.getZ(), m_radius, 0.0, 2 * M_PI)));
    OwnerArr<CurveLoop> profile;
    profile.append(outline.copy());
    Owner<Geometry> ring(new Geometry);
    if (const Err err = createSweptSolid(ring.get(), path, 0, 0.0, profile))
        return err;
    return booleanSolidsAbsorbSecondOperand(part, std::move(ring), BooleanOperation::Difference, options);
}

void VolumeCut::divide(const FindProfile& findProfile, double gap, int index,
                       std::vector<Owner<Geometry>>* bodies) const {
    // Both outlines depend only on the body given to the constructor, and are reused for each body
    // in the list.
    const Owner<CurveLoop> beyond[2] = {makeOutlineBeyond(findProfile, gap, false),
                                        makeOutlineBeyond(findProfile, gap, true)};
    std::vector<Owner<Geometry>> divided;
    for (Owner<Geometry>& body : *bodies) {
        Owner<Geometry> parts[2];
        bool isDivided = true;
        for (const int side : {0, 1}) {
            // Each side needs its own copy, since cutAway() changes it and the original must
            // survive a failure.
            parts[side] = Owner<Geometry>(new Geometry(*body));
            // Each plane gets two consecutive numbers, one per side: index 3 yields 6 and 7.
            isDivided =
                isDivided && beyond[side] && cutAway(parts[side].get(), *beyond[side], 2 * index + side) == Err_Success;
        }
        // A body that lies entirely within the gap would lose both parts, so it stays whole too.
        if (!isDivided || (!parts[0]->hasFaces() && !parts[1]->hasFaces())) {
            divided.push_back(std::move(body));
            continue;
        }
        // A body on one side of the plane leaves a single part. Otherwise the part on the -X side
        // comes first.
        for (Owner<Geometry>& part : parts)
            if (part->hasFaces())
                divided.push_back(std::move(part));
    }
    bodies->swap(divided);
}
