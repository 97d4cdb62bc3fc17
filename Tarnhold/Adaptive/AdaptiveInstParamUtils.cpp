// Gives an adaptive instance placed by one point a height that is read and written through that
// point. The offset and elevation functions go through findPoint, which asks
// getPlacementPointHostType what carries the point and refuses a request for the other kind. On a
// sketch plane the height is measured along the plane's normal, on a face it is the z distance
// from the instance's level. Setters shift all the points that place the instance by one vector,
// so it moves without changing shape.
#define A_SOURCE "Elem\\Adaptive\\AdaptiveInstParamUtils"
#include "Adaptive/AdaptiveInstParamUtils.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Adaptive/FlexGeomFamRef.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

using InstanceUtils = AdaptiveComponentInstanceUtils;

namespace {

// While this mode is off, getPlacementPointHostType fails, and with it offset, elevation and
// sketch plane id. getDrivingPoint and setValueOfPoint work without it.
DebugModes::DebugMode s_behaveLikeWPB(
    "AdaptiveInstBehaveLikeWPB", 5,
    "Support parameters of schdule only level, offset and elevation for adaptive instance");

// The point that has the offset or elevation.
Err findPoint(const FamilyInstance* instance, bool offset, const char* otherKind, const PointElement** point) {
    bool isOnSketch = false;
    if (AdaptiveInstParamUtils::getPlacementPointHostType(instance, &isOnSketch) != Err_Success)
        return A_WARNED(Err_Failure, "Instance should not have either offset or elevation parameter");
    // A sketch plane goes with an offset, a face with an elevation. Asking for the offset of a
    // point on a face compares false with true and fails. Callers rely on this check when they
    // static_cast the carrier without testing it again.
    if (isOnSketch != offset)
        return A_WARNED(Err_Failure, otherKind);
    *point = InstanceUtils::getAdaptivePlacementPointIfOnlyOne(instance);
    return *point ? Err_Success : A_WARNED(Err_Failure, "Point element is gone");
}

}  // namespace

// Tests the mode and the kind of instance, not the number of points, so true does not promise that
// an offset or elevation can be read.
bool adaptiveInstBehavesLikeWPB(const FamilyInstance* instance) {
    return s_behaveLikeWPB && InstanceUtils::isAdaptiveComponentInstance(instance);
}

PointElement* AdaptiveInstParamUtils::getDrivingPoint(const FamilyInstance* instance) {
    return InstanceUtils::isAdaptiveComponentInstance(instance)
               ? InstanceUtils::getAdaptivePlacementPointIfOnlyOne(instance)
               : nullptr;
}

// Lets the point apply the parameter itself, then measures how far it went. If it goes from z = 0
// to z = 3, a second point at z = 1 ends at z = 4. Err_NotFound means that there is no driving
// point.
Err AdaptiveInstParamUtils::setValueOfPoint(FamilyInstance* instance, ElementId paramId, const ParameterValue* value) {
    PointElement* driving = getDrivingPoint(instance);
    if (!driving)
        return Err_NotFound;
    // Has to be taken before the parameter is set, since the old position can't be recovered
    // afterwards.
    const XYZ before = driving->getPosition();
    // On failure no other point has been moved yet.
    if (const Err err = driving->setParameterValue(paramId, value))
        return err;
    const XYZ way = driving->getPosition() - before;
    // The driving point has already moved; shifting it here would move it twice.
    for (PointElement* point : getPointsThatPlace(instance))
        if (point != driving)
            point->setPosition(point->getPosition() + way);
    return Err_Success;
}

// The count comes from the family, not from the points found in the instance. A null or
// non-adaptive instance gives false silently, a missing family or a failed count gives false with
// a warning.
bool AdaptiveInstParamUtils::hasSinglePlacementPoint(const FamilyInstance* instance) {
    if (!instance || !InstanceUtils::isAdaptiveComponentInstance(instance))
        return false;
    const Family* family = instance->getFamInstFamily();
    int count = 0;
    if (!family || getNumberOfPlacementPoints(family, &count) != Err_Success)
        return A_WARNED(false, family ? "Cannot get number of adaptive points" : "family is gone.");
    return count == 1;
}

Err AdaptiveInstParamUtils::getPlacementPointHostType(const FamilyInstance* instance, bool* isOnSketch) {
    if (!isOnSketch)
        return A_WARNED(Err_Failure, "Bad argument");
    // No warning here, because an instance with several points is an ordinary case. A missing
    // point further down is not.
    if (!s_behaveLikeWPB || !hasSinglePlacementPoint(instance))
        return Err_Failure;
    const PointElement* point = InstanceUtils::getAdaptivePlacementPointIfOnlyOne(instance);
    if (!point)
        return A_WARNED(Err_Failure, "Point element is gone");
    *isOnSketch = asKindOf<PointOnSketchData>(point->getPointElementReference());
    // The flag is written even when the call fails: a point on neither carrier leaves it false, so
    // check the return value first.
    return *isOnSketch || asKindOf<PointOnFaceData>(point->getPointElementReference()) ? Err_Success : Err_Failure;
}

// Null if the parameter is absent, in error, not an element id or an invalid one. The elevation
// code then fails without a warning.
Level* AdaptiveInstParamUtils::getLevel(const FamilyInstance* instance) {
    const Owner<ParameterValue> value = instance->getParameterValue(INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM);
    if (!value || value->getErr() != Err_Success || !value->isElementId() || !value->asElementId().isValid())
        return nullptr;
    return instance->getDocument()->getElementAs<Level>(value->asElementId());
}

// A point on a face gives an invalid id silently; a warning comes only if the point or its carrier
// is missing after the host type was found.
ElementId AdaptiveInstParamUtils::getSketchPlaneId(const FamilyInstance* instance) {
    bool isOnSketch = false;
    if (getPlacementPointHostType(instance, &isOnSketch) != Err_Success || !isOnSketch)
        return ElementId();
    const PointElement* point = InstanceUtils::getAdaptivePlacementPointIfOnlyOne(instance);
    const auto* carrier = point ? asKindOf<PointOnSketchData>(point->getPointElementReference()) : nullptr;
    if (!carrier)
        A_WARN(point ? "Point element should be on a sketch" : "Point element is gone");
    return carrier ? carrier->getSketchPlaneId() : ElementId();
}

// Positive on the side the normal points to. Distances within the tolerance become exactly 0.0, so
// rounding noise does not show up as a tiny offset.
double AdaptiveInstParamUtils::getSignedDistanceToPlane(const Plane& plane, const XYZ& point) {
    const double distance = plane.signedDistance(point);
    return std::abs(distance) <= kVecTolerance ? 0.0 : distance;
}

// ---- Values --------------------------------------------------------------------------------------------------------

namespace {

// Whether the face is a vertical plane, on which a point can be moved up and down.
bool isOnUprightPlane(const PointOnFaceData& carrier) {
    Trf placement;
    const Face* face = carrier.getFace(&placement);
    const auto* surface = face ? asKindOf<const Plane>(face->getSurface()) : nullptr;
    // The mapped normal of an upright plane has no z part: (1, 0, 0) passes, (0, 0, 1) of a level
    // floor does not. Curved faces fail earlier, as their surface is no Plane.
    return surface && std::abs(placement.mapVector(surface->getNorm()).z) < kVecTolerance;
}

}  // namespace

Err AdaptiveInstParamUtils::getOffsetOrElevation(const FamilyInstance* instance, bool offset, double* value,
                                                 bool* isEditable) {
    // One output is enough, so a caller can ask just whether an elevation is editable, which needs
    // no level.
    if (!value && !isEditable)
        return A_WARNED(Err_Failure, "Bad arguments");
    const PointElement* point = nullptr;
    if (const Err err =
            findPoint(instance, offset, "try to get offset while instance has elevation and vice versa.", &point))
        return err;
    if (offset) {
        Plane plane;
        if (!value)
            return Err_Success;
        if (static_cast<const PointOnSketchData*>(point->getPointElementReference())->getPlane(&plane) != Err_Success)
            return A_WARNED(Err_Failure, "Failed to get plane from the sketch.");
        *value = getSignedDistanceToPlane(plane, point->getPosition());
        return Err_Success;
    }
    // With the level at 10 and the point at z = 13 the elevation is 3.
    if (value) {
        const Level* level = getLevel(instance);
        if (!level)
            return Err_Failure;
        *value = point->getPosition().z - level->getElevation();
    }
    if (isEditable)
        *isEditable = isOnUprightPlane(*static_cast<const PointOnFaceData*>(point->getPointElementReference()));
    return Err_Success;
}

// Look up all points before moving the first. The point that carries the axes follows them, together with the points
// hosted on it.
Err AdaptiveInstParamUtils::setOffsetOrElevation(FamilyInstance* instance, bool offset, double value) {
    if (!instance)
        return A_WARNED(Err_Failure, "Bad argument");
    const PointElement* placed = nullptr;
    if (const Err err =
            findPoint(instance, offset, "try to set offset while instance has elevation and vice versa.", &placed))
        return err;
    XYZ shift;
    if (offset) {
        const auto* carrier = static_cast<const PointOnSketchData*>(placed->getPointElementReference());
        Plane plane;
        if (carrier->getPlane(&plane) != Err_Success)
            return A_WARNED(Err_Failure, "Failed to get plane from the sketch.");
        // An unchanged offset ends here: no point is moved and no parameter is marked as touched.
        if (almostEqual(value, carrier->getOffset()))
            return Err_Success;
        // The change is taken from the offset stored in the carrier: from 2 to 5 gives a shift of
        // 3 along the normal.
        shift = (value - carrier->getOffset()) * plane.getNorm();
    } else {
        const Level* level = getLevel(instance);
        if (!level)
            return Err_Failure;
        // With value 3, level at 10 and the point at z = 12 the shift is 1, straight up.
        shift.z = value + level->getElevation() - placed->getPosition().z;
    }
    Arr<ElementId> ids;
    if (const Err err = InstanceUtils::getInstancePointElementRefIdsInHouse(instance, &ids))
        return A_WARNED(err, "Could not find instance points");
    if (ids.empty())
        return A_WARNED(Err_Failure, "Could not find instance points");
    // A missing point ends the call before anything has moved, so the instance is not left half
    // shifted. These ids serve the check alone; the points to move come from getPointsThatPlace.
    for (ElementId id : ids)
        if (!instance->getDocument()->getElementAs<PointElement>(id))
            return A_WARNED(Err_Failure, "Could not find PointElement");
    // Multiplying from the left shifts each point in model directions and keeps its axes. Unlike
    // in setValueOfPoint no point is skipped, because none has moved yet.
    for (PointElement* point : getPointsThatPlace(instance))
        point->setCoordinateSystem(Trf::translation(shift) * point->getCoordinateSystem());
    instance->markAtomTouched(AtomType::Param, offset ? INSTANCE_FREE_HOST_OFFSET_PARAM : INSTANCE_ELEVATION_PARAM);
    return Err_Success;
}
