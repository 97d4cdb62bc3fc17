// Calculates the parameters of points and curves on the kernel's surfaces. For surfaces of revolution, this uses
// formulas: the kernel's own search is slow and unreliable where the parameters start again.
#pragma once

#include "Ostrel/VecOps.h"

#include <Geom2d_Curve.hxx>
#include <Geom_Surface.hxx>
#include <gp_Pnt2d.hxx>

#include <cmath>
#include <vector>

class Geom_CylindricalSurface;
class ShapeAnalysis_Surface;

// The equivalent value on a periodic surface that is closest to another one. Returns the value itself if there is no
// period.
inline double nearestTurn(double value, double to, double period) {
    return period > 0 ? value + period * std::round((to - value) / period) : value;
}

// Surfaces swept by a curve that rotates about an axis in its plane, such as bent tubes, cones and spheres.
class RevolvedParameters {
public:
    explicit RevolvedParameters(const opencascade::handle<Geom_Surface>& surface);
    bool isFit() const { return !m_curve.IsNull(); }  // whether the surface is of this kind
    gp_Pnt2d at(const XYZ& point) const;              // parameters of the nearest point
    // The v at which the curve meets the axis. All u are the same point there: the tip of a cone or a pole of a sphere.
    std::vector<double> findPoles() const;
    bool isOnAxis(const XYZ& point) const;

private:
    double paramOn(const XYZ& point) const;
    opencascade::handle<Geom_Curve> m_curve;
    XYZ m_origin, m_axis, m_out, m_side;  // m_out points from the axis to the curve, within the curve's plane
    bool m_isOneSided = false;            // the parameters only cover one side of the axis
};

// For points on or near a surface.
class ParameterFinder {
public:
    explicit ParameterFinder(const opencascade::handle<Geom_Surface>& surface);
    gp_Pnt2d at(const XYZ& point) const;

private:
    opencascade::handle<Geom_CylindricalSurface> m_cylinder;
    RevolvedParameters m_revolved;
    opencascade::handle<ShapeAnalysis_Surface> m_search;
};

// Converts a curve on a surface to its parameter space, with the same curve parameter, and returns the maximum
// deviation. The result is continuous where the surface's parameters start again. Throws the kernel's exception if the
// curve isn't on the surface.
opencascade::handle<Geom2d_Curve> flattenCurve(const opencascade::handle<Geom_Curve>& curve, double first, double end,
                                               const opencascade::handle<Geom_Surface>& surface, double* deviation);
