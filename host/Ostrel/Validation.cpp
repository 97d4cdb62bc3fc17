#include "Ostrel/Validation.h"

#include "Ostrel/Trf.h"

bool DoubleValidation::isLength_(double value) { return std::fabs(value) <= 30000; }

bool TrfValidation::isRigidBodyTransformation_(const Trf& trf) {
    double scale = 0;
    bool mirrored = false;
    XYZ o = trf.getOrigin();
    return trf.isConformal(&scale, &mirrored) && almostEqual(scale, 1) && !mirrored && std::isfinite(o.x) &&
           std::isfinite(o.y) && std::isfinite(o.z);
}
