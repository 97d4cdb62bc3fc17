// Where a drag leads: along a line, on a surface, or wherever the instance's own rules say.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

Err give(const XYZ& direction, double* out) {
    std::copy_n(direction.data(), 3, out);
    return Err_Success;
}

const GLine* getLine(const CurveDriver* driver) { return driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr; }

// The middle of the type's box; where the type is empty, of a box about its origin.
XYZ getRotationCentre(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    XYZ low, high;
    return instance.getTrf().mapPoint(type && type->getBBox(&low, &high) ? 0.5 * (low + high) : XYZ());
}

}  // namespace

Err FamilyInstanceMoveHelper::getElementMoveDir(const Pick* pick, double* direction, bool* isDoor) const {
    const bool isWhole = pick && pick->isElement();
    if (const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver(); driver && isWhole) {
        const GLine* line = getLine(driver);
        if (!line)
            return Err_NotApplicable;
        XYZ along = line->getDirection();
        if (m_instance->hasComputedSketchPlane())
            along.z = 0.0;
        const XYZ across = vecCross({0, 0, 1}, along);
        if (vecLength(across) > 1e-9)
            return give(across, direction);
    }
    const FamilySymbol* type = m_instance->getComputedSymbol();
    if (!isWhole || !type || type->isStandAlone())
        return Err_NotApplicable;
    if (isDoor)
        *isDoor = m_instance->getCategoryId() == OST_Doors && !isCurtainPanel(m_instance);
    const auto* wall = asKindOf<const VWall>(m_instance->getHost());
    const auto* line = wall ? asKindOf<const GLine>(wall->getCurve_()) : nullptr;
    return line && m_instance->canMoveElevation() ? give(line->getDirection(), direction) : Err_NotApplicable;
}

Err FamilyInstanceMoveHelper::getActualMoveDir(const Pick* pick, double* direction) const {
    if (!pick)
        return Err_NotApplicable;
    const StructColumnCurveDriver* column = m_instance->getStructColumnCurveDriver();
    if (column && pick->numElements() == 1 && pick->getElemId() == m_instance->getId() && pick->numTags() == 1 &&
        (pick->getTag() == column->getDragCtrlTag(0) || pick->getTag() == column->getDragCtrlTag(1)))
        return give({0, 0, 1}, direction);
    const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
    int index = -1;
    if (driver && driver->isDriverPick(m_instance, *pick, &index) && index < 2 && getLine(driver))
        return give(getLine(driver)->getDirection(), direction);
    if (isHandlePick(m_instance, *pick, &index)) {
        Plane plane;
        return m_instance->getHandlePosition(index, &plane, nullptr, nullptr, nullptr) ? Err_NotApplicable
                                                                                       : give(plane.getNorm(), direction);
    }
    GeomRef ref;
    if (isGeomRefHandlePick(m_instance, *pick, &ref)) {
        XYZ along;
        if (!FamGeomRefHandles::evalGeomRefHandle(m_instance->Element::getADocument(), ref, &along))
            return give(along, direction);
        A_WARN("FamGeomRefHandles::evalGeomRefHandle failed");
        return Err_NotApplicable;
    }
    const Family* family = m_instance->getFamInstFamily();
    const HostObj* host = m_instance->getHost();
    if (host && family && family->isElevationFixed()) {
        const auto* wall = asKindOf<const VWall>(host);
        if (const auto* line = wall ? asKindOf<const GLine>(wall->getCurve_()) : nullptr)
            return give(line->getDirection(), direction);
        if (!wall)
            A_WARN("unhandled host");
    }
    return InstanceMoveHelper::getActualMoveDir(pick, direction);
}

// In a round wall an insert slides on the wall's own cylinder.
bool FamilyInstanceMoveHelper::getMoveConstraintGeometry(const Pick*, Owner<AObject>* geometry, double* centre,
                                                         bool* centreSet) const {
    const auto* wall = asKindOf<const ArcWall>(m_instance->getHost());
    const GArc* circle = wall ? wall->getCircle() : nullptr;
    if (!circle)
        return false;
    XYZ x, y, normal, middle;
    circle->getVecs(&x, &y, &normal, &middle);
    *geometry = Owner<AObject>(new Cylinder(middle, x, y, normal, circle->getRadius()));
    if (centre) {
        give(getRotationCentre(*m_instance), centre);
        *centreSet = true;
    }
    return true;
}
