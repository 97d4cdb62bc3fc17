// How sections and cut 3D views show an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

GRep* FamilyInstance::generateCutGRep(const DBView*, const GenericCutterBase*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generateCutGRep");
}

GRep* FamilyInstance::generateSectionGRep(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generateSectionGRep");
}

GRep* FamilyInstance::generateSectionGRepInternal(const DBView*, bool*, bool) {
    return notBuilt<GRep*>("FamilyInstance::generateSectionGRepInternal");
}
