// The driving curve of an instance.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/TrimExtendAdapter.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Trussel/DLLAccess_Trussel.h"

// Manages the driver that an instance owns, and derives from it the instance's curve, its kind of
// column and its trim and extend adapter. Every replacement ends in the Owner overload of
// acquireCurveDriver, which ties the new driver to the instance; the other overloads wrap a raw
// pointer and forward. The queries read that driver through typed getters that give null for
// another class. A column without a driver gets a vertical line between its two levels instead.
void FamilyInstance::acquireCurveDriver(Owner<CurveDriver>* driver) {
    if ((!driver || !*driver) && !m_pCurveDriver)
        return;
    preTouch();
    // A caller may pass the member itself, when the driver is already in place. Then nothing is
    // moved and just the ties are renewed.
    if (driver != &m_pCurveDriver)
        m_pCurveDriver.reset(driver ? driver->release() : nullptr);
    tieCurveDriver();
}

// Sets the instance as owner of the driver and its embedded objects.
void FamilyInstance::tieCurveDriver() {
    if (!m_pCurveDriver)
        return;
    // The driver and its attachment data each keep their own link to the element, so both must be
    // set whenever the driver changes.
    m_pCurveDriver->setElement_(this);
    if (StructCurveDriverBase* driver = getStructCurveDriverBaseForWrite())
        driver->attachmentDataPtrFW()->setElement_(this);
}

// Takes ownership of the driver. Null removes the current one.
void FamilyInstance::acquireCurveDriver(CurveDriver* driver) {
    Owner<CurveDriver> owner(driver);
    acquireCurveDriver(&owner);
}

// The warning doesn't stop the call: an existing driver is still replaced. Null clears it.
void FamilyInstance::addOrClearStructColumnCurveDriver(StructColumnCurveDriver* driver) {
    if (driver && m_pCurveDriver)
        A_WARN("Family Instance already has a curve driver");
    acquireCurveDriver(driver);
}

// Defines the reading and the writing getter for one driver class. Both give null if the instance
// has no driver or one of another class.
#define A_DRIVER_ACCESS(Class)                                                                    \
    const Class* FamilyInstance::get##Class() const { return asKindOf<Class>(getCurveDriver()); } \
    Class* FamilyInstance::get##Class##ForWrite() { return asKindOf<Class>(getCurveDriverForWrite()); }
A_DRIVER_ACCESS(FamInstCurveDriver)
A_DRIVER_ACCESS(GenFamInstCurveDriver)
A_DRIVER_ACCESS(StructCurveDriverBase)
A_DRIVER_ACCESS(StructColumnCurveDriver)

GCurve* FamilyInstance::getCurve(Owner<GCurve>& curve) const {
    // The caller's owner receives a copy, and the returned pointer is valid as long as that owner
    // keeps it. A driver without a curve gives null; the levels aren't tried.
    if (m_pCurveDriver) {
        if (!m_pCurveDriver->getCurve())
            return nullptr;
        curve = m_pCurveDriver->getCurve()->copy();
        return curve.get();
    }
    if (getStructType() != StructuralType::Column)
        return nullptr;
    double heights[2] = {0.0, 0.0};
    Arr<ElementId> levels;
    getRefIds(&levels);
    if (levels.size() == 2) {
        const Level* between[2];
        for (int end = 0; end < 2; ++end)
            between[end] = getDocument()->getElementAs<Level>(levels[end]);
        // If one level is missing, the end takes the height of the other, so with a base at 3 and
        // no top level both start from 3 before the offsets are added.
        for (int end = 0; end < 2; ++end)
            if (const Level* level = between[end] ? between[end] : between[1 - end])
                heights[end] = level->getElevation();
        for (int end = 0; end < 2; ++end) {
            const Owner<ParameterValue> offset =
                getParameterValue(end == 0 ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM);
            heights[end] += offset && offset->isDouble() ? offset->asDouble() : -1.0;
        }
    }
    if (heights[0] > heights[1])
        std::swap(heights[0], heights[1]);  // the levels may be in either order
    // Only x and y come from the origin; the heights come from the levels and offsets.
    XYZ origin;
    getInstanceOrigin(&origin, true);
    curve.reset(new GLine(XYZ(origin.x, origin.y, heights[0]), XYZ(origin.x, origin.y, heights[1])));
    return curve.get();
}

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
// The vertical test is also false for an instance without a column driver, so its negation alone
// would call such an instance slanted.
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
    // Structural members are handled by Trussel, with or without a driver. Others need a driver,
    // and without one the result is null.
    if (getStructType() != StructuralType::NonStructural)
        return DLLAccess_Trussel::getInstance().createTrimExtendAdapter(this);
    return m_pCurveDriver ? new CurveDrivenElementTrimExtendAdapter(this) : nullptr;
}

TrimExtendAdapter* FamilyInstance::getTrimExtendAdapterFw_() {
    if (getStructType() != StructuralType::NonStructural)
        return DLLAccess_Trussel::getInstance().createTrimExtendAdapterFw(this);
    return m_pCurveDriver ? new CurveDrivenElementTrimExtendAdapter(this) : nullptr;
}
