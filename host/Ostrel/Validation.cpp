/*
 * Plain range checks, and a transform check built on Trf::isConformal.
 */
#include "Ostrel/Validation.h"

#include "Ostrel/Trf.h"

// NaN fails too, as its comparison is false.
bool DoubleValidation::isLength_(double value) { return std::fabs(value) <= 30000; }
bool DoubleValidation::isSize_(double value) { return value > 0.0 && isLength_(value); }

bool DoubleValidation::isPoint_(const XYZ& point) {
    return isLength_(point.x) && isLength_(point.y) && isLength_(point.z);
}

bool TrfValidation::isRigidBodyTransformation_(const Trf& trf) {
    double scale = 0;
    bool mirrored = false;
    XYZ o = trf.getOrigin();
    // isConformal must come first, because it fills the scale and the mirrored flag tested after
    // it.
    return trf.isConformal(&scale, &mirrored) && almostEqual(scale, 1) && !mirrored && std::isfinite(o.x) &&
           std::isfinite(o.y) && std::isfinite(o.z);
}
