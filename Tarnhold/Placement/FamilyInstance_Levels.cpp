// The level of an instance and its height above it.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Matrix.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

double getLevelElevation(const FamilyInstance& instance) {
    const Level* level = instance.getAssocLevel();
    return level ? level->getElevation() : 0.0;
}

// The driver of a line-based component; null for framing and columns.
const GenFamInstCurveDriver* getLineDriver(const FamilyInstance& instance) {
    return instance.getFamInstCurveDriver() ? nullptr : instance.getGenFamInstCurveDriver();
}

// Whether the height is stored in the origin instead of the elevation.
bool keepsHeightInOrigin(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    return type && type->isStandAlone() && instance.getStructType() != StructuralType::Beam;
}

// Between a move and the next regeneration, a component is detached from its work plane, with its origin in model
// coordinates.
bool isDetached(const FamilyInstance& instance) {
    return instance.isWorkPlaneBasedInst() && !instance.isWorkPlaneBasedAttached();
}

// The height of a detached component above its work plane, and the direction in which it is measured.
double getDetachedHeight(const FamilyInstance& instance, XYZ* up) {
    Trf plane;
    XYZ origin;
    instance.getWorkPlaneTrf(plane);
    instance.getInstanceOrigin(&origin, true);
    *up = isVerticalInstance(&instance) ? XYZ(0, 0, 1) : plane.getZ();
    const double slope = vecDot(*up, plane.getZ());
    return std::fabs(slope) < kVecTolerance ? 0.0 : vecDot(origin - plane.getOrigin(), plane.getZ()) / slope;
}

}  // namespace

ElementId FamilyInstance::getSketchPlaneAssocLevelId() const {
    const ADocument* doc = getDocument();
    const auto* plane = doc ? doc->getElementAs<SketchPlane>(m_assocSketchPlaneId) : nullptr;
    const Element* reference = plane ? plane->getRefElem_() : nullptr;
    if (!reference)
        return ElementId();
    return asKindOf<Level>(reference) ? reference->getId() : reference->getAssocLevelId();
}

// ---- Elevation ---------------------------------------------------------------------------------------------------
// The elevation of an insert on a wall face isn't stored, but follows from its position on the face.

double FamilyInstance::getElevation() const {
    if (!isFreeFormWall(getHostElem()))
        return m_elevation;
    const InplaceInsertionHelper* place = getPlaceInShape(*this);
    if (!place)
        return A_WARNED(0.0, "InplaceInsertionHelper not initialized");
    XYZ origin, normal;
    if (place->getInstanceOriginAndNormal(getHostElem(), &origin, &normal))
        return m_elevation;
    return origin.z - getLevelElevation(*this);
}

void FamilyInstance::setElevation(double elevation) {
    if (!isFreeFormWall(getHostElem()))
        return store<double>(&FamilyInstance::m_elevation, elevation);
    if (m_superInstanceId.isValid())
        return;  // it moves with its component
    if (!m_pInplaceInsertionHelper) {
        A_WARN("InplaceInsertionHelper not initialized");
        return;
    }
    // If the new height is above or below the host's face, the insert stays where it is.
    const Element* host = getHostElem();
    InplaceInsertionHelper moved = *m_pInplaceInsertionHelper;
    XYZ origin, normal, placement;
    if (moved.getInstanceOriginAndNormal(host, &origin, &normal, &placement))
        return;
    const XYZ rise(0, 0, getLevelElevation(*this) + elevation - origin.z);
    makeDirHorizontalForWallInsert(host, &normal);
    const XYZ target = origin + rise, insertPoint = placement + rise;
    moved.setTargetRays(&target, &normal, &insertPoint);
    if (moved.computeInsertLocationFromRays(host, false))
        return;
    preTouch();
    *m_pInplaceInsertionHelper = moved;
    m_instOrigin = target;
    if (touchesAtomInstanceParamsOnOriginChange())
        touchPlacement();
}

double FamilyInstance::getHeightAboveLevel() const {
    const FamilySymbol* type = getAnyFamilySymbol();  // the computed type of a former state may be gone
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(0.0, "No family");
    if (const GenFamInstCurveDriver* driver = getLineDriver(*this))
        return driver->isOffsetVariable(this) ? getElevation() : family->getFixedElevation();
    if (type->isStandAlone() && family->isElevationFixed())
        return family->getFixedElevation();
    if (!keepsHeightInOrigin(*this))
        return getElevation();
    XYZ up;
    return isDetached(*this) ? getDetachedHeight(*this, &up) : m_instOrigin.z;
}

void FamilyInstance::setHeightAboveLevel(double height) {
    if (refuseIfPart(*this))
        return;
    if (const GenFamInstCurveDriver* driver = getLineDriver(*this)) {
        if (driver->isOffsetVariable(this))
            setElevation(height);
        return;
    }
    if (!keepsHeightInOrigin(*this)) {
        if (height != getElevation())
            markAtomTouched(AtomType::Elevation);
        setElevation(height);
        return;
    }
    const Family* family = getComputedSymbol()->getSymbolFamily();
    if (family && family->isElevationFixed())
        return;
    preTouch();
    if (isDetached(*this)) {
        XYZ up;
        const double former = getDetachedHeight(*this, &up);
        m_instOrigin = m_instOrigin + (height - former) * up;
    } else {
        m_instOrigin.z = height;
    }
    if (touchesAtomInstanceParamsOnOriginChange())
        touchPlacement();
}

bool FamilyInstance::canMoveElevation() const {
    const Family* family = getComputedSymbol() ? getComputedSymbol()->getSymbolFamily() : nullptr;
    if (!family || family->isElevationFixed())
        return false;
    if (!family->isInPlaceForAPI_())
        return true;
    Matrix forbidden;
    getMoveRestrictionBasis(&forbidden);
    const XYZ up(0, 0, 1);
    return vecAlmostEqual(projectPerpToBasis(forbidden, up), up);
}

Err FamilyInstance::getWPBDefaultElevation(double* elevation) const {
    if (elevation)
        *elevation = 0.0;
    const FamilySymbol* type = getComputedSymbol();
    if (!m_workPlaneBased || !type)
        return A_WARNED(Err_Failure,
                        m_workPlaneBased ? "No symbol" : "getWPBDefaultElevation called for non-WPB instance");
    if (elevation)
        *elevation = type->getDefaultElevation();
    return Err_Success;
}
