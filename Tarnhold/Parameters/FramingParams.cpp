// The parameters of beams and braces: their position relative to their line, the heights of their ends, their supports
// and their structural usage.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Loadwise/AnalyticalEnumerations.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Outline.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/GCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;

// The positioning cell determines the position of members that have one. The older parameters then show the closest
// equivalent.
bool isPositioned(const FamilyInstance& member) {
    // An element can have geometric justification enabled and still lack a cell. getPositioning
    // dereferences the cell unchecked, so callers test isPositioned first.
    return GeomPosUtil::isGeomJustificationEnabledForElement(&member) && GeomPosUtil::hasGeomPositioningCell(&member);
}
const GeomPositioningCell& getPositioning(const FamilyInstance& member) {
    return *member.getCells().getUniqueCell<GeomPositioningCell>();
}
// The older parameters have one value for the whole member. They can be translated only if the
// cell is Uniform; the values at index 0 then stand for both ends.
bool areEndsAlike(const FamilyInstance& member) {
    return getPositioning(member).getYZJustification() == YZJustificationOption::Uniform;
}

// For values that only line-based members have. For others, another source is used.
template <auto Read>
Value onLine(const FamilyInstance& member) {
    // A missing driver gives null, not a refusal, so that the family or the element is asked for
    // the value. `Read` can therefore take the driver by reference.
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    return driver ? Read(member, *driver) : Value();
}
template <auto Write>
Err onLine(FamilyInstance* member, const ParameterValue& value) {
    // Err_NotFound passes the write on to the family or the element, just as the null above does
    // for reading. The writable driver is requested only once it is known to exist.
    return member->getFamInstCurveDriver() ? Write(member, member->getFamInstCurveDriverForWrite(), value)
                                           : Err_NotFound;
}

bool isOnLine(const FamilyInstance& member) { return member.getFamInstCurveDriver(); }

// Whether the value is one of the choices offered to users.
bool isChoice(const FamilyInstance& member, ElementId param, const ParameterValue& value) {
    // Writers cast the integer to an enumeration after this check, so a number outside the choices
    // must be stopped here. If the parameter has no definition, no value is accepted.
    const ParamDef* choices = getParamDef(member.getDocument(), param);
    return choices && choices->isValidValue(member.getDocument(), value.asStorage());
}

// ---- Levels ------------------------------------------------------------------------------------------------------

// If the sketch plane is on a level, that level is used.
ElementId getReferenceLevelId(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    // A computed sketch plane doesn't contribute a level; only the driver's own level counts then.
    const ElementId ofPlane = member.hasComputedSketchPlane() ? ElementId() : member.getSketchPlaneAssocLevelId();
    // The plane's level comes before the driver's: with level A on the plane and B in the driver,
    // the result is A, or B if the plane is computed. The document's default follows only if both
    // are missing and the plane isn't computed, so a member with a computed plane can end up with
    // an invalid id.
    if (ofPlane.isValid() || driver.getRefLevelId().isValid() || member.hasComputedSketchPlane())
        return ofPlane.isValid() ? ofPlane : driver.getRefLevelId();
    const SymbolIdMgr* defaults = getSymbolIdMgr(member.getDocument());
    return defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::Level) : ElementId();
}

// The result can be null, so readEnd and writeEnd check it before they use the elevation.
const Level* getReferenceLevel(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    return member.getDocument()->getElementAs<Level>(getReferenceLevelId(member, driver));
}

Value readLevel(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    return Param::give(getReferenceLevelId(member, driver));
}
Err writeLevel(FamilyInstance* member, FamInstCurveDriver* driver, const ParameterValue& value) {
    driver->setRefLevelId(member, value.asElementId(), true);
    return Err_Success;
}
// While the sketch plane supplies the level, getReferenceLevelId ignores the driver's, and a level
// written there wouldn't show.
bool mayChangeLevel(const FamilyInstance& member) {
    return isOnLine(member) && !member.getSketchPlaneAssocLevelId().isValid();
}

// The schedule row calls this directly, not through onLine, so a member without a driver is
// refused here instead of being passed on to another source.
Value readLevelElevation(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        return Param::refuse(Err_NotApplicable);
    const ElementId id = getReferenceLevelId(member, *driver);
    // Having no level at all is refused silently. An id that leads to something other than a level
    // is unexpected and also gives a warning.
    if (!id.isValid())
        return Param::refuse(Err_Failure);
    const ADocument* doc = member.getDocument();
    const auto* level = doc->getElementAs<Level>(id);
    if (!level) {
        A_WARN(
            "Reference Level Elevation parameter can not be calculated. Structural Framing is attached to something "
            "that is not level");
        return Param::refuse(Err_Failure);
    }
    // Elevations are shown relative to the reference height: a level at 30.0 with a reference
    // height of 10.0 gives 20.0.
    return Param::give(level->getElevation() - Level::getReferenceHeightForRelativeElevation(doc, 0));
}

// ---- The heights of the ends -------------------------------------------------------------------------------------

double getEndHeight(const FamInstCurveDriver& driver, int end) {
    // The driver returns both ends together; `end` picks one and must be 0 or 1. The result is an
    // absolute height, not one above the level.
    XYZ ends[2];
    driver.getEnds(&ends[0], &ends[1]);
    return ends[end].z;
}

template <int End>
Value readEnd(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    // For braces, null leaves the value to the family or the element. writeEnd returns
    // Err_NotFound for the same reason.
    if (!isBeam(&member))
        return Value();
    const Level* level = getReferenceLevel(member, driver);
    // The offset is measured from the reference level: an end at 13.5 on a level at 10.0 gives
    // 3.5. writeEnd adds the level again, so the two must use the same level.
    return level ? Param::give(getEndHeight(driver, End) - level->getElevation()) : Param::refuse(Err_NotFound);
}

// An end with its own height is detached from its plane and its join.
template <int End>
Err writeEnd(FamilyInstance* beam, FamInstCurveDriver* driver, const ParameterValue& value) {
    if (!isBeam(beam))
        return Err_NotFound;
    const Level* level = getReferenceLevel(*beam, *driver);
    if (!level)
        return A_WARNED(Err_Failure, "Cannot set end offset due to missing Ref Level in FamInstDrvr");
    // The value is an offset, but the curve needs an absolute height: -0.5 on a level at 10.0
    // becomes 9.5.
    const double height = level->getElevation() + value.asDouble();
    // This must come before the steps below. Otherwise, entering the height that is already shown
    // would detach the beam from its plane and its join.
    if (almostEqual(getEndHeight(*driver, End), height))
        return Err_Success;
    if (!driver->hasComputedSketchPlane(beam)) {
        // The id is fetched before the beam leaves the plane, because the warning has to name the
        // plane that it left.
        const ElementId plane = beam->getAssocSketchPlaneId();
        driver->dissociateFromSketchPlane(beam);
        DetachFromSketchPlaneWarning(beam->getId(), plane).updateWarning(beam->getDocument(), true);
    }
    // The curve is changed only after the end has been released. If that fails, the error is
    // returned and the end keeps its height.
    if (const Err err = driver->detachFromJoinedElems(beam, End, true, false))
        return err;
    beam->preTouch();
    XYZ ends[2];
    // The ends are read after the beam has been detached, so x and y come from the current curve
    // and only z is replaced.
    driver->getEnds(&ends[0], &ends[1]);
    ends[End].z = height;
    return driver->setCurveEnd(beam, End, ends[End], false);
}

bool mayJustify(const FamilyInstance& member) { return !DLLAccess_Trussel::getInstance().fixesJustification(&member); }

// If a column holds the end, it determines the height.
template <int End>
bool mayRaiseEnd(const FamilyInstance& member) {
    // A missing driver doesn't block the change here. onLine then returns Err_NotFound, and the
    // family or the element decides.
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    // An end is blocked only if all of this holds: the member is a beam, a column holds this end,
    // the beam isn't the primary one in that join, and the attachment is by distance. The other
    // end isn't affected, because each row tests its own.
    return mayJustify(member) &&
           !(driver && member.getStructType() == StructuralType::Beam &&
             driver->isAttachedToColumn(&member, End, nullptr) && !driver->isPrimaryBeamInColumnJoin(&member, End) &&
             driver->attachmentData().getAttachmentType(End) == FamInstStructuralAttachment::AttachmentType::Distance);
}

bool isLevel(const GCurve& curve) {
    // A straight line lies in many planes and has no definite normal, so the heights of its ends
    // are compared instead.
    if (curve.curveType() == CurveType::Line)
        return almostEqual(curve.getEnd(0).z, curve.getEnd(1).z);
    XYZ normal;
    // The normal is valid only if no error is returned. It may point up or down, so z = -1.0
    // counts as horizontal as well.
    return !curve.getPlaneNormal(&normal) && almostEqual(std::abs(normal.z), 1.0);
}

// The top or bottom elevation of a horizontal member's solid.
template <bool IsTop>
Value readReach(const FamilyInstance& member) {
    const FamilySymbol* type = member.getComputedSymbol();
    // The curve driver and the type are needed below. Rows elsewhere might not have checked them,
    // so this doesn't rely on hasReach.
    if (!member.getCurveDriver() || !type || member.getCategoryId() != OST_StructuralFraming)
        return Param::refuse(Err_Failure);
    const Family* family = type->getSymbolFamily();
    if (!family || family->isInPlace()) {
        A_WARN(
            "Top/Bottom Elevation parameter is trying to be calculated for element type that don't have/should don't "
            "have those parameters");
        return Param::refuse(Err_Failure);
    }
    const GCurve* curve = GeomPosUtil::getInsertionCurve(member.getCurveDriver());
    // A sloping member has no single top or bottom elevation. The error differs from the others
    // because the value becomes available once the member is horizontal.
    if (!curve || !isLevel(*curve))
        return Param::refuse(Err_NotAvailableNow);
    Outline box;
    if (!member.getBBox(&box))
        return Param::refuse(Err_Failure);
    // The box is in absolute heights. If it reaches from 9.0 to 10.5 and the reference height is
    // 2.0, the top is 8.5 and the bottom 7.0.
    return Param::give((IsTop ? box.getMax().z : box.getMin().z) -
                       Level::getReferenceHeightForRelativeElevation(member.getDocument(), 0));
}

// ---- Justification parameters from before positioning cells ---------------------------------------------------------

Err translateVertical(const FamilyInstance& member, BeamVJustification::Enum* justification, double* offset) {
    // Requires isPositioned. If the ends differ, neither output is written, so callers must check
    // the error before they use them.
    const GeomPositioningCell& cell = getPositioning(member);
    return areEndsAlike(member) ? GeomPosUtil::TranslateNewZJust2OldVJust(cell.getZJustification(0), cell.getZOffset(0),
                                                                          justification, offset)
                                : Err_NotExpressible;
}

Value readVertical(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    // The driver's value is the answer only for members without a cell. For the others,
    // translateVertical replaces it or returns an error, which becomes a refusal and not null, so
    // that no other source is asked.
    BeamVJustification::Enum justification = driver.getBeamVJustification();
    double offset = 0.0;
    const Err err = isPositioned(member) ? translateVertical(member, &justification, &offset) : Err_Success;
    return Param::giveUnless(err, static_cast<int>(justification));
}
Err writeVertical(FamilyInstance* member, FamInstCurveDriver* driver, const ParameterValue& value) {
    if (!isChoice(*member, BEAM_V_JUSTIFICATION, value))
        return Err_InvalidInput;
    const auto wanted = static_cast<BeamVJustification::Enum>(value.asInteger());
    // The write goes to the place that readVertical reads from: the driver for members without a
    // cell, otherwise the cell.
    if (!isPositioned(*member))
        return driver->setBeamVJustification(member, wanted);
    ZJustification::Enum justification = ZJustification::Top;
    double offset = 0.0;
    GeomPosUtil::TranslateOldVJust2NewZJust(wanted, member->getElevation(), &justification, &offset);
    GeomPosUtil::getOrAddGeomPositioningCell(member)->setZJustification(0, justification);
    return Err_Success;
}

Value readVerticalOffset(const FamilyInstance& member) {
    BeamVJustification::Enum justification = BeamVJustification::Top;
    // Without a cell, the elevation itself is the offset. With one, the translation supplies it
    // and the justification is needed only as an output.
    double offset = member.getElevation();
    const Err err = isPositioned(member) ? translateVertical(member, &justification, &offset) : Err_Success;
    return Param::giveUnless(err, offset);
}
Err writeVerticalOffset(FamilyInstance* member, const ParameterValue& value) {
    // This row isn't wrapped in onLine, because the reader also works without a driver. The check
    // for a driver is therefore made here.
    if (!isOnLine(*member))
        return Err_NotFound;
    if (isPositioned(*member)) {
        ZJustification::Enum justification = ZJustification::Top;
        double offset = 0.0;
        // `Other` is the older justification that has a free offset, so the value is translated as
        // one of that kind before it is compared with the cell's offset and stored.
        GeomPosUtil::TranslateOldVJust2NewZJust(BeamVJustification::Other, value.asDouble(), &justification, &offset);
        if (!almostEqual(getPositioning(*member).getZOffset(0), offset))
            GeomPosUtil::getOrAddGeomPositioningCell(member)->setZOffset(0, offset);
    } else if (almostEqual(value.asDouble(), member->getElevation())) {
        return Err_Success;
    } else {
        member->setElevation(value.asDouble());
    }
    // Both the cell and the elevation lead here. Members whose elevation can't be moved report a
    // changed transform instead. The insertion parameter, the curve and both of its ends are
    // marked too, since whatever depends on them must follow the shifted member.
    member->markAtomTouched(member->canMoveElevation() ? AtomType::Elevation : AtomType::InstanceTransform);
    member->markAtomTouched(AtomType::Param, INSTANCE_STRUCT_INSERTION_PARAM);
    member->markAtomTouched(AtomType::Curve);
    for (const int end : {0, 1})
        member->markAtomTouched(AtomType::CurveEnd, end);
    return Err_Success;
}
bool mayOffsetVertically(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    // With a cell, one offset makes sense only if both ends are alike. Without one, the offset is
    // free only if the justification is `Other`.
    return driver &&
           (isPositioned(member) ? areEndsAlike(member) : driver->getBeamVJustification() == BeamVJustification::Other);
}

Value readHorizontal(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    BeamHJustification::Enum justification = driver.getBeamHJustification();
    // The ends are compared only after a cell has been found, because areEndsAlike needs one.
    // Members without a cell keep the driver's value, and those with differing ends are refused.
    const Err err = !isPositioned(member)   ? Err_Success
                    : !areEndsAlike(member) ? Err_NotExpressible
                                            : GeomPosUtil::TranslateNewYJust2OldHJust(
                                                  getPositioning(member).getYJustification(0), &justification);
    return Param::giveUnless(err, static_cast<int>(justification));
}
Err writeHorizontal(FamilyInstance* member, FamInstCurveDriver* driver, const ParameterValue& value) {
    if (!isChoice(*member, BEAM_H_JUSTIFICATION, value))
        return Err_InvalidInput;
    const auto wanted = static_cast<BeamHJustification::Enum>(value.asInteger());
    if (!isPositioned(*member))
        return driver->setBeamHJustification(member, wanted);
    YJustification::Enum justification = YJustification::Center;
    GeomPosUtil::TranslateOldHJust2NewYJust(wanted, &justification);
    GeomPosUtil::getOrAddGeomPositioningCell(member)->setYJustification(0, justification);
    return Err_Success;
}

// ---- Rotation of the section -------------------------------------------------------------------------------------

Value readOrientation(const FamilyInstance&, const FamInstCurveDriver& driver) {
    return Param::give(static_cast<int>(driver.getBeamOrientation()));
}
Err writeOrientation(FamilyInstance* member, FamInstCurveDriver* driver, const ParameterValue& value) {
    return isChoice(*member, STRUCTURAL_BEAM_ORIENTATION, value)
               ? driver->setBeamOrientation(member, static_cast<BeamOrientation::Enum>(value.asInteger()))
               : Err_InvalidInput;
}
bool mayTurnUpright(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    XYZ normal;
    // The normal is read only if the plane exists and the member should have it. If the parameters
    // can't be obtained, the member doesn't count as lying level, and the orientation remains
    // changeable.
    const bool liesLevel = member.getAssocSketchPlaneId().isValid() && member.shouldHaveAssocSketchPlane() &&
                           !member.getSketchPlaneParams(nullptr, &normal) && vecsAreParallel(normal, {0, 0, 1});
    // The orientation can be changed only for beams on a line whose plane isn't computed. On a
    // horizontal plane, it is fixed.
    return driver && !driver->hasComputedSketchPlane(&member) && member.getStructType() == StructuralType::Beam &&
           !liesLevel;
}

Value readTurn(const FamilyInstance& member) {
    // The base driver is used instead of the framing driver because hasSection also lists this
    // parameter for structural columns. Without such a driver, another source has the value.
    const StructCurveDriverBase* driver = member.getStructCurveDriverBase();
    return driver ? Param::give(driver->getUserRotationValue(&member)) : Value();
}
Err writeTurn(FamilyInstance* member, const ParameterValue& value) {
    if (!member->getStructCurveDriverBase())
        return Err_NotFound;
    return member->getStructCurveDriverBaseForWrite()->setUserRotationValue(member, value.asDouble(), true);
}

// ---- Supports and usage ------------------------------------------------------------------------------------------

template <int End>
Value readSupport(const FamilyInstance&, const FamInstCurveDriver& driver) {
    // End 0 belongs to the start support and end 1 to the end support, as in the rows below.
    return Param::give(driver.getSupport(End));
}
template <int End>
Err writeSupport(FamilyInstance* member, FamInstCurveDriver* driver, const ParameterValue& value) {
    return driver->setSupport(member, End, value.asInteger());
}

Value readUsage(const FamilyInstance& member) {
    // The stored usage passes through getAllowedUsage here as well as in writeUsage, so both
    // reading and writing yield a usage allowed for the member.
    return Param::give(static_cast<int>(getAllowedUsage(&member, member.getStructUsage())));
}
bool isBeamOrBrace(const FamilyInstance& member) { return isBeam(&member) || isBrace(&member); }
Err writeUsage(FamilyInstance* member, const ParameterValue& value) {
    // Other members get Err_NotApplicable, not Err_NotFound, so the write ends here and isn't
    // offered to the family or the element.
    if (!isBeamOrBrace(*member))
        return Err_NotApplicable;
    const auto usage = static_cast<StructuralInstanceUsage::Enum>(value.asInteger());
    // The usage that is set can differ from the requested one. InstanceParam::change reads it back
    // for this row, so the value kept as the user's choice is the one in effect.
    member->setStructUsage(getAllowedUsage(member, usage));
    return Err_Success;
}

Value readCutLength(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    double length = 0.0;
    // A member without a driver is refused, so no other source is asked for its length.
    const Err err = driver ? driver->getCutLength(&member, &length) : Err_Failure;
    return Param::giveUnless(err, length);
}

Value readJoinStatus(const FamilyInstance&, const FamInstCurveDriver& driver) {
    // One end that disallows joins is enough for 1; the result is 0 only if both ends allow them.
    return DebugModes::DisallowJoinForStructuralFramingEndDisabled
               ? Value()
               : Param::give(driver.noJoinAtEnd(0) || driver.noJoinAtEnd(1));
}

// Only until the planes have been moved to an analytical model.
Err writeAnalyticalPlane(FamilyInstance* member, const ParameterValue& value) {
    // This code in place of a plane id means that the member no longer holds the plane itself, so
    // Err_NotFound hands the write on.
    return member->getTopAnalyticalPlane().getInt() == AnalyticalPlaneCode::HorizontalShift2
               ? Err_NotFound
               : member->setTopAnalyticalPlane(value.asElementId(), true);
}

// ---- Which members show the parameters ---------------------------------------------------------------------------

bool isStructFraming(const FamilyInstance& member) { return member.getCategoryId() == OST_StructuralFraming; }
bool isFraming(const FamilyInstance& member) { return isStructFraming(member) && member.getCurveDriver(); }
bool isBeamOnLine(const FamilyInstance& member) { return isFraming(member) && isBeam(&member); }
// Dummies are left out because their ends have no heights worth showing.
bool hasEnds(const FamilyInstance& member) { return isBeamOnLine(member) && !member.isDummy(); }
// In-place families are excluded here so that listing the elevations doesn't lead to the warning
// in readReach.
bool hasReach(const FamilyInstance& member) {
    const Family* family = member.getFamInstFamily();
    return isFraming(member) && !member.isDummy() && family && !family->isInPlace();
}
// This tests only whether cells are enabled, not whether one exists. A beam that could have a cell
// but has none yet therefore doesn't list the older parameters either.
bool isNotPositioned(const FamilyInstance& member) {
    return isBeamOnLine(member) && !GeomPosUtil::isGeomJustificationEnabledForElement(&member);
}
bool hasOrientation(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    // A beam without a driver still lists the orientation; onLine then leaves its value to another
    // source. With a driver, the beam must be straight and its plane must not be computed.
    return isBeamOnLine(member) &&
           (!driver || (!driver->hasComputedSketchPlane(&member) && !driver->isCurvedBeam(&member)));
}
bool hasSection(const FamilyInstance& member) {
    return (isFraming(member) || (member.getCategoryId() == OST_StructuralColumns && member.getCurveDriver())) &&
           !member.isDummy();
}

// Values that can change by themselves use kChoice; heights and levels, which follow from where
// the member is, use kPlace.
constexpr auto kChoice = Param::Repeated::KeepsItsChoice, kPlace = Param::Repeated::DescribesPosition;

// Rows without `mayChange` are changeable if they have a value and a writer. Rows without `write`,
// such as the elevations and the cut length, are read-only. The table's order is the display
// order.
constexpr Param kShown[] = {
    {.id = STRUCTURAL_BEAM_END0_ELEVATION,
     .isListed = hasEnds,
     .read = onLine<readEnd<0>>,
     .write = onLine<writeEnd<0>>,
     .mayChange = mayRaiseEnd<0>,
     .repeated = kPlace},
    {.id = STRUCTURAL_BEAM_END1_ELEVATION,
     .isListed = hasEnds,
     .read = onLine<readEnd<1>>,
     .write = onLine<writeEnd<1>>,
     .mayChange = mayRaiseEnd<1>,
     .repeated = kPlace},
    {.id = STRUCTURAL_ELEVATION_AT_TOP, .isListed = hasReach, .read = readReach<true>},
    {.id = STRUCTURAL_ELEVATION_AT_BOTTOM, .isListed = hasReach, .read = readReach<false>},
    {.id = BEAM_V_JUSTIFICATION,
     .isListed = isNotPositioned,
     .read = onLine<readVertical>,
     .write = onLine<writeVertical>,
     .mayChange = mayJustify},
    {.id = BEAM_V_JUSTIFICATION_OTHER_VALUE,
     .isListed = isNotPositioned,
     .read = readVerticalOffset,
     .write = writeVerticalOffset,
     .mayChange = mayOffsetVertically},
    {.id = BEAM_H_JUSTIFICATION,
     .isListed = isNotPositioned,
     .read = onLine<readHorizontal>,
     .write = onLine<writeHorizontal>,
     .mayChange = mayJustify},
    {.id = STRUCTURAL_BEAM_ORIENTATION,
     .isListed = hasOrientation,
     .read = onLine<readOrientation>,
     .write = onLine<writeOrientation>,
     .mayChange = mayTurnUpright},
    {.id = STRUCTURAL_BEND_DIR_ANGLE,
     .isListed = hasSection,
     .read = readTurn,
     .write = writeTurn,
     .repeated = kChoice},
    // These are listed by the category.
    {.id = INSTANCE_REFERENCE_LEVEL_PARAM,
     .read = onLine<readLevel>,
     .write = onLine<writeLevel>,
     .mayChange = mayChangeLevel,
     .repeated = kPlace},
    {.id = INSTANCE_STRUCT_USAGE_PARAM,
     .read = readUsage,
     .write = writeUsage,
     .mayChange = isBeamOrBrace,
     .repeated = kChoice},
    {.id = STRUCTURAL_BEAM_START_SUPPORT,
     .read = onLine<readSupport<0>>,
     .write = onLine<writeSupport<0>>,
     .mayChange = isOnLine},
    {.id = STRUCTURAL_BEAM_END_SUPPORT,
     .read = onLine<readSupport<1>>,
     .write = onLine<writeSupport<1>>,
     .mayChange = isOnLine},
    {.id = STRUCTURAL_FRAME_CUT_LENGTH, .read = readCutLength},
    {.id = STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE, .write = writeAnalyticalPlane},
};
// These rows have no writer, so schedules show them as read-only.
constexpr Param kInSchedules[] = {
    {.id = STRUCTURAL_REFERENCE_LEVEL_ELEVATION, .isListed = isStructFraming, .read = readLevelElevation},
    {.id = STRUCT_FRAM_JOIN_STATUS, .isListed = isStructFraming, .read = onLine<readJoinStatus>},
};

}  // namespace

// The tables are initialized at compile time, so getAll can use them even while other static
// objects are being constructed.
constinit const InstanceParam::Table InstanceParam::s_ofFraming = kShown,
                                     InstanceParam::s_ofFramingInSchedules = kInSchedules;
