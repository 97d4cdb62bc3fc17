/*
 * Finds the surface parameters u and v of points and turns 3D curves on a surface into 2D curves
 * in its parameter space. RevolvedParameters solves surfaces made by turning a flat curve round an
 * axis, and ParameterFinder chooses between it, the cylinder formula and a general search.
 * flattenCurve hands a curve to a Flattener, which tries a straight line first and interpolates
 * through found points last; on surfaces without a formula, the kernel's projection comes in
 * between. A 2D curve shares the parameter of its 3D curve, so deviations are distances between
 * the two at equal parameters.
 */
#include "Formex/KernelParameters.h"

#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Conic.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <ShapeConstruct_ProjectCurveOnSurface.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>

#include <algorithm>
#include <vector>

using opencascade::handle;

namespace {
constexpr double kEps = 1e-7;

gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }
XYZ fromXYZ(const gp_XYZ& p) { return XYZ(p.X(), p.Y(), p.Z()); }

}  // namespace

// ---- Points -------------------------------------------------------------------------------------------------------

RevolvedParameters::RevolvedParameters(const handle<Geom_Surface>& surface) {
    handle<Geom_Curve> curve;
    if (const auto revolved = handle<Geom_SurfaceOfRevolution>::DownCast(surface); !revolved.IsNull()) {
        curve = revolved->BasisCurve();
        m_origin = fromXYZ(revolved->Location().XYZ());
        m_axis = fromXYZ(revolved->Direction().XYZ());
    } else if (!handle<Geom_ConicalSurface>::DownCast(surface).IsNull() ||
               !handle<Geom_SphericalSurface>::DownCast(surface).IsNull()) {
        const gp_Ax3& frame = handle<Geom_ElementarySurface>::DownCast(surface)->Position();
        curve = surface->UIso(0);
        m_origin = fromXYZ(frame.Location().XYZ());
        // For a left-handed frame, u runs the other way round its direction. Reversing the axis
        // makes m_side point towards growing u again.
        m_axis = fromXYZ(frame.Direction().XYZ()) * (frame.Direct() ? 1 : -1);
        // A sphere's UIso is half a circle, but the loop below strips the trim and leaves the full
        // one. Only the half on the side of m_out belongs to u = 0.
        m_isOneSided = !handle<Geom_SphericalSurface>::DownCast(surface).IsNull();
    } else {
        // m_curve isn't set for other surfaces. Cylinders end here, too, as ParameterFinder has
        // its own formula for them.
        return;
    }
    while (const auto trimmed = handle<Geom_TrimmedCurve>::DownCast(curve))
        curve = trimmed->BasisCurve();
    // A line has no finite ends, so it's sampled at 0, 1, 2 and 3. A full circle is sampled at 0,
    // π/2, π and 3π/2, without its end, which equals its start.
    const bool isEndless = !handle<Geom_Line>::DownCast(curve).IsNull();
    const double first = isEndless ? 0 : curve->FirstParameter(),
                 step = isEndless ? 1 : (curve->LastParameter() - first) / 4;
    XYZ points[4];
    for (int i = 0; i < 4; ++i) {
        points[i] = fromXYZ(curve->Value(first + i * step).XYZ()) - m_origin;
        // Without its part along the axis, a sample is its offset from the axis. The margin keeps
        // the earlier sample on a tie, so a sphere's circle gives the point at 0, not the opposite
        // one at π.
        if (const XYZ out = points[i] - vecDot(points[i], m_axis) * m_axis; vecLength(out) > vecLength(m_out) + kEps)
            m_out = out;
    }
    if (vecUnit(&m_out))
        return;
    m_side = vecCross(m_axis, m_out);
    // The curve is only kept if its samples are in one plane with the axis, because at() turns
    // each point into that plane before it looks for v.
    if (std::all_of(points, points + 4, [this](const XYZ& point) { return std::fabs(vecDot(point, m_side)) <= 1e-9; }))
        m_curve = curve;
}

double RevolvedParameters::paramOn(const XYZ& point) const {
    if (const auto line = handle<Geom_Line>::DownCast(m_curve); !line.IsNull())
        return ElCLib::Parameter(line->Lin(), toPnt(point));
    if (const auto circle = handle<Geom_Circle>::DownCast(m_curve); !circle.IsNull())
        return ElCLib::Parameter(circle->Circ(), toPnt(point));
    // A projection only finds places where the connection is perpendicular to the curve, and there
    // may be none. The nearer end is the fallback and also wins if it's closer than those places.
    const GeomAPI_ProjectPointOnCurve projection(toPnt(point), m_curve);
    const double first = m_curve->FirstParameter(), last = m_curve->LastParameter();
    double best =
        toPnt(point).Distance(m_curve->Value(first)) < toPnt(point).Distance(m_curve->Value(last)) ? first : last;
    if (projection.NbPoints() && projection.LowerDistance() <= toPnt(point).Distance(m_curve->Value(best)))
        best = projection.LowerDistanceParameter();
    return best;
}

// Splits the point into height, radius and angle. Height and radius give a point in the plane of
// the curve, whose parameter is v; the angle gives u.
gp_Pnt2d RevolvedParameters::at(const XYZ& point) const {
    const XYZ from = point - m_origin;
    const double x = vecDot(from, m_out), y = vecDot(from, m_side), height = vecDot(from, m_axis),
                 radius = std::hypot(x, y);
    double best = 0, least = 1e300;
    bool isOpposite = false;
    for (const bool opposite : {false, true}) {  // the curve can be on either side of the axis
        if (opposite && m_isOneSided)
            break;
        const XYZ flat = m_origin + height * m_axis + (opposite ? -radius : radius) * m_out;
        const double param = paramOn(flat), distance = vecDist(flat, fromXYZ(m_curve->Value(param).XYZ()));
        // With the margin, the side of m_out wins if both sides fit equally well.
        if (distance < least - 1e-9) {
            best = param;
            least = distance;
            isOpposite = opposite;
        }
    }
    // A curve point opposite m_out starts half a turn away, so both signs flip. For x = 0 and y =
    // -2, u is 3π/2 on the side of m_out, after the wrap below, but π/2 on the other.
    double turn = isOpposite ? std::atan2(-y, -x) : std::atan2(y, x);
    if (turn < 0)
        turn += 2 * M_PI;
    // The circle's parameter runs from 0 to 2π, but v of a sphere from -π/2 to π/2. For example,
    // 5.5 becomes about -0.78.
    if (m_isOneSided && best > M_PI)
        best -= 2 * M_PI;
    return gp_Pnt2d(turn, best);
}

bool RevolvedParameters::isOnAxis(const XYZ& point) const {
    return vecLength(vecCross(point - m_origin, m_axis)) <= kEps;
}

// Gets the values of v at which the curve meets the axis, from its signed radius along m_out.
std::vector<double> RevolvedParameters::findPoles() const {
    auto radiusAt = [this](double param) { return vecDot(fromXYZ(m_curve->Value(param).XYZ()) - m_origin, m_out); };
    std::vector<double> poles;
    if (m_isOneSided)
        return {-M_PI / 2, M_PI / 2};
    if (!handle<Geom_Line>::DownCast(m_curve).IsNull()) {
        // With a radius of 4 at 0 and 3 at 1, the slope is -1 and the pole is at 4. A line
        // parallel to the axis has no pole.
        if (const double slope = radiusAt(1) - radiusAt(0); std::fabs(slope) > 1e-9)
            poles.push_back(-radiusAt(0) / slope);
    } else if (const auto conic = handle<Geom_Conic>::DownCast(m_curve);
               !conic.IsNull()) {  // the radius is middle + x cos(t) + y sin(t)
        // Half a turn apart, the cosine and sine terms cancel, which leaves the middle. Radii of 3
        // at 0, 1 at π/2 and -1 at π give middle 1, x 2 and y 0, so the poles are at 2π/3 and
        // 4π/3.
        const double middle = 0.5 * (radiusAt(0) + radiusAt(M_PI)), x = radiusAt(0) - middle,
                     y = radiusAt(M_PI / 2) - middle;
        const double size = std::hypot(x, y);
        if (std::fabs(middle) <= size + kEps)
            for (const double sign : {1.0, -1.0}) {
                // The clamp is for a circle that misses the axis by no more than kEps. Where it
                // just touches the axis, both signs give the same pole, so it's listed twice.
                const double pole = std::atan2(y, x) + sign * std::acos(std::clamp(-middle / size, -1.0, 1.0));
                poles.push_back(pole - 2 * M_PI * std::floor(pole / (2 * M_PI)));
            }
    } else {
        for (const double end : {m_curve->FirstParameter(), m_curve->LastParameter()})
            if (std::fabs(radiusAt(end)) <= kEps)
                poles.push_back(end);
    }
    return poles;
}

ParameterFinder::ParameterFinder(const handle<Geom_Surface>& surface)
    : m_cylinder(handle<Geom_CylindricalSurface>::DownCast(surface)), m_revolved(surface) {
    if (m_cylinder.IsNull() && !m_revolved.isFit())
        m_search = new ShapeAnalysis_Surface(surface);
}

gp_Pnt2d ParameterFinder::at(const XYZ& point) const {
    if (m_revolved.isFit())
        return m_revolved.at(point);
    // m_search is only created if neither formula applies, so this must come after the test for a
    // revolved surface.
    if (m_cylinder.IsNull())
        return m_search->ValueOfUV(toPnt(point), kEps);
    double u = 0, v = 0;
    ElSLib::CylinderParameters(m_cylinder->Position(), m_cylinder->Radius(), toPnt(point), u, v);
    return gp_Pnt2d(u, v);
}

// ---- Curves -------------------------------------------------------------------------------------------------------

namespace {
// Describes one curve between two parameters on one surface. It keeps references to both handles,
// so they must outlive it.
class Flattener {
public:
    Flattener(const handle<Geom_Curve>& curve, double first, double end, const handle<Geom_Surface>& surface)
        : m_curve(curve),
          m_surface(surface),
          m_finder(surface),
          m_revolved(surface),
          m_first(first),
          m_end(end),
          m_periodU(surface->IsUPeriodic() ? surface->UPeriod() : 0),
          m_periodV(surface->IsVPeriodic() ? surface->VPeriod() : 0) {}

    // The curve is straight if it runs along a parameter line at unit speed. Null otherwise.
    handle<Geom2d_Curve> findStraight() const {
        const double middle = 0.5 * (m_first + m_end);
        const gp_Pnt2d start = at(middle);
        for (const double sense : {1.0, -1.0})
            for (const bool isRound : {true, false}) {
                const gp_Dir2d along(isRound ? sense : 0, isRound ? 0 : sense);
                bool isStraight = true;
                for (int i = 0; i <= 8 && isStraight; ++i) {
                    // Goes from minus half to plus half of the range, as start is the point at its
                    // middle.
                    const double way = (m_end - m_first) * (i / 8.0 - 0.5);
                    const gp_Pnt2d uv = at(middle + way);
                    const double du = uv.X() - start.X() - way * along.X(), dv = uv.Y() - start.Y() - way * along.Y();
                    // Differences of whole periods don't count, so a curve across the seam can
                    // still be straight. A period of 0 stands for a direction that doesn't repeat.
                    isStraight = std::fabs(nearestTurn(du, 0, m_periodU)) < 1e-7 &&
                                 std::fabs(nearestTurn(dv, 0, m_periodV)) < 1e-7;
                }
                // The origin is moved back so that the line has the curve's parameter. With middle
                // 3, u = 5 there and growing u, it starts at u = 2 and reaches 5 at 3.
                if (isStraight)
                    return new Geom2d_Line(gp_Pnt2d(start.X() - middle * along.X(), start.Y() - middle * along.Y()),
                                           along);
            }
        return nullptr;
    }

    // Interpolates through continuous points, which are refined where necessary.
    handle<Geom2d_Curve> interpolate(double* deviation) const {
        std::vector<double> params = firstParams();
        for (int round = 0;; ++round) {
            const int count = int(params.size());
            handle<TColgp_HArray1OfPnt2d> points = new TColgp_HArray1OfPnt2d(1, count);
            handle<TColStd_HArray1OfReal> places = new TColStd_HArray1OfReal(1, count);
            gp_Pnt2d last = at(m_first);
            for (int i = 0; i < count; ++i) {
                const gp_Pnt2d uv = at(params[i]);
                // Takes the turn nearest to the previous point. With a period of 2π, 0.1 after 6.2
                // becomes about 6.38; otherwise the 2D curve would jump back across the whole
                // face.
                last = gp_Pnt2d(nearestTurn(uv.X(), last.X(), m_periodU), nearestTurn(uv.Y(), last.Y(), m_periodV));
                points->SetValue(i + 1, last);
                places->SetValue(i + 1, params[i]);
            }
            Geom2dAPI_Interpolate interpolation(points, places, false, 1e-12);
            interpolation.Perform();
            if (!interpolation.IsDone())
                throw Standard_Failure("An edge can't be described on its face");
            const handle<Geom2d_Curve> flat(interpolation.Curve());
            // Between the points, the deviation must not exceed that of the curve itself.
            double own = 0;
            // At the interpolated points, the distance is that of the curve from the surface,
            // which more points can't reduce.
            for (const double param : params)
                own = std::max(own, distanceAt(*flat, param));
            *deviation = own;
            std::vector<double> finer{params[0]};
            for (int i = 1; i < count; ++i) {
                const double middle = 0.5 * (params[i - 1] + params[i]), distance = distanceAt(*flat, middle);
                *deviation = std::max(*deviation, distance);
                if (distance > std::max(0.5 * kEps, 1.5 * own))
                    finer.push_back(middle);
                finer.push_back(params[i]);
            }
            // Stops when no middle was added, or at a limit on rounds or points. At a limit, the
            // result may still be imprecise, which the caller sees from the deviation.
            if (finer.size() == params.size() || round == 8 || count > 1000)
                return flat;
            params.swap(finer);
        }
    }

    // Samples the middles of equal pieces. With a count of 8, these are halfway between the places
    // that findStraight compares.
    double measure(const Geom2d_Curve& flat, int count) const {
        double most = 0;
        for (int i = 0; i < count; ++i)
            most = std::max(most, distanceAt(flat, m_first + (m_end - m_first) * (i + 0.5) / count));
        return most;
    }

private:
    gp_Pnt2d at(double param) const {
        const XYZ point = fromXYZ(m_curve->Value(param).XYZ());
        gp_Pnt2d uv = m_finder.at(point);
        if (!m_revolved.isFit() || !m_revolved.isOnAxis(point))
            return uv;
        // At a pole, u is arbitrary, so use the one with which the curve arrives.
        const double step = (param < 0.5 * (m_first + m_end) ? 1e-3 : -1e-3) * (m_end - m_first);
        const double near = m_finder.at(fromXYZ(m_curve->Value(param + step).XYZ())).X();
        const double next = m_finder.at(fromXYZ(m_curve->Value(param + 2 * step).XYZ())).X();
        // Continues the last two values to the pole: 0.52 near it and 0.54 further away give 0.50.
        // The step points into the range from either end.
        uv.SetX(near - nearestTurn(next - near, 0, m_periodU));
        return uv;
    }
    double distanceAt(const Geom2d_Curve& flat, double param) const {
        const gp_Pnt2d uv = flat.Value(param);
        return m_surface->Value(uv.X(), uv.Y()).Distance(m_curve->Value(param));
    }

    // Starts with the knots of a spline, where its speed changes.
    std::vector<double> firstParams() const {
        std::vector<double> stops{m_first};
        if (const auto spline = handle<Geom_BSplineCurve>::DownCast(m_curve); !spline.IsNull())
            for (int i = 1; i <= spline->NbKnots(); ++i)
                if (const double knot = spline->Knot(i);
                    knot > stops.back() + 1e-6 * (m_end - m_first) && knot < m_end - 1e-6 * (m_end - m_first))
                    stops.push_back(knot);
        stops.push_back(m_end);
        // A curve without inner knots gets 16 pieces, three stretches get 5 each, and four or more
        // get 4 each.
        const int pieces = std::max(4, 16 / int(stops.size() - 1));
        std::vector<double> params{m_first};
        // The last piece uses the stop itself, so knots and the end are met without rounding.
        for (std::size_t i = 1; i < stops.size(); ++i)
            for (int k = 1; k <= pieces; ++k)
                params.push_back(k == pieces ? stops[i] : stops[i - 1] + (stops[i] - stops[i - 1]) * k / pieces);
        return params;
    }

    const handle<Geom_Curve>& m_curve;
    const handle<Geom_Surface>& m_surface;
    ParameterFinder m_finder;
    RevolvedParameters m_revolved;
    double m_first, m_end, m_periodU, m_periodV;
};
}  // namespace

handle<Geom2d_Curve> flattenCurve(const handle<Geom_Curve>& curve, double first, double end,
                                  const handle<Geom_Surface>& surface, double* deviation) {
    const Flattener flattener(curve, first, end, surface);
    handle<Geom2d_Curve> flat = flattener.findStraight();
    if (!flat.IsNull()) {
        *deviation = flattener.measure(*flat, 8);
        return flat;
    }
    // The kernel's projection is only for surfaces without a formula. Its result is dropped if
    // it's off by more than 1e-6 at one of 32 places, and interpolation takes over.
    if (handle<Geom_CylindricalSurface>::DownCast(surface).IsNull() && !RevolvedParameters(surface).isFit()) {
        ShapeConstruct_ProjectCurveOnSurface projection;
        projection.Init(surface, kEps);
        handle<Geom_Curve> basis = curve;
        if (projection.Perform(basis, first, end, flat) && !flat.IsNull())
            if (*deviation = flattener.measure(*flat, 32); *deviation <= 1e-6)
                return flat;
    }
    flat = flattener.interpolate(deviation);
    if (*deviation > 1e-4)
        throw Standard_Failure("An edge isn't on its face");
    return flat;
}
