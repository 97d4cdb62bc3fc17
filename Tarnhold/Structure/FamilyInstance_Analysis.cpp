// The analytical model of an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::createAnalyticalModelElement() {
    notBuilt<void>("FamilyInstance::createAnalyticalModelElement");
    return Err_NotApplicable;
}

Err FamilyInstance::setTopAnalyticalPlane(ElementId, bool) {
    notBuilt<void>("FamilyInstance::setTopAnalyticalPlane");
    return Err_NotApplicable;
}

Err FamilyInstance::setBottomAnalyticalPlane(ElementId, bool) {
    notBuilt<void>("FamilyInstance::setBottomAnalyticalPlane");
    return Err_NotApplicable;
}

Arr<const GCurve*> FamilyInstance::getAnalyticalModelLines(bool, bool) const {
    return notBuilt<Arr<const GCurve*>>("FamilyInstance::getAnalyticalModelLines");
}
