// Switches an instance between a work plane and its level without moving it.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/PlacementAdjustments.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"

namespace {

// A plane on the level, or on the host's face above or below the instance. If there is no face there, a free plane
// through the instance. Null if the face can't define a plane.
Owner<PlaneRef> makePlaneBelow(const FamilyInstance& instance, const Element& ground) {
    if (const auto* level = asKindOf<Level>(&ground))
        return newOnDatumPlaneRef(level);
    const Trf& trf = instance.getTrf();
    XYZ point, normal;
    Owner<Pick> pick;
    if (!intersectHostWithRay(&ground, GLine::unbounded(trf.getOrigin(), trf.getZ()), &point, &normal, &pick))
        return Owner<PlaneRef>(new DummyPlaneRef(trf));
    // The pick has to belong to the ground itself. If it is on another element the result is null,
    // and moveToWorkPlane fails before it has changed the instance.
    GeomRef face;
    return pick && pick->getElemId() == ground.getId() && ground.convertPickToGeomRef(*pick, &face)
               ? newGeomOnPlaneRef(face)
               : Owner<PlaneRef>();
}

// The level or floor that the instance will be placed on, and the level it belongs to.
const Element* getGroundOfWorkPlane(const FamilyInstance& instance, ElementId* levelId) {
    // With a point-on-face driver, the ground is the element that owns the face and not the work
    // plane. levelId is written on success alone.
    const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
    const ElementId id = driver ? driver->getGeomRef().getElementId() : instance.getWorkPlaneRefId();
    const Element* ground = instance.getDocument()->getElement(id);
    if (!asKindOf<Level>(ground) && !asKindOf<CeilingAndFloor>(ground))
        return nullptr;
    *levelId = asKindOf<Level>(ground) ? id : ground->getAssocLevelId();
    return ground;
}

}  // namespace

Err FamilyInstance::updateForWorkPlaneBasedChange(ADocument* doc, bool workPlaneBased) {
    if (workPlaneBased == m_workPlaneBased)
        return A_WARNED(Err_Failure, workPlaneBased ? "Instance already wp-based" : "Instance already non-wp-based");
    return workPlaneBased ? moveToWorkPlane(doc) : moveToLevel();
}

Err FamilyInstance::moveToWorkPlane(ADocument* doc) {
    // A part takes its position from its component, as computeSubInstanceTrf shows, so there is
    // nothing to convert.
    if (m_superInstanceId.isValid())
        return Err_Success;
    const ElementId hostId = getFreeFamilyHostId(), levelId = getAssocLevelId();
    const Element* ground = doc->getElement(hostId.isValid() ? hostId : levelId);
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    Owner<PlaneRef> below = ground && family ? makePlaneBelow(*this, *ground) : Owner<PlaneRef>();
    if (!below)
        return Err_Failure;
    Owner<SketchPlane> candidate(new SketchPlane(doc, std::move(below), ElementId()));
    const ElementId planeId = chooseSketchPlane(doc, 1, ElementId(), candidate, true, this);
    if (!planeId.isValid())
        return A_WARNED(Err_Failure, "Could not create a sketch plane");
    // The point and direction are read while the old placement is still set, because the
    // conversion to model coordinates depends on it. Once the new plane is set, the setters
    // convert them into its frame. Read after the switch, the old numbers would be taken as
    // coordinates in the new plane, and the instance would jump.
    const XYZ origin = getPlacedPoint(*this);
    XYZ direction;
    getRefDir(&direction);
    setAssocLevelId(ElementId());
    setScheduleOnlyLevelId(levelId);
    setWorkPlaneBasedInst(true);
    setFreeFamilyHostId(planeId);
    setInstanceOrigin(origin);
    setRefDir(direction);
    markAtomTouched(AtomType::InstanceTransform);
    return Err_Success;
}

Err FamilyInstance::moveToLevel() {
    if (const Family* own = getFamInstFamily(); getFamInstCurveDriver() || (own && own->isCurveBased())) {
        // its position is defined by its curve
        setWorkPlaneBasedInst(false);
        markAtomTouched(AtomType::InstanceTransform);
        return Err_Success;
    }
    ElementId levelId;
    const Element* ground = getGroundOfWorkPlane(*this, &levelId);
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!ground || !family)
        return Err_Failure;
    InstanceAxes axes;
    // What depends on the work plane is read from here on, before setWorkPlaneBasedInst(false)
    // makes the getters treat the stored numbers differently.
    getInstanceOrigin(&axes.origin);
    XYZ direction;
    getRefDir(&direction);
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    axes.z = workPlane.getZ();
    axes.x = m_flippedX ? -direction : direction;
    // y is taken from the unflipped direction, as in OwnPlacement::compute, so the x flip does not
    // reverse it too.
    axes.y = flippedY() ? vecCross(direction, axes.z) : vecCross(axes.z, direction);

    setWorkPlaneBasedInst(false);
    setFreeFamilyHostId(ground->getId());
    setAssocLevelId(levelId);
    XYZ stored = axes.origin;
    if (const auto* level = asKindOf<Level>(ground)) {
        stored.z -= level->getElevation();
    } else if (family->isElevationFixed()) {
        stored.z = family->getFixedElevation();
    } else {
        // The adjustment starts from a height of 0, so the z that it leaves is the share of the
        // level and host. With a model height of 12 and a share of 10, 2 is stored. placeFreely
        // later runs the same adjustment on the stored height, which leads back to 12.
        axes.origin.z = 0.0;
        adjustOriginToLevelAndHost(this, isMirrored(), false, &axes);
        stored.z -= axes.origin.z;
    }
    preTouch();
    // The height is already relative to the ground, so it is written directly. setInstanceOrigin
    // without raw would subtract the ground a second time.
    m_instOrigin = stored;
    if (touchesAtomInstanceParamsOnOriginChange())
        touchPlacement();
    setRefDir(direction);
    setZAxis(axes.z);  // it may be tilted or upside down
    markAtomTouched(AtomType::InstanceTransform);
    return Err_Success;
}
