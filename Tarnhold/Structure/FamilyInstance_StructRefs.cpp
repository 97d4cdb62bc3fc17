// Structural references and reference levels of instances; what kind of structural member one is.
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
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
    XYZ bottom, top;
    return isSlantedColumn() && getEnds(&bottom, &top) == Err_Success && !vecIsNull(vecCross(top - bottom, {0, 0, 1}));
}

bool FamilyInstance::isInPlaceStructuralFraming() const {
    return notBuilt<bool>("FamilyInstance::isInPlaceStructuralFraming");
}

bool FamilyInstance::isTrussMember(bool* flag) const {
    return m_oFamInstUserData && m_oFamInstUserData->isTrussMember(this, flag);
}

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
