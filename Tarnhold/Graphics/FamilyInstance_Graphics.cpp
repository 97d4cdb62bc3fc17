// What an instance shows in a view.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

GRep* FamilyInstance::generateGRep(const DBView* view, bool* visible) {
    A_NOT_BUILT("FamilyInstance::generateGRep");
    return InsertableInst::generateGRep(view, visible);
}

GRep* FamilyInstance::generateGRepImpl(const DBView* view, bool* visible, bool) {
    return InsertableInst::generateGRep(view, visible);
}

GRep* FamilyInstance::generate3dGRep(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generate3dGRep");
}

GRep* FamilyInstance::generate3dGRepInternal(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generate3dGRepInternal");
}

GRep* FamilyInstance::generateGraphSchedGRep(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generateGraphSchedGRep");
}

GRep* FamilyInstance::generateInstanceModelGRep(const DBView* view, bool* visible) {
    A_NOT_BUILT("FamilyInstance::generateInstanceModelGRep");
    return InsertableInst::generateInstanceModelGRep(view, visible);
}

Err FamilyInstance::cutPlanGrepAtViewBottom(const DBView* view, GRep* graphics) const {
    A_NOT_BUILT("FamilyInstance::cutPlanGrepAtViewBottom");
    return InsertableInst::cutPlanGrepAtViewBottom(view, graphics);
}

bool FamilyInstance::hasViewDependentGeometry_(ElementId viewId) const {
    A_NOT_BUILT("FamilyInstance::hasViewDependentGeometry_");
    return InsertableInst::hasViewDependentGeometry_(viewId);
}

bool FamilyInstance::hasLazyGeneratedGeometryOld_(ElementId viewId) const { return hasViewDependentGeometry_(viewId); }
