// Conversion to and from the solid kernel. Its headers are large, so include them in source files only.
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

opencascade::handle<Geom_Curve> toKernel(const GCurve& curve);  // keeps raw parameters
opencascade::handle<Geom_Surface> toKernel(const Surface& surface);
// Whether the kernel's normal is opposite to the surface's.
bool isTurnedInKernel(const Surface& surface);
// Lines, arcs and ellipses; other curves become splines.
Owner<GCurve> fromKernel(const opencascade::handle<Geom_Curve>& curve, double start, double end);
// Planes and cylinders; other surfaces remain the kernel's. Uses the kernel's normal.
Owner<Surface> fromKernel(const opencascade::handle<Geom_Surface>& surface);

// The surface swept by a curve along a direction, starting at a distance. Its normal points to the right of the curve,
// seen from above.
SharedConst<Surface> makeExtrudedSurface(const GCurve& curve, const XYZ& direction, double start);
// The surface swept by a curve along a line. Its normal is first x second.
Owner<Surface> makeSweptSurface(const GCurve& line, const GCurve& curve);
// The surface swept by a curve about an axis up to an angle; a plane or cylinder where possible. The direction of the
// normal is arbitrary. The swept part is in the middle of the surface's period, so that no loop crosses the seam.
SharedConst<Surface> makeRevolvedSurface(const GCurve& curve, const XYZ& point, const XYZ& axis, double angle);
// The base curve of an extruded surface; null for other surfaces.
Owner<GCurve> getExtrudedCurve(const Surface& surface);
// The intersections of a line with any surface, as raw parameters. The line is extended beyond its ends.
IntersectionResult::Enum intersectLineByKernel(const Surface& surface, const GLine& line, std::vector<double>* params);
// The intersection curves of any two surfaces.
Err intersectSurfacesByKernel(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves);

// ---- Faces (KernelModel.cpp) --------------------------------------------------------------------------------------

FaceMeasure measureFaceByKernel(const Face& face, const XYZ& origin);
PointInFace::Enum classifyPointByKernel(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
// The intersections of a line, extended beyond its ends, with a face on any other surface than a plane or cylinder. The
// parameters are raw.
std::vector<double> crossFaceByKernel(const Face& face, const GLine& line);
