#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Parameters/FramingParams.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

using Value = Owner<ParameterValue>;

template <class T>
Value give(const T& value) {
    return ParameterValue::create(ParamStorage(value));
}
Value refuse(Err err) { return Value(new SpecialParameterValue(err)); }

// Members with a positioning cell lie as it says; the older parameters show what they can express of it.
bool isPositioned(const FamilyInstance& member) {
    return GeomPosUtil::isGeomJustificationEnabledForElement(&member) && GeomPosUtil::hasGeomPositioningCell(&member);
}
const GeomPositioningCell& getPositioning(const FamilyInstance& member) {
    return *member.getCells().getUniqueCell<GeomPositioningCell>();
}
bool areEndsAlike(const FamilyInstance& member) {
    return getPositioning(member).getYZJustification() == YZJustificationOption::Uniform;
}

// 0 or 1 for the parameter of an end, else -1.
int getEndOf(ElementId id, ElementId ofStart, ElementId ofEnd) { return id == ofStart ? 0 : id == ofEnd ? 1 : -1; }
int getElevationEnd(ElementId id) {
    return getEndOf(id, STRUCTURAL_BEAM_END0_ELEVATION, STRUCTURAL_BEAM_END1_ELEVATION);
}
int getSupportEnd(ElementId id) { return getEndOf(id, STRUCTURAL_BEAM_START_SUPPORT, STRUCTURAL_BEAM_END_SUPPORT); }

// ---- Levels ------------------------------------------------------------------------------------------------------

// A sketch plane on a level says which it is.
ElementId getReferenceLevelId(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    const ElementId ofPlane = member.hasComputedSketchPlane() ? ElementId() : member.getSketchPlaneAssocLevelId();
    if (ofPlane.isValid() || driver.getRefLevelId().isValid() || member.hasComputedSketchPlane())
        return ofPlane.isValid() ? ofPlane : driver.getRefLevelId();
    const SymbolIdMgr* defaults = getSymbolIdMgr(member.getDocument());
    return defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::Level) : ElementId();
}

const Level* getReferenceLevel(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    return member.getDocument()->getElementAs<Level>(getReferenceLevelId(member, driver));
}

Value readLevelElevation(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        return refuse(Err_NotApplicable);
    const ElementId id = getReferenceLevelId(member, *driver);
    if (!id.isValid())
        return refuse(Err_Failure);
    const ADocument* doc = member.getDocument();
    const auto* level = doc->getElementAs<Level>(id);
    if (!level) {
        A_WARN(
            "Reference Level Elevation parameter can not be calculated. Structural Framing is attached to something "
            "that is not level");
        return refuse(Err_Failure);
    }
    return give(level->getElevation() - Level::getReferenceHeightForRelativeElevation(doc, 0));
}

// ---- Heights -----------------------------------------------------------------------------------------------------

double getEndHeight(const FamInstCurveDriver& driver, int end) {
    XYZ ends[2];
    driver.getEnds(&ends[0], &ends[1]);
    return ends[end].z;
}

bool isLevel(const GCurve& curve) {
    if (curve.curveType() == CurveType::Line)
        return almostEqual(curve.getEnd(0).z, curve.getEnd(1).z);
    XYZ normal;
    return !curve.getPlaneNormal(&normal) && almostEqual(std::abs(normal.z), 1.0);
}

// Of the solid of a member that lies level.
Value readReach(const FamilyInstance& member, bool isTop) {
    const FamilySymbol* type = member.getComputedSymbol();
    if (!member.getCurveDriver() || !type || member.getCategoryId() != OST_StructuralFraming)
        return refuse(Err_Failure);
    const Family* family = type->getSymbolFamily();
    if (!family || family->isInPlace()) {
        A_WARN(
            "Top/Bottom Elevation parameter is trying to be calculated for element type that don't have/should don't "
            "have those parameters");
        return refuse(Err_Failure);
    }
    const GCurve* curve = GeomPosUtil::getInsertionCurve(member.getCurveDriver());
    if (!curve || !isLevel(*curve))
        return refuse(Err_NotAvailableNow);
    Outline box;
    if (!member.getBBox(&box))
        return refuse(Err_Failure);
    return give((isTop ? box.getMax().z : box.getMin().z) -
                Level::getReferenceHeightForRelativeElevation(member.getDocument(), 0));
}

// ---- Justification, as it was before members were positioned --------------------------------------------------------

Value readVertical(const FamilyInstance& member, bool asOffset) {
    if (!isPositioned(member)) {
        if (asOffset)
            return give(member.getElevation());
        const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
        return driver ? give(static_cast<int>(driver->getBeamVJustification())) : Value();
    }
    BeamVJustification::Enum justification = BeamVJustification::Top;
    double offset = 0.0;
    const GeomPositioningCell& cell = getPositioning(member);
    if (!areEndsAlike(member))
        return refuse(Err_NotExpressible);
    if (const Err err = GeomPosUtil::TranslateNewZJust2OldVJust(cell.getZJustification(0), cell.getZOffset(0),
                                                                &justification, &offset))
        return refuse(err);
    return asOffset ? give(offset) : give(static_cast<int>(justification));
}

Value readHorizontal(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    BeamHJustification::Enum justification = driver.getBeamHJustification();
    if (isPositioned(member)) {
        if (!areEndsAlike(member))
            return refuse(Err_NotExpressible);
        if (const Err err =
                GeomPosUtil::TranslateNewYJust2OldHJust(getPositioning(member).getYJustification(0), &justification))
            return refuse(err);
    }
    return give(static_cast<int>(justification));
}

Err writeVerticalOffset(FamilyInstance* member, double value) {
    if (isPositioned(*member)) {
        ZJustification::Enum justification = ZJustification::Top;
        double offset = 0.0;
        GeomPosUtil::TranslateOldVJust2NewZJust(BeamVJustification::Other, value, &justification, &offset);
        if (!almostEqual(getPositioning(*member).getZOffset(0), offset))
            GeomPosUtil::getOrAddGeomPositioningCell(member)->setZOffset(0, offset);
    } else if (almostEqual(value, member->getElevation())) {
        return Err_Success;
    } else {
        member->setElevation(value);
    }
    member->markAtomTouched(member->canMoveElevation() ? AtomType::Elevation : AtomType::InstanceTransform);
    for (const ElementId param : {INSTANCE_STRUCT_INSERTION_PARAM, BEAM_V_JUSTIFICATION_OTHER_VALUE})
        member->markAtomTouched(AtomType::Param, param);
    member->markAtomTouched(AtomType::Curve);
    for (const int end : {0, 1})
        member->markAtomTouched(AtomType::CurveEnd, end);
    return Err_Success;
}

Err writeVertical(FamilyInstance* member, BeamVJustification::Enum value) {
    if (!isPositioned(*member))
        return member->getFamInstCurveDriverForWrite()->setBeamVJustification(member, value);
    ZJustification::Enum justification = ZJustification::Top;
    double offset = 0.0;
    GeomPosUtil::TranslateOldVJust2NewZJust(value, member->getElevation(), &justification, &offset);
    GeomPosUtil::getOrAddGeomPositioningCell(member)->setZJustification(0, justification);
    return Err_Success;
}

Err writeHorizontal(FamilyInstance* member, BeamHJustification::Enum value) {
    if (!isPositioned(*member))
        return member->getFamInstCurveDriverForWrite()->setBeamHJustification(member, value);
    YJustification::Enum justification = YJustification::Center;
    GeomPosUtil::TranslateOldHJust2NewYJust(value, &justification);
    GeomPosUtil::getOrAddGeomPositioningCell(member)->setYJustification(0, justification);
    return Err_Success;
}

// ---- The height of an end ----------------------------------------------------------------------------------------

// An end that gets a height of its own leaves its plane and its join.
Err writeEndElevation(FamilyInstance* beam, int end, double value) {
    FamInstCurveDriver* driver = beam->getFamInstCurveDriverForWrite();
    const Level* level = getReferenceLevel(*beam, *driver);
    if (!level)
        return A_WARNED(Err_Failure, "Cannot set end offset due to missing Ref Level in FamInstDrvr");
    const double height = level->getElevation() + value;
    if (almostEqual(getEndHeight(*driver, end), height))
        return Err_Success;
    if (!driver->hasComputedSketchPlane(beam)) {
        const ElementId plane = beam->getAssocSketchPlaneId();
        driver->dissociateFromSketchPlane(beam);
        DetachFromSketchPlaneWarning(beam->getId(), plane).updateWarning(beam->getDocument(), true);
    }
    if (const Err err = driver->detachFromJoinedElems(beam, end, true, false))
        return err;
    beam->preTouch();
    beam->markAtomTouched(AtomType::Param, end ? STRUCTURAL_BEAM_END1_ELEVATION : STRUCTURAL_BEAM_END0_ELEVATION);
    XYZ ends[2];
    driver->getEnds(&ends[0], &ends[1]);
    ends[end].z = height;
    return driver->setCurveEnd(beam, end, ends[end], false);
}

// A column holds the end at a distance from its own.
bool isBeamEndElevationLocked(const FamilyInstance& member, int end) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    return driver && member.getStructType() == StructuralType::Beam &&
           driver->isAttachedToColumn(&member, end, nullptr) && !driver->isPrimaryBeamInColumnJoin(&member, end) &&
           driver->attachmentData().getAttachmentType(end) == FamInstStructuralAttachment::AttachmentType::Distance;
}

TrueFalseMaybe canTurnUpright(const FamilyInstance& member, const FamInstCurveDriver& driver) {
    XYZ normal;
    const bool liesLevel = member.getAssocSketchPlaneId().isValid() && member.shouldHaveAssocSketchPlane() &&
                           !member.getSketchPlaneParams(nullptr, &normal) && vecsAreParallel(normal, {0, 0, 1});
    return driver.hasComputedSketchPlane(&member) || member.getStructType() != StructuralType::Beam || liesLevel
               ? TrueFalseMaybe::False
               : TrueFalseMaybe::Maybe;
}

}  // namespace

Owner<ParameterValue> readFramingParam(const FamilyInstance& member, ElementId id) {
    if (id == STRUCTURAL_ELEVATION_AT_TOP || id == STRUCTURAL_ELEVATION_AT_BOTTOM)
        return readReach(member, id == STRUCTURAL_ELEVATION_AT_TOP);
    if (id == STRUCTURAL_REFERENCE_LEVEL_ELEVATION)
        return readLevelElevation(member);
    if (id == BEAM_V_JUSTIFICATION_OTHER_VALUE)
        return readVertical(member, true);
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        return id == STRUCTURAL_FRAME_CUT_LENGTH ? refuse(Err_Failure) : Value();
    if (const int end = getSupportEnd(id); end >= 0)
        return give(driver->getSupport(end));
    if (const int end = getElevationEnd(id); end >= 0 && isBeam(&member)) {
        const Level* level = getReferenceLevel(member, *driver);
        return level ? give(getEndHeight(*driver, end) - level->getElevation()) : refuse(Err_NotFound);
    }
    if (id == BEAM_V_JUSTIFICATION)
        return readVertical(member, false);
    if (id == BEAM_H_JUSTIFICATION)
        return readHorizontal(member, *driver);
    if (id == STRUCTURAL_BEAM_ORIENTATION)
        return give(static_cast<int>(driver->getBeamOrientation()));
    if (id == STRUCTURAL_FRAME_CUT_LENGTH) {
        double length = 0.0;
        const Err err = driver->getCutLength(&member, &length);
        return err ? refuse(err) : give(length);
    }
    if (id == INSTANCE_REFERENCE_LEVEL_PARAM)
        return give(getReferenceLevelId(member, *driver));
    if (id == STRUCT_FRAM_JOIN_STATUS && !DebugModes::DisallowJoinForStructuralFramingEndDisabled)
        return give(driver->noJoinAtEnd(0) || driver->noJoinAtEnd(1) ? 1 : 0);
    return Value();
}

Err writeFramingParam(FamilyInstance* member, ElementId id, const ParameterValue& value) {
    if (id == BEAM_V_JUSTIFICATION_OTHER_VALUE)
        return writeVerticalOffset(member, value.asDouble());
    if (!member->getFamInstCurveDriver())
        return Err_NotFound;
    FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite();
    if (id == INSTANCE_REFERENCE_LEVEL_PARAM) {
        driver->setRefLevelId(member, value.asElementId(), true);
        member->markAtomTouched(AtomType::Param, id);
        return Err_Success;
    }
    if (const int end = getSupportEnd(id); end >= 0)
        return driver->setSupport(member, end, value.asInteger());
    if (const int end = getElevationEnd(id); end >= 0 && isBeam(member))
        return writeEndElevation(member, end, value.asDouble());
    if (!isOneOf(id, {BEAM_V_JUSTIFICATION, BEAM_H_JUSTIFICATION, STRUCTURAL_BEAM_ORIENTATION}))
        return Err_NotFound;
    const ADocument* doc = member->getDocument();
    if (const ParamDef* choices = getParamDef(doc, id); !choices || !choices->isValidValue(doc, value.asStorage()))
        return Err_InvalidInput;
    if (id == BEAM_V_JUSTIFICATION)
        return writeVertical(member, static_cast<BeamVJustification::Enum>(value.asInteger()));
    if (id == BEAM_H_JUSTIFICATION)
        return writeHorizontal(member, static_cast<BeamHJustification::Enum>(value.asInteger()));
    return driver->setBeamOrientation(member, static_cast<BeamOrientation::Enum>(value.asInteger()));
}

TrueFalseMaybe canChangeFramingParam(const FamilyInstance& member, ElementId id) {
    const int end = getElevationEnd(id);
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    if ((end >= 0 || id == BEAM_V_JUSTIFICATION || id == BEAM_H_JUSTIFICATION) &&
        (structure.fixesJustification(&member) || (end >= 0 && isBeamEndElevationLocked(member, end))))
        return TrueFalseMaybe::False;
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        return TrueFalseMaybe::Maybe;
    if (id == BEAM_V_JUSTIFICATION_OTHER_VALUE) {
        if (isPositioned(member))
            return areEndsAlike(member) ? TrueFalseMaybe::True : TrueFalseMaybe::False;
        return driver->getBeamVJustification() == BeamVJustification::Other ? TrueFalseMaybe::Maybe
                                                                            : TrueFalseMaybe::False;
    }
    return id == STRUCTURAL_BEAM_ORIENTATION ? canTurnUpright(member, *driver) : TrueFalseMaybe::Maybe;
}
