#include "Formex/KernelSurface.h"

#include "Formex/GeometryEnumerations.h"
#include "Formex/KernelParameters.h"
#include "Formex/KernelTwin.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomLProp_SLProps.hxx>
#include <GeomTools_SurfaceSet.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Standard_Failure.hxx>
#include <gp_Trsf.hxx>

#include <sstream>

using KernelHandle = opencascade::handle<Geom_Surface>;

A_CLASS_DEF(KernelSurface, Surface, A_CREATE)
A_FIELDS(KernelSurface, 1, A_F(m_text), A_F(m_isFlipped))

namespace {
gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }
XYZ fromXYZ(const gp_XYZ& p) { return XYZ(p.X(), p.Y(), p.Z()); }

std::string textOf(const KernelHandle& surface) {
    std::ostringstream out;
    out.imbue(std::locale::classic());
    out.precision(17);
    GeomTools_SurfaceSet::PrintSurface(surface, out, true);
    return out.str();
}

KernelHandle surfaceOf(const AString& text) {
    KernelHandle surface;
    try {
        std::istringstream in(text.c_str());
        in.imbue(std::locale::classic());
        surface = GeomTools_SurfaceSet::ReadSurface(in);
    } catch (const Standard_Failure&) {
        surface.Nullify();
    }
    return surface;
}
}  // namespace

KernelSurface::KernelSurface() : m_twin(std::make_shared<KernelTwin>()) {}
KernelSurface::KernelSurface(const KernelHandle& surface)
    : m_text(textOf(surface).c_str()), m_surface(std::make_shared<const KernelHandle>(surface)), m_twin(std::make_shared<KernelTwin>()) {}

const KernelHandle& KernelSurface::getKernelSurface() const {
    if (!m_surface)
        m_surface = std::make_shared<const KernelHandle>(surfaceOf(m_text));
    return *m_surface;
}

int KernelSurface::surfaceType() const { return SurfaceType::Other; }

void KernelSurface::evaluate(UV uv, XYZOut point, XYZOut normal, XYZOut du, XYZOut dv) const {
    gp_Pnt p;
    gp_Vec u, v;
    if (!getKernelSurface().IsNull())
        getKernelSurface()->D1(uv.u, uv.v, p, u, v);
    if (point)
        point = fromXYZ(p.XYZ());
    if (du)
        du = fromXYZ(u.XYZ());
    if (dv)
        dv = fromXYZ(v.XYZ());
    if (!normal)
        return;
    XYZ n = vecCross(fromXYZ(u.XYZ()), fromXYZ(v.XYZ()));
    if (vecUnit(&n) && !getKernelSurface().IsNull()) {  // at a pole the second derivatives decide
        GeomLProp_SLProps properties(getKernelSurface(), uv.u, uv.v, 2, 1e-9);
        if (properties.IsNormalDefined())
            n = fromXYZ(properties.Normal().XYZ());
    }
    normal = m_isFlipped ? -n : n;
}

Err KernelSurface::projectPntToSurf(const XYZ& point, UV* uv, double* distance, XYZOut projected) const {
    if (getKernelSurface().IsNull())
        return Err_Failure;
    try {
        UV at;
        if (const RevolvedParameters revolved(getKernelSurface()); revolved.findsNearest()) {
            const gp_Pnt2d place = revolved.at(point);
            at = {place.X(), place.Y()};
        } else {
            GeomAPI_ProjectPointOnSurf projection(toPnt(point), getKernelSurface());
            if (!projection.NbPoints())
                return Err_Failure;
            projection.LowerDistanceParameters(at.u, at.v);
        }
        XYZ foot, normal;
        evaluate(at, &foot, &normal);
        if (uv)
            *uv = at;
        if (distance)
            *distance = vecDot(point - foot, normal) < 0 ? -vecDist(point, foot) : vecDist(point, foot);
        if (projected)
            projected = foot;
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}

bool KernelSurface::isParallelToVec(const XYZ& direction) const {
    auto extruded = opencascade::handle<Geom_SurfaceOfLinearExtrusion>::DownCast(getKernelSurface());
    return !extruded.IsNull() && vecsAreParallel(fromXYZ(extruded->Direction().XYZ()), direction);
}

Err KernelSurface::transform(const Trf& trf) {
    bool isMirrored = false;
    if (!trf.isConformal(nullptr, &isMirrored) || getKernelSurface().IsNull())
        return Err_InvalidInput;
    const double* m = trf.data();
    gp_Trsf kernelTrf;
    kernelTrf.SetValues(m[0], m[1], m[2], m[9], m[3], m[4], m[5], m[10], m[6], m[7], m[8], m[11]);
    KernelSurface moved(KernelHandle::DownCast(getKernelSurface()->Transformed(kernelTrf)));
    moved.setEnvelope(getEnvelope());
    moved.m_isFlipped = m_isFlipped != isMirrored;
    *this = moved;
    return Err_Success;
}

Owner<Surface> KernelSurface::offset(double distance, Err* err) const {
    if (err)
        *err = Err_Failure;
    try {
        KernelHandle moved = new Geom_OffsetSurface(getKernelSurface(), m_isFlipped ? -distance : distance);
        Owner<KernelSurface> result(new KernelSurface(moved));
        result->setEnvelope(getEnvelope());
        result->m_isFlipped = m_isFlipped;
        if (err)
            *err = Err_Success;
        return result;
    } catch (const Standard_Failure&) {
        return nullptr;
    }
}

double KernelSurface::getPeriodU() const {
    const KernelHandle& surface = getKernelSurface();
    return !surface.IsNull() && surface->IsUPeriodic() ? surface->UPeriod() : 0;
}

double KernelSurface::getPeriodV() const {
    const KernelHandle& surface = getKernelSurface();
    return !surface.IsNull() && surface->IsVPeriodic() ? surface->VPeriod() : 0;
}
