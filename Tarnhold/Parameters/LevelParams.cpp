// The level of a component and its height above it.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/CarryingFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Loadwise/AnalyticalModel.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/ResourceId.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/Pick.h"
#include "Placement/GroundBelow.h"
#include "Placement/HeightsOnLevels.h"
#include "Placement/StoreyAtFace.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"

#include <cmath>

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;
using End = FamInstBaseOrTop;

// ---- Between two levels ------------------------------------------------------------------------------------------

bool showsLevels(const FamilyInstance& instance) {
    // Dummy columns don't list their levels and offsets, although they are between two levels.
    return isBetweenLevels(instance) &&
           !(instance.isDummy() && isOneOf(instance.getCategoryId(), {OST_Columns, OST_StructuralColumns}));
}

bool hasRef(const FamilyInstance& instance, End::Enum end) {
    // A missing reference isn't rejected here; the count below decides. Columns driven by a curve
    // are exempt from the test for level references, because writeEndLevel sets their reference
    // ids directly.
    const FamilyRef* ref = instance.getFamilyRef(end);
    if (ref && !asKindOf<const FamilyLevelRef>(ref) && !instance.isCurveDrivenColumn())
        return false;  // the references of a beam's ends aren't levels
    // The end serves as an index, so its reference exists only if the count is greater: with one
    // reference, the base passes (1 > 0) and the top fails (1 > 1).
    if (instance.getNumRefIds() > end)
        return true;
    A_WARN(end == End::Base ? "Instance has no refs" : "Instance has no other ref");
    return false;
}

void replaceLevelRef(FamilyInstance* instance, End::Enum end, ElementId level, double offset) {
    // The attached element is carried over from the old reference. Without this, a change of level
    // or offset would detach the end from it.
    const auto* old = asKindOf<const FamilyLevelRef>(instance->getFamilyRef(end));
    instance->setFamilyRef(end, new FamilyLevelRef(level, offset, old ? old->getAttachedElem() : ElementId()));
}

// If the analytical model ends at the same level, it gets the new level, too.
void moveAnalyticalPlane(FamilyInstance* column, End::Enum end, ElementId level) {
    // The column's reference still has to be the old one here, so this runs before the new level
    // is set. Otherwise, the comparisons would never recognize a plane that followed the old
    // level.
    const ElementId old = column->getRefId(end);
    if (end == End::Top) {
        // A plane at another level was chosen independently and stays. If setting it fails, there
        // is only a warning, and the column's level still changes.
        if (old == column->getTopAnalyticalPlane() && column->setTopAnalyticalPlane(level, true))
            A_WARN("Unable to set Top Analytical Plane when Top Level changed");
    } else if (old == column->getBottomAnalyticalPlane()) {
        if (column->setBottomAnalyticalPlane(level, true))
            A_WARN("Unable to set Bottom Analytical Plane when Base Level changed");
    } else if (AnalyticalModel* model = column->getAnalyticalModelForWrite()) {
        // If the bottom plane isn't at the old level, the analytical model may still project its
        // bottom onto that level; that projection then follows.
        constexpr auto atBase = AnalyticalDirection::ColumnBottom;
        if (model->getProjectionDatumPlane(atBase) == old)
            model->setProjectionDatumPlane(atBase, level);
    }
}

// Schedules use other parameters for these values. Dependencies are always on the ones listed here.
constexpr ElementId kLevels[] = {FAMILY_BASE_LEVEL_PARAM, FAMILY_TOP_LEVEL_PARAM},
                    kOffsets[] = {FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM};

template <End::Enum E>
Value readEndLevel(const FamilyInstance& instance) {
    // Other instances are refused with Err_NotFound, which isChangeable reports as Maybe rather
    // than as read-only.
    return isBetweenLevels(instance) ? Param::give(instance.getRefId(E)) : Param::refuse(Err_NotFound);
}
template <End::Enum E>
Err writeEndLevel(FamilyInstance* instance, const ParameterValue& value) {
    if (!hasRef(*instance, E))
        return Err_Failure;
    const ElementId level = value.asElementId();
    // The analytical planes are moved first, because moveAnalyticalPlane compares them with the
    // level that is about to be replaced.
    if (instance->getStructType() == StructuralType::Column)
        moveAnalyticalPlane(instance, E, level);
    // Columns on a curve take only the new id. For others, the whole reference is replaced, and
    // the current offset is passed along so that changing the level doesn't reset it.
    if (instance->isCurveDrivenColumn())
        instance->setRefId(E, level);
    else
        replaceLevelRef(instance, E, level, instance->getRefLevelOffset(E));
    // The associated level follows the base, not the top, and only if the references are levels.
    if (E == End::Base && hasLevelRefs(instance, true))
        instance->setAssocLevelId(level);
    // The schedule rows call this function too, but change marks only the row's own id. Marking
    // the usual id here keeps dependents up to date in both cases.
    instance->markAtomTouched(AtomType::Param, kLevels[E]);
    return Err_Success;
}
bool mayChangeLevels(const FamilyInstance& instance) { return !instance.isElementGroupMember(); }

template <End::Enum E>
Value readLevelOffset(const FamilyInstance& instance) {
    return isBetweenLevels(instance) ? Param::give(instance.getRefLevelOffset(E)) : Param::refuse(Err_NotFound);
}
template <End::Enum E>
Err writeLevelOffset(FamilyInstance* instance, const ParameterValue& value) {
    const double offset = value.asDouble();
    // The offset is validated before preTouch, so a rejected value leaves the instance untouched.
    if (!hasRef(*instance, E) || !levelOffsetChangeIsValid(instance, E, offset))
        return Err_Failure;
    instance->preTouch();
    // Structural columns with a driver set the offset through it and are told whether regeneration
    // is in progress. Others get a new reference with the same level and the new offset.
    if (StructColumnCurveDriver* column = instance->getStructColumnCurveDriverForWrite()) {
        const bool isRegenerating = instance->getDocument()->getRegenStepRepository()->isRegenerating();
        if (const Err err = column->setRefLevelOffset(instance, E, offset, isRegenerating))
            return err;
    } else {
        replaceLevelRef(instance, E, instance->getRefId(E), offset);
    }
    instance->markAtomTouched(AtomType::Param, kOffsets[E]);
    return Err_Success;
}
template <End::Enum E>
bool mayOffset(const FamilyInstance& instance) {
    // The attachment determines the height of an attached end, so its offset can't be changed. The
    // other end stays free, because each end is tested separately.
    return instance.getRefId(E).isValid() && !instance.isAttachedAndActive(E, true);
}

// ---- In a host that may not extend to the new height --------------------------------------------------------------

constexpr FailureDefinitionId kBeyondHost{"5B0E7D34-2C9A-4D61-9F18-A3E6C47B0D52"};
const RegisterFailureDefinition kBeyondHostWarning =
    defineFailure(kBeyondHost, FailureSeverity::Warning, {"String_Family_HostNotAtHeight"});

// An in-place wall has no face there.
Err refuseHeight(const FamilyInstance& instance) {
    // The warning is posted only for hosts in free form. The error is returned in any case, so
    // callers can return this result directly.
    if (isInFreeFormHost(&instance))
        instance.getDocument()->postFailure(
            Owner<FailureMessage>(new FailureMessage(kBeyondHost, kvo::Set<ElementId>{instance.getId()})));
    return Err_NotApplicable;
}

// ---- On one level, or on something on that level -----------------------------------------------------------------

bool showsLevel(const FamilyInstance& instance) {
    // Curtain panels list their level only in the debug mode that makes it editable.
    // mayChangeLevel depends on the same switch, so the two agree.
    if (!isPlacedIndividually(instance) || !instance.getAssocLevelId().isValid() ||
        (isCurtainPanel(&instance) && !DebugModes::CurtainPanelsHaveEditableLevelParameter))
        return false;
    // Such instances take their level from the plane or from the schedule level, so an associated
    // one is unexpected and gives a warning.
    if (instance.isWorkPlaneBasedInst())
        return A_WARNED(false, "Workplane-based instance shouldn't have assoc level");
    return true;
}
Value readLevel(const FamilyInstance& instance) { return Param::give(instance.getAssocLevelId()); }

// Instances between two levels or along a line aren't on a single level.
bool isOnLevel(const FamilyInstance& instance) { return !isBetweenLevels(instance) && !instance.getCurveDriver(); }
// A support's position is determined by its handrail, and components in a ceiling or on a desk stay there.
bool isHeldByRail(const FamilyInstance& instance) {
    // Being locked isn't enough: only a railing support counts as held, since other elements can
    // lock an instance as well.
    return instance.isLockedByElement() && FamilyUtil::isRailingSupport(&instance);
}
bool staysOnLevel(const FamilyInstance& instance) {
    const Element* host = instance.getHostElem();
    // Components hosted by another component stay with it, unless that host is a wall made from a
    // family; these behave like walls and don't tie the instance to their level.
    return isHeldByRail(instance) || asKindOf<const SketchedHost>(host) ||
           (asKindOf<const FamilyInstance>(host) && !isWallFamilyInstance(host));
}
Err writeLevel(FamilyInstance* instance, const ParameterValue& value) {
    if (instance->isWorkPlaneBasedInst())
        return A_WARNED(Err_NotApplicable, "Instances on a face or a plane don't have their own level");
    const ElementId former = instance->getAssocLevelId();
    // Instances that stay on their level accept the level they already have, so writing an
    // unchanged value succeeds. Any other level is refused.
    if (!isOnLevel(*instance) || (staysOnLevel(*instance) && value.asElementId() != former))
        return Err_NotApplicable;
    // The elevation is relative to the level, so it is saved before the move and applied to the
    // new level: an instance 3.0 above the old level should end up 3.0 above the new one.
    const double elevation = instance->getElevation();
    moveToStoreyLevel(instance, value.asElementId());
    instance->setElevation(elevation);
    // The elevation is read back because a host may not allow it. If it differs by more than the
    // tolerance, the instance returns to its former level and the change is refused.
    if (std::abs(instance->getElevation() - elevation) > kVecTolerance) {
        moveToStoreyLevel(instance, former);
        return refuseHeight(*instance);
    }
    instance->markAtomTouched(AtomType::AssocLevel);  // updates the position immediately
    return Err_Success;
}
bool mayChangeLevel(const FamilyInstance& instance) {
    if (staysOnLevel(instance))
        return false;
    // This comes before the test for a stand-alone type, which doors and windows in a wall
    // wouldn't pass.
    if (isDoorOrWindow(&instance))
        return true;
    const FamilySymbol* type = instance.getComputedSymbol();
    // Curtain panels are decided by the debug switch alone; for others, the type must exist and
    // stand alone.
    const bool isFree =
        isCurtainPanel(&instance) ? DebugModes::CurtainPanelsHaveEditableLevelParameter : type && type->isStandAlone();
    return isFree && isOnLevel(instance) && instance.getAssocLevelId().isValid() && !isMullion(&instance) &&
           instance.getCategoryId() != OST_TitleBlocks && !instance.isElementGroupMember();
}

ElementId getLevelOfPlane(const FamilyInstance& instance) {
    bool isLevel = false;
    // The plane's reference id can belong to something other than a level. The flag tells them
    // apart, and only a level is returned.
    const ElementId plane = instance.getWorkPlaneRefId(&isLevel);
    return isLevel ? plane : ElementId();
}
bool mayHaveChosenLevel(const FamilyInstance& instance) {
    return instance.isWorkPlaneBasedInst() || adaptiveInstBehavesLikeWPB(&instance);
}
// Listing is stricter than mayHaveChosenLevel: 2D families on a plane don't list the parameter,
// although it can still be read for them.
bool showsChosenLevel(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    return (instance.isWorkPlaneBasedInst() && family && !family->is2d()) || adaptiveInstBehavesLikeWPB(&instance);
}
Value readChosenLevel(const FamilyInstance& instance) {
    if (!mayHaveChosenLevel(instance))
        return Param::refuse(Err_NotApplicable);
    // A level that carries the work plane takes precedence over the chosen one. writeChosenLevel
    // refuses changes in that case, because the chosen level would have no effect.
    const ElementId ofPlane = getLevelOfPlane(instance);
    return Param::give(ofPlane.isValid() ? ofPlane : instance.getScheduleOnlyLevelId());
}
Err writeChosenLevel(FamilyInstance* instance, const ParameterValue& value) {
    if (!mayHaveChosenLevel(*instance))
        return A_WARNED(Err_NotApplicable, "Asking for Schedule Level in a non-workplane-based instance");
    if (getLevelOfPlane(*instance).isValid())
        return A_WARNED(Err_NotApplicable, "Setting Schedule Level in an instance with a level-based work plane");
    instance->setScheduleOnlyLevelId(value.asElementId(), false);
    return Err_Success;
}
bool mayChooseLevel(const FamilyInstance& instance) {
    return mayHaveChosenLevel(instance) && !getLevelOfPlane(instance).isValid();
}

// Declared early because it and findLevelOf call each other: the level of a part is that of its
// whole, which may be a part itself. The recursion ends at the outermost instance.
ElementId getScheduledLevelId(const FamilyInstance& instance);

// Line-based components, such as ledges, and parts have no level of their own.
ElementId findLevelOf(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    // A part takes the level of the whole even if it has a sketch plane of its own.
    if (const FamilyInstance* whole = instance.getSuperInstance())
        return getScheduledLevelId(*whole);
    const auto* plane = doc->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
    // Only components along a line take their level from the sketch plane. Others have none at
    // this point.
    if (!plane || !instance.getCurveDriver())
        return ElementId();
    const Element* carrier = plane->getRefElem_();
    // If the plane belongs to a level, that is the result. On a face, the storey is looked up from
    // the instance's origin and the direction of the plane's normal.
    return asKindOf<Level>(carrier)
               ? carrier->getId()
               : findStoreyAtFace(doc, carrier, instance.getTrf().getOrigin(), plane->getFrame().getZ());
}
ElementId getScheduledLevelId(const FamilyInstance& instance) {
    // For instances on a work plane, readChosenLevel returns an id and not a refusal, because they
    // pass mayHaveChosenLevel. The result can be read as an id without a check.
    const ElementId own =
        instance.isWorkPlaneBasedInst() ? readChosenLevel(instance)->asElementId() : instance.getAssocLevelId();
    return own.isValid() ? own : findLevelOf(instance);
}
Value readScheduledLevel(const FamilyInstance& instance) { return Param::give(getScheduledLevelId(instance)); }

AString getText(const ResourceId& id) {
    AString text;
    text.loadString(id);
    return text;
}
Value readFreeHost(const FamilyInstance& instance) {
    // Orphaned instances come first: they have lost their host, and the steps below would
    // otherwise name a level in its place.
    if (OrphanedElementUtil::isOrphanedElement(&instance))
        return Param::give(getText({"String_Essentials_Orphaned", 0}));
    const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
    const ElementId id = driver ? driver->getGeomRef().getElementId() : instance.getFreeFamilyHostId();
    const Element* host = instance.getDocument()->getElement(id);
    // A sketch plane is only an intermediary, so the element that carries it is named if there is
    // one. Otherwise, the plane itself is the host.
    if (const auto* plane = asKindOf<SketchPlane>(host); plane && plane->getRefElem_())
        host = plane->getRefElem_();
    // Without a host element, the associated level is named, and if that is missing too, the text
    // for none.
    if (!host)
        host = instance.getAssocLevel();
    return Param::give(host ? getShortDescriptiveName(host) : getText({"IDS_NONE", 0}));
}
bool showsFreeHost(const FamilyInstance& instance) {
    return isPlacedIndividually(instance) && !isCurtainPanel(&instance) && mayHaveFreeHost(&instance) &&
           (!instance.isWorkPlaneBasedInst() || instance.getFamInstFamily()->hasGenericHost());
}
Value readHost(const FamilyInstance& instance) { return Param::give(instance.getHostId()); }

// ---- Heights -----------------------------------------------------------------------------------------------------

bool isFooting(const FamilyInstance& instance) { return instance.getCategoryId() == OST_StructuralFoundation; }

// The parameter for the height of an instance, if it can be moved up or down and will stay there.
ElementId getHeightParamId(const FamilyInstance& instance) {
    // An empty id means that the height can't be set on its own. The parameter that is returned
    // decides which row is listed, so at most one of sill height, elevation, footing height and
    // host offset applies through this function.
    if (!isPlacedIndividually(instance) || isCurtainPanel(&instance) || !instance.canMoveElevation())
        return ElementId();
    // Types that don't stand alone depend on a host. Doors and windows among them show a sill
    // height, the others an elevation.
    if (!instance.getComputedSymbol()->isStandAlone())
        return isDoorOrWindow(&instance) ? INSTANCE_SILL_HEIGHT_PARAM : INSTANCE_ELEVATION_PARAM;
    // A stand-alone type that is nevertheless in a host has no height parameter, and neither do 2D
    // families.
    if (instance.getHost() || isInFreeFormHost(&instance) || instance.getFamInstFamily()->is2d())
        return ElementId();
    // Only instances that may rest on a free host show an offset from it; footings among these use
    // their own parameter for it.
    if (!mayHaveFreeHost(&instance))
        return INSTANCE_ELEVATION_PARAM;
    return isFooting(instance) ? FLOOR_HEIGHTABOVELEVEL_PARAM : INSTANCE_FREE_HOST_OFFSET_PARAM;
}
bool hasHeight(const FamilyInstance& instance) { return getHeightParamId(instance).isValid(); }
bool showsSill(const FamilyInstance& instance) { return getHeightParamId(instance) == INSTANCE_SILL_HEIGHT_PARAM; }
bool showsElevation(const FamilyInstance& instance) {
    // Instances on a plane whose elevation can be calculated list it even if getHeightParamId
    // returns nothing for them.
    return showsWorkPlaneElevation(&instance) || getHeightParamId(instance) == INSTANCE_ELEVATION_PARAM;
}
bool showsHeightOfFooting(const FamilyInstance& instance) {
    return getHeightParamId(instance) == FLOOR_HEIGHTABOVELEVEL_PARAM;
}
bool liesBesideHost(const FamilyInstance& instance) {
    const GenFamInstCurveDriver* driver = instance.getGenFamInstCurveDriver();
    // Line-based components can have an offset from their host without being movable vertically,
    // so showsOffset and mayChangeOffset test this separately.
    return driver && !isBetweenLevels(instance) && driver->isOffsetVariable(&instance);
}
bool showsOffset(const FamilyInstance& instance) {
    return liesBesideHost(instance) || getHeightParamId(instance) == INSTANCE_FREE_HOST_OFFSET_PARAM;
}

Value readHeight(const FamilyInstance& instance) { return Param::give(instance.getHeightAboveLevel()); }
Value readHeadHeight(const FamilyInstance& instance) {
    // The head lies above the sill by the height of the window in its type: a sill at 3.0 and a
    // window of 4.0 give 7.0. writeHeadHeight reverses this, so the two must use the same height.
    return Param::give(instance.getHeightAboveLevel() + getSymbolWindowHeight(&instance));
}
template <bool IsOffset>
Value readHeightOnPlane(const FamilyInstance& instance) {
    double value = 0.0;
    // The elevation on a plane is tried first, but only for the elevation parameter. The offset
    // parameter skips this branch, and ordinary instances fall through to their height above the
    // level.
    if (!IsOffset && showsWorkPlaneElevation(&instance))
        calcWorkPlaneElevation(&instance, &value, nullptr);
    else if (adaptiveInstBehavesLikeWPB(&instance))
        AdaptiveInstParamUtils::getOffsetOrElevation(&instance, IsOffset, &value);
    else
        return readHeight(instance);
    return Param::give(value);
}

Err setHeight(FamilyInstance* instance, double height) {
    if (isBetweenLevels(*instance))
        return Err_NotApplicable;  // its height is determined by its two offsets
    // An unchanged height returns early, so it doesn't trigger the check and the updates below.
    if (std::abs(height - instance->getHeightAboveLevel()) <= kVecTolerance)
        return Err_Success;
    instance->setHeightAboveLevel(height);
    // Setting the height doesn't report failure, so the result is read back. A difference beyond
    // the tolerance means that the instance couldn't go there.
    if (std::abs(height - instance->getHeightAboveLevel()) > kVecTolerance)
        return refuseHeight(*instance);  // no valid position there, or it is attached to something else
    // User data attached to a footing is informed of the move as if the whole footing had been
    // picked and moved. This happens only after the height is known to be accepted.
    if (FamInstUserData* data = instance->getFamInstUserData(); data && isFooting(*instance)) {
        const Pick pick = instance->getWholeElementPick();
        kvo::Set<ElementId> moved{instance->getId()};
        data->preMoveUpdateIfNeeded(instance->getDocument(), {&pick}, &moved, pick,
                                    FamInstUserData::Access(instance, data));
    }
    // Marks the elevation if it can be moved by itself, otherwise the transform.
    instance->markAtomTouched(instance->canMoveElevation() ? AtomType::Elevation : AtomType::InstanceTransform);
    return Err_Success;
}
Err writeHeight(FamilyInstance* instance, const ParameterValue& value) { return setHeight(instance, value.asDouble()); }
Err writeHeadHeight(FamilyInstance* instance, const ParameterValue& value) {
    // Setting a head height moves the sill, since the window's size belongs to the type: 7.0 with
    // a window of 4.0 sets the sill to 3.0.
    return setHeight(instance, value.asDouble() - getSymbolWindowHeight(instance));
}
Err writeOffset(FamilyInstance* instance, const ParameterValue& value) {
    return adaptiveInstBehavesLikeWPB(instance)
               ? AdaptiveInstParamUtils::setOffsetOrElevation(instance, true, value.asDouble())
               : writeHeight(instance, value);
}

// The instance can only be moved up or down if the plane is vertical.
Err writeElevationOnPlane(FamilyInstance* instance, double value) {
    double current = 0.0;
    bool isVertical = false;
    if (calcWorkPlaneElevation(instance, &current, &isVertical))
        return Err_Failure;
    if (std::abs(value - current) <= kVecTolerance || !isVertical)
        return Err_Success;
    XYZ origin;
    instance->getInstanceOrigin(&origin);
    // Only the difference is added, because the origin is in absolute coordinates and the value
    // isn't: with the origin at 12.0, changing 3.0 to 5.0 moves it to 14.0.
    origin.z = origin.z + value - current;
    // Without a driver that ties it to a face, the origin can be set directly. On a face,
    // moveOnFace has to find the new position.
    if (!instance->getPointOnFaceDriver()) {
        instance->setInstanceOrigin(origin);
        return Err_Success;
    }
    XYZ direction;
    // The direction is passed to moveOnFace and set again after the move, so that the instance
    // keeps a defined orientation on the face.
    instance->getRefDir(&direction);
    if (moveOnFace(instance, origin, direction))
        return Err_Failure;
    instance->setRefDir(direction);
    return Err_Success;
}
Err writeElevation(FamilyInstance* instance, const ParameterValue& value) {
    // The order matches readHeightOnPlane, so that the value is written to the same place it was
    // read from.
    if (showsWorkPlaneElevation(instance))
        return writeElevationOnPlane(instance, value.asDouble());
    if (adaptiveInstBehavesLikeWPB(instance))
        return AdaptiveInstParamUtils::setOffsetOrElevation(instance, false, value.asDouble());
    // On a face, the instance only has a distance from the face.
    return instance->isWorkPlaneBasedInst() ? Err_NotApplicable : writeHeight(instance, value);
}

// On a work plane, the height follows from the plane, so it can't be changed even if the parameter
// exists.
bool mayChangeHeight(const FamilyInstance& instance) { return hasHeight(instance) && !instance.isWorkPlaneBasedInst(); }
// The sill height and the head height determine each other.
template <bool IsHead>
bool mayChangeSill(const FamilyInstance& instance) {
    // Each of the two is locked if the other is bound: if the head height is bound, the sill
    // height can't be changed, and vice versa.
    return mayChangeHeight(instance) &&
           !PEP::isBoundProp(&instance, IsHead ? INSTANCE_SILL_HEIGHT_PARAM : INSTANCE_HEAD_HEIGHT_PARAM);
}
bool mayChangeElevation(const FamilyInstance& instance) {
    bool may = false;
    // The calculation is called only for the flag, which counts only if no error is returned.
    if (showsWorkPlaneElevation(&instance))
        return !calcWorkPlaneElevation(&instance, nullptr, &may) && may;
    if (adaptiveInstBehavesLikeWPB(&instance))
        return !AdaptiveInstParamUtils::getOffsetOrElevation(&instance, false, nullptr, &may) && may;
    return mayChangeHeight(instance);
}
bool mayChangeOffset(const FamilyInstance& instance) {
    // A railing support is excluded first, because its handrail determines its offset. Otherwise,
    // any of the three sources that writeOffset can change is enough.
    return !isHeldByRail(instance) &&
           (hasHeight(instance) || liesBesideHost(instance) || adaptiveInstBehavesLikeWPB(&instance));
}

// ---- The rows ----------------------------------------------------------------------------------------------------

constexpr auto kPlace = Param::Repeated::DescribesPosition;
// These serve as template arguments for the rows below; the same functions thus handle both ends
// of a column.
constexpr auto kBase = End::Base, kTop = End::Top;

// The columns are the id, when it is listed, reading, writing, when it can be changed and how it
// is repeated. The sill and head rows share showsSill, so they appear together. The free host has
// no writer and is read-only.
constexpr Param kShown[] = {
    {INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM, showsChosenLevel, readChosenLevel, writeChosenLevel, mayChooseLevel, kPlace},
    {FAMILY_BASE_LEVEL_PARAM, showsLevels, readEndLevel<kBase>, writeEndLevel<kBase>, mayChangeLevels, kPlace},
    {FAMILY_BASE_LEVEL_OFFSET_PARAM, showsLevels, readLevelOffset<kBase>, writeLevelOffset<kBase>, mayOffset<kBase>,
     kPlace},
    {FAMILY_TOP_LEVEL_PARAM, showsLevels, readEndLevel<kTop>, writeEndLevel<kTop>, mayChangeLevels, kPlace},
    {FAMILY_TOP_LEVEL_OFFSET_PARAM, showsLevels, readLevelOffset<kTop>, writeLevelOffset<kTop>, mayOffset<kTop>,
     kPlace},
    {FAMILY_LEVEL_PARAM, showsLevel, readLevel, writeLevel, mayChangeLevel, kPlace},
    {INSTANCE_FREE_HOST_PARAM, showsFreeHost, readFreeHost},
    {INSTANCE_SILL_HEIGHT_PARAM, showsSill, readHeight, writeHeight, mayChangeSill<false>, kPlace},
    {INSTANCE_HEAD_HEIGHT_PARAM, showsSill, readHeadHeight, writeHeadHeight, mayChangeSill<true>, kPlace},
    {INSTANCE_ELEVATION_PARAM, showsElevation, readHeightOnPlane<false>, writeElevation, mayChangeElevation, kPlace},
    {FLOOR_HEIGHTABOVELEVEL_PARAM, showsHeightOfFooting, readHeight, writeHeight, hasHeight, kPlace},
    {INSTANCE_FREE_HOST_OFFSET_PARAM, showsOffset, readHeightOnPlane<true>, writeOffset, mayChangeOffset, kPlace},
};

// Masses have a base level in schedules but no top level or offsets, so only that row includes
// them.
template <bool AlsoMasses>
bool isColumnOrMass(const FamilyInstance& instance) {
    return isOneOf(instance.getCategoryId(), {OST_Columns, OST_StructuralColumns}) ||
           (AlsoMasses && instance.getCategoryId() == OST_Mass);
}
bool isAny(const FamilyInstance&) { return true; }

// Changing the schedule level of a group member is refused with a message.
constexpr Param kInSchedules[] = {
    {SCHEDULE_LEVEL_PARAM, isAny, readScheduledLevel},
    {HOST_ID_PARAM, isAny, readHost},
    {SCHEDULE_BASE_LEVEL_PARAM, isColumnOrMass<true>, readEndLevel<kBase>, writeEndLevel<kBase>, nullptr, kPlace},
    {SCHEDULE_TOP_LEVEL_PARAM, isColumnOrMass<false>, readEndLevel<kTop>, writeEndLevel<kTop>, nullptr, kPlace},
    {SCHEDULE_BASE_LEVEL_OFFSET_PARAM, isColumnOrMass<false>, readLevelOffset<kBase>, writeLevelOffset<kBase>,
     mayOffset<kBase>, kPlace},
    {SCHEDULE_TOP_LEVEL_OFFSET_PARAM, isColumnOrMass<false>, readLevelOffset<kTop>, writeLevelOffset<kTop>,
     mayOffset<kTop>, kPlace},
};

}  // namespace

// The tables refer to the rows above without copying them. The rows are constants with static
// storage, so pointers that getAll collects stay valid.
constinit const InstanceParam::Table InstanceParam::s_ofLevels = kShown,
                                     InstanceParam::s_ofLevelsInSchedules = kInSchedules;
