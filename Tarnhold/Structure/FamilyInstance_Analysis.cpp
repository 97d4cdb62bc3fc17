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

void FamilyInstance::setAnalyticalPlanesMigrated() { notBuilt<void>("FamilyInstance::setAnalyticalPlanesMigrated"); }

Arr<GCurve*> FamilyInstance::getAnalyticalModelLinesForWrite(bool, bool) {
    return notBuilt<Arr<GCurve*>>("FamilyInstance::getAnalyticalModelLinesForWrite");
}

void FamilyInstance::setHideAnalyticalCurvesInInPlaceFamilies() {
    notBuilt<void>("FamilyInstance::setHideAnalyticalCurvesInInPlaceFamilies");
}

const AnalyticalModel* FamilyInstance::getAnalyticalModelImpl_() const {
    A_NOT_BUILT("FamilyInstance::getAnalyticalModelImpl_");
    return InsertableInst::getAnalyticalModelImpl_();
}

AnalyticalModel* FamilyInstance::getAnalyticalModelForWriteImpl_() {
    A_NOT_BUILT("FamilyInstance::getAnalyticalModelForWriteImpl_");
    return InsertableInst::getAnalyticalModelForWriteImpl_();
}

ElementId FamilyInstance::getAnalyticalModelIdImpl_() const {
    A_NOT_BUILT("FamilyInstance::getAnalyticalModelIdImpl_");
    return InsertableInst::getAnalyticalModelIdImpl_();
}

void FamilyInstance::setAnalyticalModelId_(ElementId id) {
    A_NOT_BUILT("FamilyInstance::setAnalyticalModelId_");
    InsertableInst::setAnalyticalModelId_(id);
}
