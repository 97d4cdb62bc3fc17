// The curve and the profile of an instance that is swept along a line.
#include "CurveDrivers/SweptProfile.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::getDrivingCurveAndProfilePolycurve(Owner<GCurve>&, Owner<GPolyCurve>&, double*,
                                                        ViewDetailLevel::Enum, bool, bool, bool,
                                                        ProfilePosOnCurveDriver::Enum) const {
    return notBuilt<bool>("FamilyInstance::getDrivingCurveAndProfilePolycurve");
}

bool FamilyInstance::hasSweptProfile() const { return notBuilt<bool>("FamilyInstance::hasSweptProfile"); }

Owner<SweptProfile> FamilyInstance::getSweptProfile() const {
    return notBuilt<Owner<SweptProfile>>("FamilyInstance::getSweptProfile");
}

bool FamilyInstance::sameProfilePolycurves(const GPolyCurve*, const GPolyCurve*, double) {
    return notBuilt<bool>("FamilyInstance::sameProfilePolycurves");
}
