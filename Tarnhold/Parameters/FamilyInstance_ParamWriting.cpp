// Which parameters of an instance can be changed, and what a change does.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Hosting/FamInstUtil.h"
#include "Hosting/HostQueries.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Loadwise/AnalyticalModel.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/FamInstValueSteps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/Pick.h"
#include "Placement/AfterMoves.h"
#include "Placement/GroundBelow.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PartsOfWholes.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <cmath>

namespace {

using End = FamInstBaseOrTop;

const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CantEditWhileGrouped, FailureSeverity::Error, {"String_Family_CantEditWhileGrouped"}),
    defineFailure(AutoRouteFailures::DistributionTypeInvalid, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_DISTRIBUTIONSYS_ONPANEL"}),
    defineFailure(AutoRouteFailures::UtilizationCoefficientOutOfRange, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_COEFFICIENT_UTILIZATION"}),
};

// The end of a column that a parameter is about.
struct EndParam {
    End::Enum end;
    enum Kind { None, Level, LevelOffset } kind = None;
    explicit operator bool() const { return kind != None; }
};
EndParam getEndParam(ElementId id) {
    struct Row {
        ElementId id;
        EndParam param;
    };
    static constexpr Row kRows[] = {
        {FAMILY_BASE_LEVEL_PARAM, {End::Base, EndParam::Level}},
        {SCHEDULE_BASE_LEVEL_PARAM, {End::Base, EndParam::Level}},
        {FAMILY_TOP_LEVEL_PARAM, {End::Top, EndParam::Level}},
        {SCHEDULE_TOP_LEVEL_PARAM, {End::Top, EndParam::Level}},
        {FAMILY_BASE_LEVEL_OFFSET_PARAM, {End::Base, EndParam::LevelOffset}},
        {SCHEDULE_BASE_LEVEL_OFFSET_PARAM, {End::Base, EndParam::LevelOffset}},
        {FAMILY_TOP_LEVEL_OFFSET_PARAM, {End::Top, EndParam::LevelOffset}},
        {SCHEDULE_TOP_LEVEL_OFFSET_PARAM, {End::Top, EndParam::LevelOffset}},
    };
    for (const Row& row : kRows)
        if (row.id == id)
            return row.param;
    return {End::Base, EndParam::None};
}

bool isLevelPlane(const FamilyInstance& instance) {
    bool isLevel = false;
    instance.getWorkPlaneRefId(&isLevel);
    return isLevel;
}

bool isUtilizationComputed(const FamilyInstance& instance) {
    const Owner<ParameterValue> value = instance.getParameterValue(LIGHT_UTILIZATION_COEFFICIENT_COMPUTED);
    return value && value->isInteger() && value->asInteger() == 1;
}

// The parts of a component take their values and their places from it; what is noted on them is their own.
bool isSetBySuperInstance(const FamilyInstance& part, ElementId id) {
    const Family* family = part.getFamInstFamily();
    if (family && family->getDefaultParams()->lookup(id))
        return true;
    const ParamDef* definition = id.getInt() < 0 ? getParamDef(part.getDocument(), id) : nullptr;
    return definition && definition->getStorageType() != StorageTypeEnum::STU_STRING;
}

// ---- Writing -----------------------------------------------------------------------------------------------------
// Each writer takes the parameters that are its own; Err_NotFound passes them on.

class ParamWriter {
public:
    ParamWriter(FamilyInstance& instance, ElementId id, const ParameterValue& value)
        : m_instance(instance),
          m_id(id),
          m_param(InstanceParam::find(id)),
          m_value(value),
          m_doc(instance.getDocument()) {}

    Err writePlace() {
        if (const EndParam param = getEndParam(m_id))
            return writeEnd(param);
        if (m_id == FAMILY_LEVEL_PARAM)
            return writeLevel();
        return m_id == INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM ? writeScheduleLevel() : Err_NotFound;
    }

    Err writeHeight() {
        const double value = m_value.asDouble();
        if (m_id == INSTANCE_ELEVATION_PARAM && showsWorkPlaneElevation(&m_instance))
            return writeWorkPlaneElevation(value);
        const bool isOffset = m_id == INSTANCE_FREE_HOST_OFFSET_PARAM;
        if ((isOffset || m_id == INSTANCE_ELEVATION_PARAM) && adaptiveInstBehavesLikeWPB(&m_instance))
            return AdaptiveInstParamUtils::setOffsetOrElevation(&m_instance, isOffset, value);
        if (m_id == INSTANCE_HEAD_HEIGHT_PARAM)
            return setHeight(value - getSymbolWindowHeight(&m_instance));
        return isOneOf(m_id, {INSTANCE_ELEVATION_PARAM, INSTANCE_SILL_HEIGHT_PARAM, FLOOR_HEIGHTABOVELEVEL_PARAM,
                              INSTANCE_FREE_HOST_OFFSET_PARAM})
                   ? setHeight(value)
                   : Err_NotFound;
    }

    Err writeLength() {
        if (m_id == CURVE_ELEM_LENGTH && isMullion(&m_instance))
            return Err_Success;  // the grid's
        const GenFamInstCurveDriver* driver = m_instance.getGenFamInstCurveDriver();
        // The length that a family has from its line is written when that has got it.
        const bool isOfLine =
            m_id == FAMILY_LINE_LENGTH_PARAM && driver && !m_doc->getRegenStepRepository()->isRegenerating();
        if (m_id != INSTANCE_LENGTH_PARAM && !isOfLine)
            return Err_NotFound;
        const Family* family = m_instance.getFamInstFamily();
        if (!driver || (hasLevelRefs(&m_instance, false) && !(family && family->isInPlace())))
            return A_WARNED(Err_Failure, "Setting length for non-curve-driven family");
        m_doc->preTouchElement(&m_instance);
        return changeCurveInElem(m_value.asDouble() - driver->getLength(), &m_instance);
    }

    // What the family defines. Its formulas see the new value first.
    Err writeFamilyParam() {
        Err err = Err_InvalidInput;
        if (m_value.isString())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asString());
        else if (m_value.isInteger())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asInteger());
        else if (m_value.isDouble())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asDouble());
        else if (m_value.isElementId())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asElementId());
        return err == Err_NotApplicable ? Err_NotFound : err;
    }

    Err writeAppearance() {
        if (m_id == STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE &&
            m_instance.getTopAnalyticalPlane().getInt() != AnalyticalPlaneCode::HorizontalShift2)
            return m_instance.setTopAnalyticalPlane(m_value.asElementId(), true);
        return m_id == ELEM_TYPE_LABEL ? ElemTypeLabelUtil::setParameterValue(&m_instance, &m_value) : Err_NotFound;
    }

    // Refusals that the user hears of; anything else goes on.
    Err check() {
        if (m_instance.getSuperInstanceId().isValid() && isSetBySuperInstance(m_instance, m_id) &&
            isRefusedAsGiven(m_instance))
            return Err_Failure;
        if (isOneOf(m_id, {SCHEDULE_BASE_LEVEL_PARAM, SCHEDULE_TOP_LEVEL_PARAM}) && m_instance.isElementGroupMember())
            return post(FamilyFailures::CantEditWhileGrouped, true);
        // The next change of another group would take it back.
        if ((isOneOf(m_id, {INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_HEAD_HEIGHT_PARAM, INSTANCE_ELEVATION_PARAM,
                            INSTANCE_FREE_HOST_OFFSET_PARAM, FAMILY_LEVEL_PARAM, FAMILY_BASE_LEVEL_PARAM,
                            FAMILY_TOP_LEVEL_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM,
                            SCHEDULE_BASE_LEVEL_OFFSET_PARAM, SCHEDULE_TOP_LEVEL_OFFSET_PARAM}) ||
             (m_param && m_param->repeated == InstanceParam::Repeated::TellsPlace)) &&
            !m_instance.isInAFamily() && !m_doc->getRegenStepRepository()->isRegenerating() &&
            isHeldByGroup(m_instance))
            return post(FamilyFailures::CantEditWhileGrouped, true);
        if (isOneOf(m_id, {HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM, HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS})) {
            const Owner<ParameterValue> current = m_instance.getParameterValue(m_id);
            const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
            if (current && current->isElementId() &&
                !systems.canChangeDistributionSystem(&m_instance, current->asElementId(), m_value.asElementId()))
                return post(AutoRouteFailures::DistributionTypeInvalid, false);
        }
        if (m_id == LIGHT_UTILIZATION_COEFFICIENT && !isUtilizationComputed(m_instance) &&
            (m_value.asDouble() < 0.001 || m_value.asDouble() > 1.0))
            return post(AutoRouteFailures::UtilizationCoefficientOutOfRange, true);
        return Err_Success;
    }

private:
    Err post(const FailureDefinitionId& id, bool showsInstance) {
        Owner<FailureMessage> message(new FailureMessage(id));
        if (showsInstance)
            message->setRefsToShow(m_instance.getId());
        m_doc->postFailure(std::move(message));
        return Err_Failure;
    }

    void touch() { m_instance.markAtomTouched(AtomType::Param, m_id); }

    Err writeEnd(const EndParam& param) {
        switch (param.kind) {
            case EndParam::Level:
                return writeEndLevel(param.end);
            default:
                return writeLevelOffset(param.end);
        }
    }

    bool hasRef(End::Enum end) const {
        const FamilyRef* ref = m_instance.getFamilyRef(end);
        if (ref && !asKindOf<const FamilyLevelRef>(ref) && !m_instance.isCurveDrivenColumn())
            return false;  // the ends of a beam refer to something else
        if (m_instance.getNumRefIds() > end)
            return true;
        A_WARN(end == End::Base ? "Instance has no refs" : "Instance has no other ref");
        return false;
    }

    void replaceLevelRef(End::Enum end, ElementId level, double offset) {
        const auto* old = asKindOf<const FamilyLevelRef>(m_instance.getFamilyRef(end));
        m_instance.setFamilyRef(end, new FamilyLevelRef(level, offset, old ? old->getAttachedElem() : ElementId()));
    }

    Err writeEndLevel(End::Enum end) {
        if (!hasRef(end))
            return Err_Failure;
        const ElementId level = m_value.asElementId();
        if (m_instance.getStructType() == StructuralType::Column)
            moveAnalyticalPlane(end, level);
        if (m_instance.isCurveDrivenColumn())
            m_instance.setRefId(end, level);
        else
            replaceLevelRef(end, level, m_instance.getRefLevelOffset(end));
        if (end == End::Base && hasLevelRefs(&m_instance, true))
            m_instance.setAssocLevelId(level);
        m_instance.markAtomTouched(AtomType::Param,
                                   end == End::Base ? FAMILY_BASE_LEVEL_PARAM : FAMILY_TOP_LEVEL_PARAM);
        return Err_Success;
    }

    // The analytical model ended at the same level, so it goes along.
    void moveAnalyticalPlane(End::Enum end, ElementId level) {
        const ElementId old = m_instance.getRefId(end);
        if (end == End::Top) {
            if (old == m_instance.getTopAnalyticalPlane() && m_instance.setTopAnalyticalPlane(level, true))
                A_WARN("Unable to set Top Analytical Plane when Top Level changed");
        } else if (old == m_instance.getBottomAnalyticalPlane()) {
            if (m_instance.setBottomAnalyticalPlane(level, true))
                A_WARN("Unable to set Bottom Analytical Plane when Base Level changed");
        } else if (AnalyticalModel* model = m_instance.getAnalyticalModelForWrite()) {
            constexpr auto atBase = AnalyticalDirection::ColumnBottom;
            if (model->getProjectionDatumPlane(atBase) == old)
                model->setProjectionDatumPlane(atBase, level);
        }
    }

    Err writeLevelOffset(End::Enum end) {
        const double offset = m_value.asDouble();
        if (!hasRef(end) || !levelOffsetChangeIsValid(&m_instance, end, offset))
            return Err_Failure;
        m_doc->preTouchElement(&m_instance);
        if (StructColumnCurveDriver* column = m_instance.getStructColumnCurveDriverForWrite()) {
            if (const Err err = column->setRefLevelOffset(&m_instance, end, offset,
                                                          m_doc->getRegenStepRepository()->isRegenerating()))
                return err;
        } else {
            replaceLevelRef(end, m_instance.getRefId(end), offset);
        }
        touch();
        return Err_Success;
    }

    Err writeLevel() {
        if (m_instance.isWorkPlaneBasedInst())
            return A_WARNED(Err_NotApplicable, "What lies on a face or a plane has no level of its own");
        const Element* host = m_instance.getHostElem();
        const ElementId former = m_instance.getAssocLevelId();
        const bool isInSlab =
            asKindOf<const SketchedHost>(host) || (asKindOf<const FamilyInstance>(host) && !isWallFamilyInstance(host));
        if (isInSlab && m_value.asElementId() != former)
            return Err_NotApplicable;  // it would stay in its ceiling
        const double elevation = m_instance.getElevation();
        bringToLevel(&m_instance, m_value.asElementId());
        m_instance.setElevation(elevation);  // a wall that was drawn in place does not reach everywhere
        if (std::abs(m_instance.getElevation() - elevation) > kVecTolerance) {
            bringToLevel(&m_instance, former);
            return Err_NotApplicable;
        }
        m_instance.markAtomTouched(AtomType::AssocLevel);  // it goes there at once
        return Err_Success;
    }

    Err writeScheduleLevel() {
        if (!m_instance.isWorkPlaneBasedInst() && !adaptiveInstBehavesLikeWPB(&m_instance))
            return A_WARNED(Err_NotApplicable, "Asking for Schedule Level in a non-workplane-based instance");
        if (isLevelPlane(m_instance))
            return A_WARNED(Err_NotApplicable, "Setting Schedule Level in an instance with a level-based work plane");
        m_instance.setScheduleOnlyLevelId(m_value.asElementId(), false);
        return Err_Success;
    }

    Err setHeight(double height) {
        if (std::abs(height - m_instance.getHeightAboveLevel()) <= kVecTolerance)
            return Err_Success;
        m_instance.setHeightAboveLevel(height);
        if (FamInstUserData* data = m_instance.getFamInstUserData();
            data && m_instance.getCategoryId() == OST_StructuralFoundation) {
            const Pick pick = m_instance.getWholeElementPick();
            kvo::Set<ElementId> moved{m_instance.getId()};
            data->preMoveUpdateIfNeeded(m_doc, {&pick}, &moved, pick, FamInstUserData::Access(&m_instance, data));
        }
        m_instance.markAtomTouched(m_instance.canMoveElevation() ? AtomType::Elevation : AtomType::InstanceTransform);
        touch();
        return Err_Success;
    }

    // Only an upright plane lets the instance be moved up and down.
    Err writeWorkPlaneElevation(double value) {
        double current = 0.0;
        bool isVertical = false;
        if (calcWorkPlaneElevation(&m_instance, &current, &isVertical))
            return Err_Failure;
        if (std::abs(value - current) <= kVecTolerance || !isVertical)
            return Err_Success;
        XYZ origin;
        m_instance.getInstanceOrigin(&origin);
        origin.z = origin.z + value - current;
        if (!m_instance.getPointOnFaceDriver())
            m_instance.setInstanceOrigin(origin);
        else if (moveOnFace(origin))
            return Err_Failure;
        touch();
        return Err_Success;
    }

    Err moveOnFace(const XYZ& origin) {
        PointOnFaceDriver* driver = m_instance.getPointOnFaceDriverForWrite();
        XYZ direction;
        m_instance.getRefDir(&direction);
        if (driver->isFree()) {
            XYZ normal;
            m_instance.getPlacementNormal(&normal);
            const Err err = driver->setData(m_doc, Pick(), origin, &direction, true, &normal);
            m_instance.setRefDir(direction);
            return err;
        }
        const Element* host = m_doc->getElement(driver->getGeomRef().getElementId());
        Pick pick;
        if (!host)
            return A_WARNED(Err_Failure, "No element");
        if (!host->convertGeomRefToPick(driver->getGeomRef(), &pick))
            return A_WARNED(Err_Failure, "Can't convert GeomRef to Pick");
        const Err err = driver->setData(m_doc, pick, origin, &direction, false, nullptr);
        if (!err)
            m_instance.setRefDir(direction);  // it is kept in the frame on the face, which may have turned
        return err;
    }

    FamilyInstance& m_instance;
    const ElementId m_id;
    const InstanceParam* const m_param;
    const ParameterValue& m_value;
    ADocument* m_doc;
};

}  // namespace

Err FamilyInstance::setParameterValueImpl(ElementId id, const ParameterValue* value) {
    const ParamStorage asked = value->asStorage();
    if (isLengthTooLong(getDocument(), id, asked))
        return Err_InvalidInput;
    // A value that is there leaves nothing to undo, unless the same change has asked for another one.
    ParamStorage current, underway;
    const bool isUnderway = !m_pInputInstParams->getParam_(id, &underway) && !(underway == asked);
    if (!isUnderway && getParamValue(this, id, &current) == Err_Success && current == asked)
        return Err_Success;
    EarlierCalls::noteMoved(getDocument(), {getId()});
    for (int i = 0; i < m_refs.size(); ++i)
        if (FamilyRef* ref = m_refs[i])
            if (const Err err = ref->setParameterValue(this, id, value); err != Err_NotFound)
                return err;
    ParamWriter writer(*this, id, *value);
    if (const Err err = writer.check())
        return err;
    if (const InstanceParam* param = InstanceParam::find(id))
        if (const Err err = param->change(this, *value); err != Err_NotFound)
            return err;
    if (const Err err = writer.writePlace(); err != Err_NotFound)
        return err;
    if (m_oFamInstUserData) {
        const FamInstUserData::Access access(this, m_oFamInstUserData);
        if (!m_oFamInstUserData->setParameterValue(this, id, value, access))
            return Err_Success;
    }
    if (m_oFamInstSpec)
        if (const Err err = m_oFamInstSpec->setParameterValue(id, value); err != Err_NotFound)
            return err;
    for (const auto write : {&ParamWriter::writeHeight, &ParamWriter::writeLength, &ParamWriter::writeFamilyParam,
                             &ParamWriter::writeAppearance})
        if (const Err err = (writer.*write)(); err != Err_NotFound)
            return err;
    const Err err = InsertableInst::setParameterValueImpl(id, value);
    return err == Err_NotFound ? AdaptiveInstParamUtils::setValueOfPoint(this, id, value) : err;
}

// ---- What can be changed -----------------------------------------------------------------------------------------

namespace {

TrueFalseMaybe is(bool answer) { return answer ? TrueFalseMaybe::True : TrueFalseMaybe::False; }
constexpr TrueFalseMaybe kGoOn = TrueFalseMaybe::Maybe;

TrueFalseMaybe canChangeFamilyParam(const FamilyInstance& instance, ElementId id) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return kGoOn;
    if (id == INSTANCE_LENGTH_PARAM || id == FAMILY_LINE_LENGTH_PARAM || family->isReportingParam(id))
        return TrueFalseMaybe::False;
    return type->getParams().isInstanceParam(id) ? is(!type->getParams().getExpression(id)) : kGoOn;
}

TrueFalseMaybe canChangeEnd(const FamilyInstance& instance, ElementId id, const EndParam& param) {
    switch (param.kind) {
        case EndParam::Level:  // in a group, who writes a scheduled one is told why it stays
            return is(isBetweenLevels(instance) &&
                      (!instance.isElementGroupMember() ||
                       isOneOf(id, {SCHEDULE_BASE_LEVEL_PARAM, SCHEDULE_TOP_LEVEL_PARAM})));
        case EndParam::LevelOffset:
            return is(isBetweenLevels(instance) && instance.getRefId(param.end).isValid() &&
                      !instance.isAttachedAndActive(param.end, true));
        default:
            return kGoOn;
    }
}

TrueFalseMaybe canChangeLevel(const FamilyInstance& instance, ElementId id) {
    if (id == INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM)
        return is(!(instance.isWorkPlaneBasedInst() || adaptiveInstBehavesLikeWPB(&instance)) ||
                  !isLevelPlane(instance));
    if (id == INSTANCE_REFERENCE_LEVEL_PARAM)
        return instance.getSketchPlaneAssocLevelId().isValid() ? TrueFalseMaybe::False : kGoOn;
    if (id != FAMILY_LEVEL_PARAM)
        return kGoOn;
    if (isDoorOrWindow(&instance))
        return TrueFalseMaybe::True;
    const FamilySymbol* type = instance.getComputedSymbol();
    const bool isPanel = isCurtainPanel(&instance);
    return is(!isBetweenLevels(instance) && !instance.getCurveDriver() && !isMullion(&instance) &&
              (!isPanel || DebugModes::CurtainPanelsHaveEditableLevelParameter) &&
              (isPanel || (type && type->isStandAlone())) && instance.getCategoryId() != OST_TitleBlocks &&
              instance.getAssocLevelId().isValid() && !instance.isElementGroupMember());
}

TrueFalseMaybe canChangeHeight(const FamilyInstance& instance, ElementId id) {
    if (id == INSTANCE_ELEVATION_PARAM && showsWorkPlaneElevation(&instance)) {
        bool isVertical = false;
        return is(!calcWorkPlaneElevation(&instance, nullptr, &isVertical) && isVertical);
    }
    if (id == INSTANCE_ELEVATION_PARAM && adaptiveInstBehavesLikeWPB(&instance)) {
        bool isEditable = false;
        return is(!AdaptiveInstParamUtils::getOffsetOrElevation(&instance, false, nullptr, &isEditable) && isEditable);
    }
    // One height follows from the other.
    if (id == INSTANCE_SILL_HEIGHT_PARAM && PEP::isBoundProp(&instance, INSTANCE_HEAD_HEIGHT_PARAM))
        return TrueFalseMaybe::False;
    if (id == INSTANCE_HEAD_HEIGHT_PARAM && PEP::isBoundProp(&instance, INSTANCE_SILL_HEIGHT_PARAM))
        return TrueFalseMaybe::False;
    return kGoOn;
}

TrueFalseMaybe canChangeByKind(const FamilyInstance& instance, ElementId id) {
    if (isOneOf(id, {FAMILY_WIDTH_PARAM, FAMILY_HEIGHT_PARAM}) && isCurtainPanel(&instance))
        return TrueFalseMaybe::False;
    if (id == INSTANCE_STRUCT_USAGE_PARAM && !isBeam(&instance) && !isBrace(&instance))
        return TrueFalseMaybe::False;  // what else there is has one use, such as an arch drawn in place
    // Its grid line tells how long a mullion is, and its handrail where a support stands.
    if ((id == CURVE_ELEM_LENGTH && isMullion(&instance)) ||
        (isOneOf(id, {FAMILY_LEVEL_PARAM, INSTANCE_FREE_HOST_OFFSET_PARAM}) && instance.isLockedByElement() &&
         FamilyUtil::isRailingSupport(&instance)))
        return TrueFalseMaybe::False;
    bool isHeld = false;
    if (isOneOf(id, {PHASE_CREATED, PHASE_DEMOLISHED}) &&
        (isCurtainPanel(&instance) || isMullion(&instance) || instance.isTrussMember() ||
         (instance.isJoistSystemBeam(&isHeld) && isHeld)))
        return TrueFalseMaybe::False;
    if (id == LIGHT_UTILIZATION_COEFFICIENT)
        return isUtilizationComputed(instance) ? TrueFalseMaybe::False : kGoOn;
    if (id == LIGHT_UTILIZATION_COEFFICIENT_COMPUTED) {
        const FamilySymbol* type = instance.getComputedSymbol();
        const Owner<ParameterValue> cache = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE);
        const Owner<ParameterValue> file = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE);
        return is((cache && !cache->asString().empty()) || (file && hasPhotometricFile(file->asString())));
    }
    return isOneOf(id, {ROOF_SLOPE, SHEET_SCALE, SHEET_WIDTH, SHEET_HEIGHT, CURTAIN_WALL_PANELS_WIDTH,
                        CURTAIN_WALL_PANELS_HEIGHT})
               ? TrueFalseMaybe::False
               : kGoOn;
}

}  // namespace

bool FamilyInstance::isParameterModifiableImpl(ElementId id) const {
    for (const FamilyRef* ref : m_refs)
        if (const TrueFalseMaybe answer = ref ? ref->isParameterModifiable(this, id) : kGoOn; answer != kGoOn)
            return answer == TrueFalseMaybe::True;
    if (m_superInstanceId.isValid() && isSetBySuperInstance(*this, id))
        return false;
    if (const EndParam param = getEndParam(id))
        return canChangeEnd(*this, id, param) == TrueFalseMaybe::True;
    if (const TrueFalseMaybe answer = canChangeFamilyParam(*this, id); answer != kGoOn)
        return answer == TrueFalseMaybe::True;
    if (const InstanceParam* param = InstanceParam::find(id))
        return param->isChangeable(*this) &&
               (!m_oFamInstUserData || m_oFamInstUserData->isParameterModifiable(this, id));
    for (const auto ask : {&canChangeByKind, &canChangeLevel, &canChangeHeight})
        if (const TrueFalseMaybe answer = ask(*this, id); answer != kGoOn)
            return answer == TrueFalseMaybe::True;
    if (m_oFamInstUserData && !m_oFamInstUserData->isParameterModifiable(this, id))
        return false;
    Arr<ElementId> ofPoint;
    const PointElement* point = AdaptiveInstParamUtils::getDrivingPoint(this);
    if (point)
        point->listPlacementParameters(&ofPoint);
    if (ofPoint.contains(id))
        return point->isParameterModifiable(id);
    // What the instance works out by itself can be changed where it can be read: the definition says if it is for show.
    return InsertableInst::isParameterModifiableImpl(id) || !getErrFromParameterValue(getParameterValue(id));
}

bool FamilyInstance::isValidParameterValueImpl(ElementId id, const ParameterValue* value,
                                               Owner<FailureMessage>* failure) const {
    constexpr int degrees = 15;
    if (id != STRUCTURAL_BEND_DIR_ANGLE)
        return InsertableInst::isValidParameterValueImpl(id, value, failure);
    const double full = AUnits::getUniversalUnits(degrees, 360.0);
    if (value->asDouble() - -full > kVecTolerance && full - value->asDouble() > kVecTolerance)
        return true;
    if (failure) {
        const ADocument* doc = getDocument();
        failure->reset(new FailureMessage(GeneralFailures::EnterValueBetween));
        (*failure)->setMessageStrings(formatAngle(doc, -full), formatAngle(doc, full));
        (*failure)->setFailingElement(getId());
    }
    return false;
}
