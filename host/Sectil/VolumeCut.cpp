#include "Sectil/VolumeCut.h"

#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"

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

XYZ findThicknessDirection(const Geometry& body, const XYZ& normal) {
    XYZ found = vecCross(normal, vecGetBasis(std::fabs(normal.z) < 0.5 ? 2 : 0));
    double largest = 0.0;
    for (int i = 0; i < body.getNumFaces(); ++i) {
        const auto* side = asKindOf<const Plane>(body.getFace(i)->getSurface());
        if (!side || std::fabs(vecDot(side->getNorm(), normal)) > kVecTolerance)
            continue;
        if (const double area = body.getFace(i)->getArea(); area > largest + kVecTolerance) {
            largest = area;
            found = side->getNorm();
        }
    }
    vecUnit(&found);
    return lookForwards(found);
}

}  // namespace

VolumeCut::VolumeCut(const Geometry& body, const Plane& plane) {
    const XYZ normal = plane.getNorm(), across = findThicknessDirection(body, normal);
    const auto reach = body.getReach(across);
    const XYZ& origin = plane.getOrigin();
    m_thickness = reach.high - reach.low;
    m_frame = Trf(normal, across, vecCross(normal, across),
                  origin + (0.5 * (reach.low + reach.high) - vecDot(origin, across)) * across);
    Outline box;
    body.addToBBox(&box);
    m_reach = vecDist(box.getMin(), box.getMax()) + vecDist(box.getMin(), origin) + kMargin;
}

// All that lies on one side of the profile.
Owner<CurveLoop> VolumeCut::makeOutlineBeyond(const CurveLoop* side, double shift, double sense) const {
    const double end = 0.5 * m_thickness, far = sense * m_reach;
    Owner<CurveLoop> chain =
        side ? side->transformLoop(Trf::translation({shift, 0, 0})) : Owner<CurveLoop>(new CurveLoop);
    if (!chain)
        return chain;
    if (!side)
        chain->append(Owner<GCurve>(new GLine({shift, -end, 0}, {shift, end, 0})));
    const XYZ first = chain->getCurve(0)->getEnd(0), last = chain->getCurve(chain->getNumCurves() - 1)->getEnd(1);
    const double low = -end - kMargin, high = end + kMargin;
    const std::array<XYZ, 6> round = {last, {last.x, high, 0}, {far, high, 0}, {far, low, 0}, {first.x, low, 0}, first};
    for (std::size_t i = 1; i < round.size(); ++i)
        chain->append(Owner<GCurve>(new GLine(round[i - 1], round[i])));
    for (int i = 0; i < chain->getNumCurves(); ++i)
        chain->getCurve(i)->setTag(i);
    chain->updateOpenStatus();
    return chain->transformLoop(m_frame);
}

void VolumeCut::divide(const CurveLoop* left, const CurveLoop* right, double gap, int index,
                       std::vector<Owner<Geometry>>* bodies) const {
    const double shift = left && right ? 0.0 : 0.5 * gap;
    const Owner<CurveLoop> beyond[2] = {makeOutlineBeyond(left, -shift, 1.0),
                                        makeOutlineBeyond(right ? right : left, shift, -1.0)};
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
