#define A_SOURCE "Elem\\ColumnAttachment"
#include "Structure/ColumnTarget.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Kernova/Datums/RefPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostObj.h"

#include <cmath>

GStepType::Enum ColumnTarget::getLookedAtList(const Element& target, const Element* column) {
    const bool isWhole = asKindOf<const HostObj>(&target) && !CutPairGStep::cuttingWith(&target, column) &&
                         !CleanPairGStep::cleaningWith(&target, column, nullptr);
    return isWhole ? GStepType::Cut : GStepType::Element;
}

ColumnTarget::ColumnTarget(const Element& target, const Element* column) {
    if (const auto* datum = asKindOf<const RefPlane>(&target)) {
        if (Plane plane; datum->getDatumPlane(&plane, nullptr, nullptr) == Err_Success)
            m_plane = plane;
        return;
    }
    ElemGeometry::makeElemGeometries(&target, &m_geometries, getLookedAtList(target, column));
    for (const ElemGeometry* one : m_geometries)
        m_solids.push_back({one->getGeometry(), one->getTrf(), one->getTrf().invert()});
}

bool ColumnTarget::meet(const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal) const {
    if (m_plane) {
        const XYZ& across = m_plane->getNorm();
        if (std::fabs(across.z) <= kVecTolerance)
            return false;
        *distance = vecDot(m_plane->getOrigin() - point, across) / across.z;
        if (normal)
            *normal = across;
        return true;
    }
    bool isMet = false;
    for (const Solid& solid : m_solids) {
        double found = 0.0;
        XYZ across;
        if (!meetSolid(solid, point, upwards, isTop, &found, normal ? &across : nullptr) ||
            (isMet && (isTop ? found >= *distance : found <= *distance)))
            continue;
        isMet = true;
        *distance = found;
        if (normal)
            *normal = across;
    }
    return isMet;
}

namespace {

// On an edge the flatter of its two faces ends the column.
XYZ findNormal(const TargetHitStruct& hit, const XYZ& point, const Trf& toModel) {
    XYZ normal;
    hit.face->evaluate(hit.uv, nullptr, &normal);
    normal = toModel.mapVector(normal);
    const Face* other = hit.edge ? hit.edge->getOtherFace(hit.face) : nullptr;
    if (!other)
        return normal;
    UV uv;
    double distance = 0.0;
    if (other->projectPntToSurf(point, &uv, &distance) || distance > kVecTolerance) {
        A_WARN("Point edge should be on face");
        return normal;
    }
    XYZ otherNormal;
    other->evaluate(uv, nullptr, &otherNormal);
    otherNormal = toModel.mapVector(otherNormal);
    return std::fabs(normal.z) <= std::fabs(otherNormal.z) + kVecTolerance ? otherNormal : normal;
}

}  // namespace

// The ray starts beyond the solid and runs towards its far side, so the first hit is the right one even where the point
// itself lies on or in the solid.
bool ColumnTarget::meetSolid(const Solid& solid, const XYZ& point, const XYZ& upwards, bool isTop, double* distance,
                             XYZ* normal) {
    const XYZ from = solid.fromModel.mapPoint(point), up = solid.fromModel.mapVector(upwards);
    const Reach reach = solid.geometry->getReach(up);
    const double at = vecDot(from, up), start = isTop ? reach.low - 1.0 - at : reach.high + 1.0 - at;
    const XYZ ray = isTop ? up : -up, origin = from + start * up;
    TargetHitStruct hit;
    if (rayHitsTarget(origin, ray, *solid.geometry, TessEpsCntrl().getVertexEps(), &hit, nullptr, true) || !hit.isHit)
        return false;
    *distance = isTop ? start + hit.param : start - hit.param;
    if (!normal)
        return true;
    if (!hit.face)
        return A_WARNED(false, "No hit face found on attachment, but found distance");
    *normal = findNormal(hit, origin + hit.param * ray, solid.toModel);
    return true;
}
