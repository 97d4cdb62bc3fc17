#include "Sectil/VolumeCut.h"

#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Sectil/DivisionProfileRequest.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr double kMargin = 1.0;  // how far the cut goes beyond the body

// Of two equal sides it does not matter which comes first.
XYZ lookForwards(const XYZ& direction) {
    for (int axis = 0; axis < 3; ++axis)
        if (std::fabs(direction[axis]) > kVecTolerance)
            return direction[axis] > 0 ? direction : -direction;
    return direction;
}

// The largest side that the plane crosses, unless the body is rounder than flat about the plane's normal: then no
// profile lies across it.
const Face* findLargestSide(const Geometry& body, const XYZ& normal, bool* isRoundAboutNormal) {
    const Face* found = nullptr;
    double largest = 0.0;
    for (int i = 0; i < body.getNumFaces(); ++i) {
        const Face* face = body.getFace(i);
        const auto* flat = asKindOf<const Plane>(face->getSurface());
        const auto* round = asKindOf<const Cylinder>(face->getSurface());
        const XYZ direction = flat ? flat->getNorm() : round ? round->getAxis() : normal;
        const bool isCrossed = std::fabs(vecDot(direction, normal)) <= kVecTolerance;
        if (!isCrossed && !round)
            continue;
        if (const double area = face->getArea(); area > largest + kVecTolerance) {
            largest = area;
            found = isCrossed ? face : nullptr;
            *isRoundAboutNormal = !isCrossed;
        }
    }
    return found;
}

}  // namespace

VolumeCut::VolumeCut(const Geometry& body, const Plane& plane) {
    const XYZ &normal = plane.getNorm(), &origin = plane.getOrigin();
    bool isRoundAboutNormal = false;
    const Face* side = findLargestSide(body, normal, &isRoundAboutNormal);
    const auto* round = side ? asKindOf<const Cylinder>(side->getSurface()) : nullptr;
    XYZ across = round  ? vecCross(normal, round->getAxis())
                 : side ? static_cast<const Plane*>(side->getSurface())->getNorm()
                        : vecCross(normal, vecGetBasis(std::fabs(normal.z) < 0.5 ? 2 : 0));
    vecUnit(&across);
    across = lookForwards(across);
    const auto reach = body.getReach(across);
    m_frame = Trf(normal, across, vecCross(normal, across),
                  origin + (0.5 * (reach.low + reach.high) - vecDot(origin, across)) * across);
    Outline box;
    body.addToBBox(&box);
    m_reach = vecDist(box.getMin(), box.getMax()) + vecDist(box.getMin(), origin) + kMargin;
    if (round)
        findCrossingsOfRoundBody(body, round->getAxis());
    else if (!isRoundAboutNormal)
        m_crossings.push_back({0.0, reach.high - reach.low});
}

// Where a line across it goes in and out at half its height, whatever was cut out of it there.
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
    for (std::size_t i = 1; i < places.size() && places.size() % 2 == 0; i += 2)
        m_crossings.push_back({0.5 * (places[i - 1] + places[i]), places[i] - places[i - 1]});
}

std::vector<double> VolumeCut::getThicknesses() const {
    std::vector<double> all;
    for (const Crossing& crossing : m_crossings)
        all.push_back(crossing.thickness);
    return all;
}

// All that lies on one side of the profiles. Beyond the body their ends go on straight.
Owner<CurveLoop> VolumeCut::makeOutlineBeyond(const FindProfile& findProfile, double gap, bool isSecond) const {
    Owner<CurveLoop> chain(new CurveLoop);
    const auto getLast = [&] { return chain->getCurve(chain->getNumCurves() - 1)->getEnd(1); };
    const auto addLineTo = [&](const XYZ& to) { chain->append(Owner<GCurve>(new GLine(getLast(), to))); };
    const double straight = (isSecond ? 0.5 : -0.5) * gap;
    for (const Crossing& crossing : m_crossings) {
        const DivisionProfileRequest* profile = findProfile(crossing.thickness);
        const CurveLoop* side = profile && isSecond && profile->m_right ? profile->m_right.get()
                                : profile                               ? profile->m_left.get()
                                                                        : nullptr;
        const double shift = side && profile->m_right ? 0.0 : straight, end = 0.5 * crossing.thickness;
        CurveLoop flat;
        if (!side)
            flat.append(Owner<GCurve>(new GLine({0, -end, 0}, {0, end, 0})));
        const Owner<CurveLoop> placed =
            (side ? *side : flat).transformLoop(Trf::translation({shift, crossing.middle, 0}));
        if (!placed)
            return nullptr;
        if (chain->getNumCurves() > 0)
            addLineTo(placed->getCurve(0)->getEnd(0));
        for (int i = 0; i < placed->getNumCurves(); ++i)
            chain->append(placed->getCurve(i)->copy());
    }
    if (m_crossings.empty())
        chain->append(Owner<GCurve>(new GLine({straight, -0.5 * m_reach, 0}, {straight, 0.5 * m_reach, 0})));
    const double far = isSecond ? -m_reach : m_reach;
    const XYZ first = chain->getCurve(0)->getEnd(0);
    for (const XYZ& corner :
         {XYZ(getLast().x, m_reach, 0), XYZ(far, m_reach, 0), XYZ(far, -m_reach, 0), XYZ(first.x, -m_reach, 0), first})
        addLineTo(corner);
    for (int i = 0; i < chain->getNumCurves(); ++i)
        chain->getCurve(i)->setTag(i);
    chain->updateOpenStatus();
    return chain->transformLoop(m_frame);
}

void VolumeCut::divide(const FindProfile& findProfile, double gap, int index,
                       std::vector<Owner<Geometry>>* bodies) const {
    const Owner<CurveLoop> beyond[2] = {makeOutlineBeyond(findProfile, gap, false),
                                        makeOutlineBeyond(findProfile, gap, true)};
    std::vector<Owner<Geometry>> divided;
    for (Owner<Geometry>& body : *bodies) {
        Owner<Geometry> parts[2];
        bool isDivided = true;
        for (const int side : {0, 1}) {
            parts[side] = Owner<Geometry>(new Geometry(*body));
            BooleanOptions options;
            options.index = 2 * index + side;
            isDivided = isDivided && beyond[side] &&
                        cutThrough(parts[side].get(), *beyond[side], m_frame.getZ(), options) == Err_Success;
        }
        if (!isDivided || (!parts[0]->hasFaces() && !parts[1]->hasFaces())) {
            divided.push_back(std::move(body));
            continue;
        }
        for (Owner<Geometry>& part : parts)
            if (part->hasFaces())
                divided.push_back(std::move(part));
    }
    bodies->swap(divided);
}
