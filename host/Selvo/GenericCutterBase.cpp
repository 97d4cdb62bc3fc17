/*
 * Sorts boxes and graphics into removed, kept or crossing against a set of planes, which the
 * constructors build for a section or a box. getPosition tests the corners plane by plane, and the
 * other queries rest on it.
 */
#include "Selvo/GenericCutterBase.h"

#include "Pictal/GRep.h"

GenericCutterBase::Position GenericCutterBase::getPosition(const Outline& box) const {
    if (box.isEmpty())
        return Kept;
    bool isWhole = true;
    for (const Plane& plane : m_planes) {
        int before = 0, behind = 0;
        for (int corner = 0; corner < 8; ++corner) {
            double away = plane.signedDistance(box.getCorner(corner));
            // A corner within tolerance of the plane counts on both sides, so merely touching it
            // isn't Crossing.
            before += away > -kVecTolerance;
            behind += away < kVecTolerance;
        }
        if (before == 8)
            return Removed;
        isWhole = isWhole && behind == 8;
    }
    return isWhole ? Kept : Crossing;
}

bool GenericCutterBase::isAllRemoved(const GRep& grep) const {
    Outline box;
    return grep.getBBox(&box) && getPosition(box) == Removed;
}

bool GenericCutterBase::isAllKept(const GRep& grep) const {
    Outline box;
    return !grep.getBBox(&box) || getPosition(box) == Kept;
}

void GenericCutterBase::transform(const Trf& trf) {
    for (Plane& plane : m_planes)
        plane.transform(trf);
}

PlaneCutter::PlaneCutter(const Plane& plane, double depth) {
    m_planes.push_back(plane);
    // With the plane at height 10, its normal up and depth 3, the second plane faces down at 7, so
    // 7 to 10 is kept.
    if (depth > 0)
        m_planes.push_back(Plane(-plane.getNorm(), plane.getOrigin() - depth * plane.getNorm()));
}

BoxCutter::BoxCutter(const Outline& box, const Trf& trf) {
    for (int axis = 0; axis < 3; ++axis) {
        // A side at 1e29 or beyond counts as unbounded and gets no plane.
        if (box.getMax()[axis] < 1e29)
            m_planes.push_back(Plane(vecGetBasis(axis), box.getMax()));
        if (box.getMin()[axis] > -1e29)
            m_planes.push_back(Plane(-vecGetBasis(axis), box.getMin()));
    }
    transform(trf);
}
