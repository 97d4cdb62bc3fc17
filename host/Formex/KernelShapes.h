// The way to the solid kernel and back. Its headers are large, so only sources include them.
#pragma once

#include "Formex/FaceUV.h"

class GLine;
class Geom_Curve;
class Geom_Surface;
namespace opencascade {
template <class T>
class handle;
}

// ---- Curves and surfaces (KernelShapes.cpp) -----------------------------------------------------------------------

opencascade::handle<Geom_Curve> toKernel(const GCurve& curve);  // with the same raw parameter
opencascade::handle<Geom_Surface> toKernel(const Surface& surface);
// The kernel's normal is opposite to the surface's own.
bool isTurnedInKernel(const Surface& surface);
// Lines, arcs, ellipses; anything else becomes a spline.
Owner<GCurve> fromKernel(const opencascade::handle<Geom_Curve>& curve, double start, double end);
// Planes, cylinders; anything else stays the kernel's. The normal is the kernel's.
Owner<Surface> fromKernel(const opencascade::handle<Geom_Surface>& surface);

// What a curve sweeps along a direction, from a distance on. The normal points to the right of the curve, seen from
// above.
SharedConst<Surface> makeExtrudedSurface(const GCurve& curve, const XYZ& direction, double start);
// What the second curve sweeps along the first, a line. The normal is first x second.
Owner<Surface> makeSweptSurface(const GCurve& line, const GCurve& curve);
// What a curve sweeps round an axis up to an angle: a plane or a cylinder where it can be one. The normal is of the
// function's choice. The swept part lies in the middle of the surface's turn, so that no loop of its faces meets the
// seam.
SharedConst<Surface> makeRevolvedSurface(const GCurve& curve, const XYZ& point, const XYZ& axis, double angle);
// The curve that an extruded surface was made from; null for others.
Owner<GCurve> getExtrudedCurve(const Surface& surface);
// Where a line meets a surface of any kind, at raw parameters, also beyond the line's ends.
IntersectionResult::Enum intersectLineByKernel(const Surface& surface, const GLine& line, std::vector<double>* params);
// Where two surfaces of any kind meet.
Err intersectSurfacesByKernel(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves);

// ---- Faces (KernelModel.cpp) --------------------------------------------------------------------------------------

FaceMeasure measureFaceByKernel(const Face& face, const XYZ& origin);
PointInFace::Enum classifyPointByKernel(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
// Where a line, also beyond its ends, meets a face that is neither planar nor round. The parameters are raw.
std::vector<double> crossFaceByKernel(const Face& face, const GLine& line);
