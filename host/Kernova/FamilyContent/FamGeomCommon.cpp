#define A_SOURCE "Kernova\\FamGeomCommon"
#include "Kernova/FamilyContent/FamGeomCommon.h"

#include "Ostrel/NotBuilt.h"
#include "Pictal/GRep.h"

Err FamGeomCommon::generateGRep(const Element*, const DBView*, const FamElemVisibility&, bool, Owner<GRep>*,
                                bool* visible) {
    *visible = true;
    return notBuilt<Err>("FamGeomCommon::generateGRep");
}
