#define A_SOURCE "Elem\\ColumnAttachment"
#include "Structure/ColumnTarget.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/RefPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/HostObj.h"
#include "Wallix/InsertCutters.h"

#include <cmath>

bool ColumnTarget::mayHaveOpenings(const Element& target) {
    return asKindOf<const HostObj>(&target) && target.getGeomSteps().getGList(GStepType::Cut).size() > 0;
}

ColumnTarget::ColumnTarget(const Element& target)
    : m_host(mayHaveOpenings(target) ? asKindOf<const HostObj>(&target) : nullptr) {
    if (const auto* datum = asKindOf<const RefPlane>(&target)) {
        if (Plane plane; datum->getDatumPlane(&plane, nullptr, nullptr) == Err_Success)
            m_plane = plane;
        return;
    }
    CleanPairGStep::getConstGeomForCleaning(&target, &m_geometries);
    for (const ElemGeometry* one : m_geometries)
        m_solids.push_back({one->getGeometry(), one->getTrf(), one->getTrf().invert()});
}

bool ColumnTarget::meet(const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal) {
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
    for (Solid& solid : m_solids) {
        double found = 0.0;
        XYZ across;
        if (!meetSolid(&solid, point, upwards, isTop, &found, normal ? &across : nullptr) ||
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

// On an edge, the flatter of the two faces counts.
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

// Cuts the target's openings near the point out of the solid. False if there are none that haven't been cut out yet.
bool ColumnTarget::openAt(const XYZ& point, Solid* solid) const {
    if (!m_host)
        return false;
    OwnerArr<Geometry> cutters;
    for (const GeomStep* cut : m_host->getGeomSteps().getGList(GStepType::Cut)) {
        if (solid->openings.count(cut->getId()))
            continue;
        const int before = cutters.size();
        makeCuttersNear(point, *m_host, *cut, GStepType::Element, &cutters);
        if (cutters.size() > before)
            solid->openings.insert(cut->getId());
    }
    if (cutters.empty())
        return false;
    Owner<Geometry> opened(new Geometry(*solid->geometry));
    opened->setGenerator(nullptr);
    for (const Geometry* cutter : cutters)
        booleanSolidsCopySecondOperand(opened.get(), *cutter, BooleanOperation::Difference);
    solid->opened = std::move(opened);
    solid->geometry = solid->opened.get();
    return true;
}

// The ray starts outside the solid and runs towards its far side. The first hit is therefore the right one, even if the
// point is on or inside the solid.
bool ColumnTarget::meetSolid(Solid* solid, const XYZ& point, const XYZ& upwards, bool isTop, double* distance,
                             XYZ* normal) const {
    const XYZ from = solid->fromModel.mapPoint(point), up = solid->fromModel.mapVector(upwards);
    XYZ origin;
    TargetHitStruct hit;
    do {
        if (!solid->geometry->hasFaces())
            return false;
        const Reach reach = solid->geometry->getReach(up);
        const double at = vecDot(from, up), start = isTop ? reach.low - 1.0 - at : reach.high + 1.0 - at;
        const XYZ ray = isTop ? up : -up;
        hit = TargetHitStruct();
        origin = from + start * up;
        if (rayHitsTarget(origin, ray, *solid->geometry, TessEpsCntrl().getVertexEps(), &hit, nullptr, true) ||
            !hit.isHit)
            return false;
        *distance = isTop ? start + hit.param : start - hit.param;
    } while (openAt(from + *distance * up, solid));
    if (!normal)
        return true;
    if (!hit.face)
        return A_WARNED(false, "No hit face found on attachment, but found distance");
    *normal = findNormal(hit, from + *distance * up, solid->toModel);
    return true;
}
