// Distances to planes, and rotations about an axis. Directions needn't be unit vectors unless stated.
#pragma once

#include "Formex/Plane.h"

// Never negative. 0 if the planes intersect.
double planePlaneDist(const Plane& first, const Plane& second);
double planePlaneDist(const XYZ& firstOrigin, const XYZ& firstNormal, const XYZ& secondOrigin, const XYZ& secondNormal);
double distPointToPlane(const XYZ& point, const XYZ& planeOrigin, const XYZ& planeNormal);

// In plan: 1 same direction, -1 opposite, 0 not parallel or zero length in plan.
int vecsAreParallel2d(const XYZ& a, const XYZ& b);

// Clockwise, seen from the tip of the axis, so opposite to Trf::setToRotationAtPoint. If the axis is null, the point is
// returned unchanged.
XYZ rotatePtAboutAxis(const XYZ& point, const XYZ& axisPoint, const XYZ& axis, double angle);
