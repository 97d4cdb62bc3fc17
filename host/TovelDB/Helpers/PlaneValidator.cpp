/*
 * Accepts or rejects planes by their normals, using one shared tolerance.
 */
#include "TovelDB/Helpers/PlaneValidator.h"

#include "TovelDB/Views/DBView.h"

#include <cmath>

// A vertical plane has a horizontal normal, whose z is 0.
bool NonVerticalPlaneValidator::isValid(const Plane& plane, const DBView*) const {
    return std::abs(plane.getNorm().z) > kVecTolerance;
}

// The cross product also vanishes for opposite normals, so both orientations pass.
bool FixedNormPlaneValidator::isValid(const Plane& plane, const DBView*) const {
    return vecLength(vecCross(plane.getNorm(), m_normal)) <= kVecTolerance;
}

// Rejects planes seen edge-on; without a view, each plane passes.
bool ViewDirSpecificLinePlaneValidator::isValid(const Plane& plane, const DBView* view) const {
    XYZ direction;
    if (!view)
        return true;
    view->getViewDirections(nullptr, nullptr, &direction);
    return std::abs(vecDot(plane.getNorm(), direction)) > kVecTolerance;
}
