// How plans show an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::shouldCutInstanceInPlan(const DBView*) const {
    return notBuilt<bool>("FamilyInstance::shouldCutInstanceInPlan");
}

GRep* FamilyInstance::generatePlanGRep(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generatePlanGRep");
}

GRep* FamilyInstance::generatePlanGRepInternal(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generatePlanGRepInternal");
}

GRep* FamilyInstance::createdGRepForViewSpecOrHeadOnInst(const DBView*, bool*, bool* handled, bool) {
    notBuilt<void>("FamilyInstance::createdGRepForViewSpecOrHeadOnInst");
    *handled = false;
    return nullptr;
}

Err FamilyInstance::getEffectiveSegInPlane_(const SegInPlaneRef& ref, const Plane& plane, ElementId viewId, GLine* line,
                                            GArc* arc, Owner<GCurve>* curve, Arr<Atom>* atoms) const {
    A_NOT_BUILT("FamilyInstance::getEffectiveSegInPlane_");
    return InsertableInst::getEffectiveSegInPlane_(ref, plane, viewId, line, arc, curve, atoms);
}
