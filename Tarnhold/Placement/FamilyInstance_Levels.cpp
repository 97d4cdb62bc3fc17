// The level of an instance and its height above it.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

ElementId FamilyInstance::getSketchPlaneAssocLevelId() const {
    return notBuilt<ElementId>("FamilyInstance::getSketchPlaneAssocLevelId");
}

double FamilyInstance::getElevation() const { return m_elevation; }

void FamilyInstance::setElevation(double) { notBuilt<void>("FamilyInstance::setElevation"); }

double FamilyInstance::getHeightAboveLevel() const { return notBuilt<double>("FamilyInstance::getHeightAboveLevel"); }

void FamilyInstance::setHeightAboveLevel(double) { notBuilt<void>("FamilyInstance::setHeightAboveLevel"); }

bool FamilyInstance::canMoveElevation() const { return notBuilt<bool>("FamilyInstance::canMoveElevation"); }

Err FamilyInstance::getWPBDefaultElevation(double*) const {
    notBuilt<void>("FamilyInstance::getWPBDefaultElevation");
    return Err_NotApplicable;
}
