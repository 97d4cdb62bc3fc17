/*
 * Wraps a surface of the solid kernel: evaluates it, projects points onto it, moves and offsets
 * it, and finds its highest points along given directions. The text is the stored form; the
 * kernel's object is built from it on first use and reached through getKernelSurface, which may
 * give null. The normal is du x dv, reversed if m_isFlipped is set, and distances, mirroring and
 * offsets follow that sign. The envelope tells which part of the parameter range is in use;
 * without it, poles get no special treatment and no turning points are found.
 */
#include "Formex/KernelSurface.h"

#include "Formex/GeometryEnumerations.h"
#include "Formex/KernelParameters.h"
#include "Formex/KernelTwin.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomLProp_SLProps.hxx>
#include <GeomTools_SurfaceSet.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Standard_Failure.hxx>
#include <gp_Trsf.hxx>

#include <algorithm>
#include <mutex>
#include <sstream>

using KernelHandle = opencascade::handle<Geom_Surface>;

A_CLASS_DEF(KernelSurface, Surface, A_CREATE)
A_FIELDS(KernelSurface, 1, A_F(m_text), A_F(m_isFlipped))

namespace {
gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }
XYZ fromXYZ(const gp_XYZ& p) { return XYZ(p.X(), p.Y(), p.Z()); }

std::string textOf(const KernelHandle& surface) {
    std::ostringstream out;
    // The classic locale keeps the decimal point whatever the global locale is, and 17 digits
    // bring back the same double on reading.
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

// Copies of a surface share this block, so the text is read at most once for them together. A
// once_flag can be neither copied nor reset, which is why it sits behind a pointer.
struct KernelSurface::Kernel {
    std::once_flag isRead;
    KernelHandle surface;
};

KernelSurface::KernelSurface() : m_kernel(std::make_shared<Kernel>()), m_twin(std::make_shared<KernelTwin>()) {}
KernelSurface::KernelSurface(const KernelHandle& surface) : KernelSurface() {
    m_text = textOf(surface).c_str();
    // Uses up the flag, so that the text just written is not parsed again.
    std::call_once(m_kernel->isRead, [&] { m_kernel->surface = surface; });
}

const KernelHandle& KernelSurface::getKernelSurface() const {
    std::call_once(m_kernel->isRead, [&] { m_kernel->surface = surfaceOf(m_text); });
    return m_kernel->surface;
}

// New text needs an unused flag, or the surface of the old text would remain. Copies that share
// the old block keep it.
void KernelSurface::fieldsReplaced_() { m_kernel = std::make_shared<Kernel>(); }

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
    if (const double period = vecUnit(&n) ? getPeriodU() : 0; period > 0 && !getEnvelope().isEmpty()) {
        // At a pole, such as the tip of a cone, it is the mean of the normals around it.
        const double beside = uv.v + 1e-6 * (0.5 * (getEnvelope().getMin().v + getEnvelope().getMax().v) - uv.v);
        // The loop overwrites p, u and v, so the point and derivatives had to be handed out
        // before. Slightly beside the pole, two normals half a turn apart are added: their
        // sideways parts cancel and the part along the axis remains. On a cone, (0.7, 0, -0.7) and
        // (-0.7, 0, -0.7) give (0, 0, -1) after scaling. The step beside goes towards the middle
        // of the envelope, so it stays on the side of the face.
        n = XYZ();
        for (const double turn : {0.0, 0.5 * period}) {
            getKernelSurface()->D1(uv.u + turn, beside, p, u, v);
            n += vecCross(fromXYZ(u.XYZ()), fromXYZ(v.XYZ()));
        }
        vecUnit(&n);
    } else if (vecLength(n) < 0.5 && !getKernelSurface().IsNull()) {  // it results from the second derivatives
        // Uses derivatives up to the second order; those shorter than 1e-9 count as zero. If the
        // normal is still undefined, n stays as it is.
        GeomLProp_SLProps properties(getKernelSurface(), uv.u, uv.v, 2, 1e-9);
        if (properties.IsNormalDefined())
            n = fromXYZ(properties.Normal().XYZ());
    }
    normal = m_isFlipped ? -n : n;
}

// The kernel's cones continue beyond their tips, where nothing of the face is.
static double stayOnSideOfPoles(double v, const RevolvedParameters& revolved, const KernelSurface& surface) {
    // The middle of the envelope decides which side of a pole is in use. With a pole at 0 and the
    // middle at 5, v = -2 gives a negative product and becomes 0, the tip, while v = 3 is kept.
    // Without an envelope, or if v is periodic, there is no side to keep to.
    const Envelope& part = surface.getEnvelope();
    if (part.isEmpty() || surface.getPeriodV() > 0)
        return v;
    const double middle = 0.5 * (part.getMin().v + part.getMax().v);
    for (const double pole : revolved.findPoles())
        if ((v - pole) * (middle - pole) < 0)
            return pole;
    return v;
}

Err KernelSurface::projectPntToSurf(const XYZ& point, UV* uv, double* distance, XYZOut projected) const {
    if (getKernelSurface().IsNull())
        return Err_Failure;
    try {
        UV at;
        if (const RevolvedParameters revolved(getKernelSurface()); revolved.isFit()) {
            const gp_Pnt2d place = revolved.at(point);
            at = {place.X(), stayOnSideOfPoles(place.Y(), revolved, *this)};
        } else {
            // Searches the whole surface, not just the envelope, for perpendicular feet and takes
            // the nearest. There may be none, for instance beyond a border.
            GeomAPI_ProjectPointOnSurf projection(toPnt(point), getKernelSurface());
            if (!projection.NbPoints())
                return Err_Failure;
            projection.LowerDistanceParameters(at.u, at.v);
        }
        XYZ foot, normal;
        evaluate(at, &foot, &normal);
        if (uv)
            *uv = at;
        // Negative behind the surface: with the foot at the origin and the normal (0, 0, 1), the
        // point (0, 0, -2) gives -2. The size is the full distance to the foot, even where the
        // foot was moved to a pole.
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
    // The kernel takes rows of four values with the shift last, while the data has the nine matrix
    // values first and the shift in 9 to 11. It accepts only uniform scaling with rotation or
    // mirroring, hence the check above.
    kernelTrf.SetValues(m[0], m[1], m[2], m[9], m[3], m[4], m[5], m[10], m[6], m[7], m[8], m[11]);
    KernelSurface moved(KernelHandle::DownCast(getKernelSurface()->Transformed(kernelTrf)));
    moved.setEnvelope(getEnvelope());
    // Mirroring turns du x dv against the mirrored normal. With du = (1, 0, 0) and dv = (0, 1, 0),
    // the normal is (0, 0, 1); mirrored in x, du is (-1, 0, 0) and the product (0, 0, -1), though
    // the normal should stay. A second mirroring clears the flag again.
    moved.m_isFlipped = m_isFlipped != isMirrored;
    *this = moved;
    return Err_Success;
}

Owner<Surface> KernelSurface::offset(double distance, Err* err) const {
    if (err)
        *err = Err_Failure;
    try {
        // The kernel offsets along its own normal, so for a flipped surface a distance of 2 is
        // passed as -2. The result keeps the flag and thus the direction of the normal.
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

std::vector<double> KernelSurface::getPoles() const {
    const RevolvedParameters revolved(getKernelSurface());
    return revolved.isFit() ? revolved.findPoles() : std::vector<double>();
}

// ---- Turning points -----------------------------------------------------------------------------------------------

namespace {
// Finds the highest points along directions: starts at local maxima of a grid and climbs from there.
class SummitFinder {
public:
    SummitFinder(const Geom_Surface& surface, const Envelope& part)
        : m_surface(surface), m_part(part), m_countU(kPieces), m_countV(kPieces) {
        if (const auto* spline = dynamic_cast<const Geom_BSplineSurface*>(&surface)) {
            // A spline can have a bump between any two knots, so the grid gets finer with their
            // number: 20 knots give 40 steps instead of 16.
            m_countU = std::max(m_countU, 2 * spline->NbUKnots());
            m_countV = std::max(m_countV, 2 * spline->NbVKnots());
        }
        for (int i = 0; i <= m_countU; ++i)
            for (int k = 0; k <= m_countV; ++k) {
                const UV at = toUV(UV(i, k));
                m_grid.push_back(fromXYZ(m_surface.Value(at.u, at.v).XYZ()));
            }
    }

    void find(const XYZ& direction, std::vector<XYZ>* points) const {
        for (int i = 0; i <= m_countU; ++i)
            for (int k = 0; k <= m_countV; ++k)
                if (isHighest(i, k, direction))
                    points->push_back(climb(UV(i, k), direction));
    }

private:
    static constexpr int kPieces = 16;
    static constexpr double kLevel = 1e-9;

    // Grid steps have length 1 in u and v.
    UV toUV(UV steps) const {
        const UV size = m_part.getMax() - m_part.getMin();
        return m_part.getMin() + UV(steps.u * size.u / m_countU, steps.v * size.v / m_countV);
    }
    double heightAt(int i, int k, const XYZ& direction) const {
        return vecDot(m_grid[i * (m_countV + 1) + k], direction);
    }

    // On a horizontal ridge, only one point counts.
    bool isHighest(int i, int k, const XYZ& direction) const {
        const double height = heightAt(i, k, direction);
        for (int du = -1; du <= 1; ++du)
            for (int dv = -1; dv <= 1; ++dv) {
                // Earlier neighbours must be clearly lower, later ones may be level. Of three
                // points in a row at height 5, only the first passes, as the others have an
                // earlier neighbour at 5. Neighbours outside the grid are skipped, so a border
                // point can be a summit too.
                const bool isBefore = du < 0 || (du == 0 && dv < 0);
                if ((du || dv) && i + du >= 0 && i + du <= m_countU && k + dv >= 0 && k + dv <= m_countV &&
                    heightAt(i + du, k + dv, direction) > height + (isBefore ? -kLevel : kLevel))
                    return false;
            }
        return true;
    }

    // Newton's method towards a horizontal tangent plane, restricted to uphill steps.
    XYZ climb(UV at, const XYZ& direction) const {
        const UV unit = toUV(UV(1, 1)) - toUV(UV());
        gp_Pnt p;
        gp_Vec u, v, uu, vv, uv;
        auto along = [&](const gp_Vec& derivative) { return vecDot(fromXYZ(derivative.XYZ()), direction); };
        auto heightOf = [&](UV steps) {
            const UV place = toUV(steps);
            return vecDot(fromXYZ(m_surface.Value(place.u, place.v).XYZ()), direction);
        };
        double height = heightOf(at);
        for (int i = 0; i < 30; ++i) {
            const UV place = toUV(at);
            m_surface.D2(place.u, place.v, p, u, v, uu, vv, uv);
            const double gu = along(u) * unit.u, gv = along(v) * unit.v;
            double a = -along(uu) * unit.u * unit.u, b = -along(uv) * unit.u * unit.v, c = -along(vv) * unit.v * unit.v;
            // The smaller eigenvalue of the matrix (a b; b c), the negative second derivatives per
            // grid step. It must be positive for the step to lead uphill. For a = c = 2 and b = 3
            // it is -1, so the lift is slightly above 1 and makes the determinant positive. The
            // 1e-30 avoids a division by zero where the surface is flat.
            const double least = 0.5 * (a + c) - std::hypot(0.5 * (a - c), b),
                         scale = std::fabs(a) + std::fabs(b) + std::fabs(c);
            const double lift = std::max(0.0, 1e-6 * scale + 1e-30 - least);  // avoids downhill steps
            a += lift;
            c += lift;
            const double size = a * c - b * b;
            UV step((c * gu - b * gv) / size, (a * gv - b * gu) / size);
            const double longest = std::max(std::fabs(step.u), std::fabs(step.v));
            if (!(longest > 1e-9))
                break;
            // At most half a grid step at a time, so that the climb does not jump to another
            // summit: a longest component of 2 is scaled by 0.25.
            step = std::min(1.0, 0.5 / longest) * step;
            bool isHigher = false;
            for (int k = 0; k < 20 && !isHigher; ++k, step = 0.5 * step) {
                const UV next(std::clamp(at.u + step.u, 0.0, double(m_countU)),
                              std::clamp(at.v + step.v, 0.0, double(m_countV)));
                // Only a real gain is accepted, so the climb cannot swing between two places.
                // Clamping lets it end on the border of the part.
                if (const double there = heightOf(next); there > height) {
                    at = next;
                    height = there;
                    isHigher = true;
                }
            }
            if (!isHigher)
                break;
        }
        const UV place = toUV(at);
        return fromXYZ(m_surface.Value(place.u, place.v).XYZ());
    }

    const Geom_Surface& m_surface;
    Envelope m_part;
    int m_countU, m_countV;
    std::vector<XYZ> m_grid;
};
}  // namespace

void KernelSurface::findTurns(std::span<const XYZ> directions, std::vector<XYZ>* points) const {
    const KernelHandle& surface = getKernelSurface();
    // An extruded surface is straight along its direction, so its height has no extreme inside the
    // part that the border does not reach as well.
    if (surface.IsNull() || getEnvelope().isEmpty() ||
        !KernelHandle(opencascade::handle<Geom_SurfaceOfLinearExtrusion>::DownCast(surface)).IsNull())
        return;
    const SummitFinder finder(*surface, getEnvelope());
    for (const XYZ& direction : directions) {
        finder.find(direction, points);
        finder.find(-direction, points);
    }
}
