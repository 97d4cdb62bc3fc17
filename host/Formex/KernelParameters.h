// Points and curves in the parameters of the kernel's surfaces. Round surfaces give them by their formulas: searching
// for them, as the kernel does, takes long and goes wrong where the parameters begin again.
#pragma once

#include "Ostrel/VecOps.h"

#include <Geom2d_Curve.hxx>
#include <Geom_Surface.hxx>
#include <gp_Pnt2d.hxx>

#include <cmath>
#include <vector>

class Geom_CylindricalSurface;
class ShapeAnalysis_Surface;

// The same place on a surface that repeats, in the turn next to another one. Without a period the value itself.
inline double nearestTurn(double value, double to, double period) {
    return period > 0 ? value + period * std::round((to - value) / period) : value;
}

// What a curve sweeps round an axis in its plane: tubes that bend, cones, balls and all that is turned.
class RevolvedParameters {
public:
    explicit RevolvedParameters(const opencascade::handle<Geom_Surface>& surface);
    bool isFit() const { return !m_curve.IsNull(); }  // it is such a surface
    gp_Pnt2d at(const XYZ& point) const;              // of the nearest place
    // Where the curve meets the axis, as v: there all u are one point, the tip of a cone or a pole of a ball.
    std::vector<double> findPoles() const;
    bool isOnAxis(const XYZ& point) const;

private:
    double paramOn(const XYZ& point) const;
    opencascade::handle<Geom_Curve> m_curve;
    XYZ m_origin, m_axis, m_out, m_side;  // the curve lies in the plane of the axis and the way out
    bool m_isOneSided = false;            // the parameters tell one side of the axis only
};

// For points on a surface or next to it.
class ParameterFinder {
public:
    explicit ParameterFinder(const opencascade::handle<Geom_Surface>& surface);
    gp_Pnt2d at(const XYZ& point) const;

private:
    opencascade::handle<Geom_CylindricalSurface> m_cylinder;
    RevolvedParameters m_revolved;
    opencascade::handle<ShapeAnalysis_Surface> m_search;
};

// A curve on a surface with the same parameter as in space, and how far the two are apart at most. It does not jump
// where the surface's parameters begin again. Throws the kernel's exception when the curve does not lie on the surface.
opencascade::handle<Geom2d_Curve> flattenCurve(const opencascade::handle<Geom_Curve>& curve, double first, double end,
                                               const opencascade::handle<Geom_Surface>& surface, double* deviation);
