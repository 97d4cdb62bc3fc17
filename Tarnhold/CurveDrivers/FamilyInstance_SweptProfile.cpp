// The curve and the profile of an instance that is swept along a line.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::getDrivingCurveAndProfilePolycurve(Owner<GCurve>*, Owner<GPolyCurve>*, double*, double*) const {
    return notBuilt<bool>("FamilyInstance::getDrivingCurveAndProfilePolycurve");
}

bool FamilyInstance::hasSweptProfile() const { return notBuilt<bool>("FamilyInstance::hasSweptProfile"); }
