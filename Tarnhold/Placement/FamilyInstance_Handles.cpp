// Shape handles of an instance, and its ends.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::getHandle(int, GeomRef*, Plane*, bool*, bool*) const {
    notBuilt<void>("FamilyInstance::getHandle");
    return Err_NotApplicable;
}

bool FamilyInstance::allowShapeHandle(int, const Arr<int>*) const {
    return notBuilt<bool>("FamilyInstance::allowShapeHandle");
}

Err FamilyInstance::getEnds(XYZOut, XYZOut) const {
    notBuilt<void>("FamilyInstance::getEnds");
    return Err_NotApplicable;
}

Err FamilyInstance::getHandlePosition(int, Plane*, bool*, double*, double*) const {
    notBuilt<void>("FamilyInstance::getHandlePosition");
    return Err_NotFound;
}

void FamilyInstance::storeHandlePosition(int, const Plane&, bool, double, double) {
    notBuilt<void>("FamilyInstance::storeHandlePosition");
}

void FamilyInstance::setHandlePosition(int, const Plane&, bool, double, double) {
    notBuilt<void>("FamilyInstance::setHandlePosition");
}

Err FamilyInstance::getDriverParamForShapeHandle(int, double*, double*) const {
    notBuilt<void>("FamilyInstance::getDriverParamForShapeHandle");
    return Err_NotFound;
}
