// The way to the solid kernel and back. Its headers are large, so only sources include them.
#pragma once

#include "Formex/FaceUV.h"

FaceMeasure measureFaceByKernel(const Face& face, const XYZ& origin);
int classifyPointByKernel(const Face& face, const XYZ& point, double eps, bool ignoreHoles);

// What a curve sweeps along a direction, from a distance on. The normal points to the right of the curve, seen from above.
SharedConst<Surface> makeExtrudedSurface(const GCurve& curve, const XYZ& direction, double start);
