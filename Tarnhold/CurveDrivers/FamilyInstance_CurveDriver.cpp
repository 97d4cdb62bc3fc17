// The curve that the instance was placed along.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/TrimExtendAdapter.h"
#include "Ostrel/DbgWarn.h"
#include "Trussel/DLLAccess_Trussel.h"

void FamilyInstance::acquireCurveDriver(Owner<CurveDriver>* driver) {
    if ((!driver || !*driver) && !m_pCurveDriver)
        return;
    preTouch();
    if (driver != &m_pCurveDriver)
        m_pCurveDriver.reset(driver ? driver->release() : nullptr);
    if (m_pCurveDriver)
        m_pCurveDriver->setElement_(this);
}

void FamilyInstance::acquireCurveDriver(CurveDriver* driver) {
    Owner<CurveDriver> owner(driver);
    acquireCurveDriver(&owner);
}

void FamilyInstance::addOrClearStructColumnCurveDriver(StructColumnCurveDriver* driver) {
    if (driver && m_pCurveDriver)
        A_WARN("Family Instance already has a curve driver");
    acquireCurveDriver(driver);
}

#define A_DRIVER_ACCESS(Class)                                                                    \
    const Class* FamilyInstance::get##Class() const { return asKindOf<Class>(getCurveDriver()); } \
    Class* FamilyInstance::get##Class##ForWrite() { return asKindOf<Class>(getCurveDriverForWrite()); }
A_DRIVER_ACCESS(FamInstCurveDriver)
A_DRIVER_ACCESS(GenFamInstCurveDriver)
A_DRIVER_ACCESS(StructCurveDriverBase)
A_DRIVER_ACCESS(StructColumnCurveDriver)

// ---- Columns ---------------------------------------------------------------------------------------------------

namespace {
bool isColumnOfType(const FamilyInstance& instance, SlantedOrVericalColumnType::Enum type) {
    const StructColumnCurveDriver* driver = instance.getStructColumnCurveDriver();
    return driver && driver->getColumnType() == type;
}
}  // namespace

bool FamilyInstance::isCurveDrivenColumnVertical() const {
    return isColumnOfType(*this, SlantedOrVericalColumnType::CT_Vertical);
}
bool FamilyInstance::isCurveDrivenColumnSlanted() const {
    return isCurveDrivenColumn() && !isCurveDrivenColumnVertical();
}
bool FamilyInstance::isCurveDrivenColumnAngleDriven() const {
    return isColumnOfType(*this, SlantedOrVericalColumnType::CT_AngleDriven);
}
bool FamilyInstance::isCurveDrivenColumnEndPointDriven() const {
    return isColumnOfType(*this, SlantedOrVericalColumnType::CT_EndPointDriven);
}

// ---- Trim and extend -------------------------------------------------------------------------------------------

TrimExtendAdapter* FamilyInstance::getTrimExtendAdapter_() const {
    if (getStructType() != StructuralType::NonStructural)
        return DLLAccess_Trussel::getInstance()->createTrimExtendAdapter(this);
    return m_pCurveDriver ? new CurveDrivenElementTrimExtendAdapter(this) : nullptr;
}

TrimExtendAdapter* FamilyInstance::getTrimExtendAdapterFw_() {
    if (getStructType() != StructuralType::NonStructural)
        return DLLAccess_Trussel::getInstance()->createTrimExtendAdapterFw(this);
    return m_pCurveDriver ? new CurveDrivenElementTrimExtendAdapter(this) : nullptr;
}
