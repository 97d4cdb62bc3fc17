// The surfaces at which the layers of a host end around an insert.
#include "Formex/Surface.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::getClosureSurface(Owner<Surface>*, const HostObj*) const {
    notBuilt<void>("FamilyInstance::getClosureSurface");
    return Err_NotApplicable;
}

Err FamilyInstance::getClosureSurfaces(OwnerArr<Surface>*, const HostObj*) const {
    notBuilt<void>("FamilyInstance::getClosureSurfaces");
    return Err_NotApplicable;
}
