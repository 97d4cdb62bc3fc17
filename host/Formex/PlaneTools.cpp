/*
 * Measures distances between points and planes by projecting onto a unit normal, and turns points
 * about an axis through a transformation.
 */
#include "Formex/PlaneTools.h"

#include <cmath>

double distPointToPlane(const XYZ& point, const XYZ& planeOrigin, const XYZ& planeNormal) {
    return std::abs(vecDot(point - planeOrigin, planeNormal.unit()));
}

double planePlaneDist(const Plane& first, const Plane& second) {
    return planePlaneDist(first.getOrigin(), first.getNorm(), second.getOrigin(), second.getNorm());
}

double planePlaneDist(const XYZ& firstOrigin, const XYZ& firstNormal, const XYZ& secondOrigin,
                      const XYZ& secondNormal) {
    // Opposite normals give -1, which counts as parallel too. Any point of the second plane then
    // has the same distance, so its origin will do.
    return vecsAreParallel(firstNormal, secondNormal) ? distPointToPlane(secondOrigin, firstOrigin, firstNormal) : 0.0;
}

int vecsAreParallel2d(const XYZ& a, const XYZ& b) { return vecsAreParallel({a.x, a.y, 0}, {b.x, b.y, 0}); }

XYZ rotatePtAboutAxis(const XYZ& point, const XYZ& axisPoint, const XYZ& axis, double angle) {
    Trf turn;
    return turn.setToRotationAtPoint(axisPoint, axis, -angle) ? point : turn.mapPoint(point);
}
