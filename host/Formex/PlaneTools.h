// Distances from planes, and vectors turned about an axis. Directions need not be unit vectors unless it is said.
#pragma once

#include "Formex/Plane.h"

// Never negative. Planes that cross have no distance.
double planePlaneDist(const Plane& first, const Plane& second);
double planePlaneDist(const XYZ& firstOrigin, const XYZ& firstNormal, const XYZ& secondOrigin, const XYZ& secondNormal);
double distPointToPlane(const XYZ& point, const XYZ& planeOrigin, const XYZ& planeNormal);

// In plan: 1 same sense, -1 opposite, 0 not parallel or without a length there.
int vecsAreParallel2d(const XYZ& a, const XYZ& b);

// Clockwise, seen from the tip of the axis: against the sense of Trf::setToRotationAtPoint. Without an axis the point
// stays.
XYZ rotatePtAboutAxis(const XYZ& point, const XYZ& axisPoint, const XYZ& axis, double angle);
