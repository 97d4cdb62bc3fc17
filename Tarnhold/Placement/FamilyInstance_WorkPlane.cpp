// The plane or the face that the instance stands on.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

namespace {
const DbgWarnSuppressKeyAccess s_noSketchPlane("noSPinWPBinstance");
}

// ---- On a work plane or not ------------------------------------------------------------------------------------

void FamilyInstance::setWorkPlaneBasedInst(bool workPlaneBased) {
    if (workPlaneBased && m_superInstanceId.isValid()) {
        A_WARN("Refusing to make sub-instance WP-based");
        return;
    }
    if (workPlaneBased == m_workPlaneBased)
        return;
    store(&FamilyInstance::m_workPlaneBased, workPlaneBased);
    if (!workPlaneBased)
        unsetPointOnFaceDriver();
}

// Detail components lie on the work plane inside a model family.
bool FamilyInstance::shouldNextOneBeWorkPlaneBasedInst(const FamilyBase* family) {
    if (family->isWorkPlaneBased())
        return true;
    if (family->getFamilyCategoryId() != OST_DetailComponents || family->isCurveBased())
        return false;
    if (!family->is2d() || !family->isModel())
        A_WARN_SEVERITY(5, "Expected Detail Family to be 2d model.");
    const ADocument* doc = family->Element::getADocument();
    const FamilyBase* owner = doc ? doc->getOwnerFamilyBase() : nullptr;
    return owner && !owner->is2d();
}

bool FamilyInstance::isFaceBasedInst() const {
    const Family* family = m_workPlaneBased ? getFamInstFamily() : nullptr;
    return family && family->hasGenericHost();
}

FaceBasedHostNormal::Enum FamilyInstance::getFaceBasedHostNormalInst() const {
    const FamilySymbol* type = getComputedSymbol();
    return type ? type->getFaceBasedHostNormal() : FaceBasedHostNormal::Default;
}

void FamilyInstance::getPlacementNormal(XYZOut normal) const {
    if (!m_workPlaneBased) {
        getZAxis(normal);
        return;
    }
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    normal = workPlane.getZ();
}

// ---- Which plane -----------------------------------------------------------------------------------------------

ElementId FamilyInstance::getSketchPlaneIdAny() const {
    const ADocument* doc = Element::getADocument();
    const ElementId hostId = getFreeFamilyHostId();
    const bool standsOnPlane = doc && doc->getElementAs<SketchPlane>(hostId);
    if (standsOnPlane && m_assocSketchPlaneId.isValid())
        A_WARN("Multiple sketch planes detected for family instance.");
    return standsOnPlane ? hostId : m_assocSketchPlaneId;
}

ElementId FamilyInstance::getWorkPlaneRefId(bool* isLevel) const {
    if (isLevel)
        *isLevel = false;
    if (!m_workPlaneBased) {
        A_WARN("Not workplane-based");
        return ElementId();
    }
    if (m_oPOFDriver)
        return m_oPOFDriver->getGeomRef().getElementId();
    const ElementId planeId = getSketchPlaneIdAny();
    if (!planeId.isValid()) {
        if (!isTransient())
            dbgWarn(__LINE__, A_SOURCE, "No sketch plane id in WPB instance", "", "", 8, s_noSketchPlane.getKey());
        return ElementId();
    }
    const SketchPlane* plane = Element::getADocument()->getElementAs<SketchPlane>(planeId);
    if (!plane) {
        A_WARN("No SketchPlane");
        return ElementId();
    }
    if (isLevel)
        *isLevel = asKindOf<Level>(plane->getRefElem_()) != nullptr;
    return plane->getRefElemId_();
}

// ---- The plane of a curve-driven instance ----------------------------------------------------------------------

bool FamilyInstance::shouldHaveAssocSketchPlane() const {
    const StructuralType::Enum type = getStructType();
    if (type == StructuralType::Beam || type == StructuralType::Brace)
        return type == StructuralType::Beam;
    return getGenFamInstCurveDriver() && !getStructColumnCurveDriver();
}

bool FamilyInstance::hasComputedSketchPlane() const {
    const StructCurveDriverBase* driver = getStructCurveDriverBase();
    return driver && driver->hasComputedSketchPlane(this);
}

void FamilyInstance::setAssocSketchPlaneId(ElementId id, bool markAtom) {
    if (id.isValid() && !shouldHaveAssocSketchPlane()) {
        A_WARN("Trying to set assoc plane id in non-curve-driven instance");
        return;
    }
    if (id == m_assocSketchPlaneId)
        return;
    store(&FamilyInstance::m_assocSketchPlaneId, id);
    if (markAtom)
        markAtomTouched(AtomType::CurveSketchPlane);
}

Err FamilyInstance::getSketchPlaneParams(XYZOut origin, XYZOut normal) const {
    const char* trouble = nullptr;
    const SketchPlane* plane = nullptr;
    if (!shouldHaveAssocSketchPlane())
        trouble = "Trying to get SketchPlaneParams of a family that is not Curve Driven";
    else if (hasComputedSketchPlane())
        trouble = "Attempting to get SketchPlaneParams of an instance that doesn't have a real SketchPlane";
    else if (!(plane = Element::getADocument()->getElementAs<SketchPlane>(m_assocSketchPlaneId)))
        trouble = "Sketch plane does not exist in getSketchPlaneParams";
    if (trouble) {
        A_WARN(trouble);
        return Err_NotApplicable;
    }
    XYZ point, direction;
    plane->getOriginFromPlaneRef(&point);
    plane->getNormFromPlaneRef(&direction);
    if (origin)
        origin = point;
    if (normal)
        normal = getStructType() == StructuralType::Beam && direction.z < 0.0 ? -direction : direction;
    return Err_Success;
}

// ---- On a face -------------------------------------------------------------------------------------------------

Err FamilyInstance::setPointOnFaceDriver(Owner<PointOnFaceDriver>& driver) {
    if (!m_workPlaneBased) {
        A_WARN("Attempting to set PointOnFaceDriver in a non-WPB instance");
        return Err_Failure;
    }
    preTouch();
    m_oPOFDriver.reset(driver.release());
    if (m_oPOFDriver)
        setFreeFamilyHostId(ElementId());
    touchPlacement();
    return Err_Success;
}

void FamilyInstance::unsetPointOnFaceDriver() {
    preTouch();
    m_oPOFDriver.reset();
}

PointOnFaceDriver* FamilyInstance::getPointOnFaceDriverForWrite() {
    preTouch();
    return m_oPOFDriver.get();
}

bool FamilyInstance::shouldBeWorkPlaneBasedInst() const {
    return notBuilt<bool>("FamilyInstance::shouldBeWorkPlaneBasedInst");
}

void FamilyInstance::setWorkPlaneId(ADocument*, ElementId) { notBuilt<void>("FamilyInstance::setWorkPlaneId"); }

ElementId FamilyInstance::getBetterSketchPlaneForWPBInstance(ADocument*, ElementId sketchPlaneId) {
    return sketchPlaneId;
}

void FamilyInstance::detachFromWorkPlane(bool) { notBuilt<void>("FamilyInstance::detachFromWorkPlane"); }

bool FamilyInstance::canFlipWorkPlane() const { return notBuilt<bool>("FamilyInstance::canFlipWorkPlane"); }

const GeomRef* FamilyInstance::getPlacementGeomRef() const {
    return notBuilt<const GeomRef*>("FamilyInstance::getPlacementGeomRef");
}

Owner<Pick> FamilyInstance::getPlacementPick() const {
    return notBuilt<Owner<Pick>>("FamilyInstance::getPlacementPick");
}

Err FamilyInstance::getViewPlane(ViewType::Enum, Plane*) const {
    notBuilt<void>("FamilyInstance::getViewPlane");
    return Err_NotApplicable;
}

ElementId FamilyInstance::getBetterSketchPlaneForWPBInstance(ADocument*, const SketchPlane* plane) {
    return plane ? plane->getId() : ElementId();
}
