#include "Formex/KernelShapes.h"

#include "Formex/KernelSurface.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"

#define A_SOURCE "Geom\\KernelShapes"

FaceMeasure measureFaceByKernel(const Face&, const XYZ&) {
    A_WARN("Free-form faces are not measured yet");
    return {};
}

int classifyPointByKernel(const Face&, const XYZ&, double, bool) {
    A_WARN("Points on free-form faces are not tested yet");
    return 0;
}

SharedConst<Surface> makeExtrudedSurface(const GCurve&, const XYZ&, double) {
    A_WARN("Free-form curves are not extruded yet");
    return nullptr;
}
