// Structural references and reference levels of instances; what kind of structural member one is.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::addStructRef(ElementId, int) { notBuilt<void>("FamilyInstance::addStructRef"); }

ElementId FamilyInstance::getStructRef(int) const { return notBuilt<ElementId>("FamilyInstance::getStructRef"); }

Err FamilyInstance::structRefContains(ElementId, int*) const {
    notBuilt<void>("FamilyInstance::structRefContains");
    return Err_NotApplicable;
}

int FamilyInstance::getRigidLinks() const { return notBuilt<int>("FamilyInstance::getRigidLinks"); }

void FamilyInstance::setRigidLinks(int, bool) { notBuilt<void>("FamilyInstance::setRigidLinks"); }

bool FamilyInstance::isSlantedColumnThatIsActuallySlanted() const {
    return notBuilt<bool>("FamilyInstance::isSlantedColumnThatIsActuallySlanted");
}

bool FamilyInstance::isInPlaceStructuralFraming() const {
    return notBuilt<bool>("FamilyInstance::isInPlaceStructuralFraming");
}

bool FamilyInstance::isTrussMember(bool*) const { return notBuilt<bool>("FamilyInstance::isTrussMember"); }

bool FamilyInstance::isJoistSystemBeam(bool*) const { return notBuilt<bool>("FamilyInstance::isJoistSystemBeam"); }

ElementId FamilyInstance::getRefLevelAttachment(int) const {
    return notBuilt<ElementId>("FamilyInstance::getRefLevelAttachment");
}

double FamilyInstance::getRefLevelOffset(int) const { return notBuilt<double>("FamilyInstance::getRefLevelOffset"); }

void FamilyInstance::setTopBottomAttachment(ElementId, FamInstBaseOrTop::Enum) {
    notBuilt<void>("FamilyInstance::setTopBottomAttachment");
}

void FamilyInstance::getBeamsDrivingSlantedColumn(Arr<ElementId>*) const {
    notBuilt<void>("FamilyInstance::getBeamsDrivingSlantedColumn");
}
