// Transfers the settings of individual components.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/InstanceParam.h"
#include "Placement/InsertableInstTrfRegenStep.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

using Comparison = RegisterSettings::Comparison;

bool takeOverType(const Comparison& comparison, FamilyInstance* target) {
    const ElementId own = comparison.own.getTypeId();
    if (own == comparison.twinOf(comparison.original.getTypeId()))
        return false;
    if (target)
        target->changeTypeIdInternal(own, nullptr, false);
    return true;
}

// Includes requested values that haven't been applied yet.
FamilyParams getValues(const FamilyInstance& instance) {
    FamilyParams values = instance.getInstanceParams();
    values.setOrAddParams(nullptr, instance.getInputInstanceParams());
    return values;
}

// The id of the corresponding parameter in the other component's family, which may be a different one of the same
// series.
ElementId findParamOf(const FamilyInstance& other, ElementId paramId) {
    const Family* family = other.getFamInstFamily();
    if (!family || family->getDefaultParams()->lookup(paramId))
        return paramId;
    const ElementId sameName = findParamOfSameName(*family, paramId);
    return sameName.isValid() ? sameName : paramId;
}

// Between doors and other categories, lengths are not transferred, because their sizes are not comparable.
bool keepsLengths(const FamilyInstance& own, const FamilyInstance& target) {
    const ElementId before = own.getCategoryId(), now = target.getCategoryId();
    return before == now || (before != OST_Doors && now != OST_Doors);
}
bool isLength(const ADocument* doc, ElementId paramId) {
    const auto* definition = asKindOf<const ParamDefValue>(getParamDef(doc, paramId));
    return definition && definition->getUnitType() == UnitType::Length;
}

// Whether the value wasn't set by the user: it comes from a formula, or is new and equals the type's value.
bool isAutomaticValue(const FamilyInstance& own, const FamilyParam& param, bool isNew) {
    const FamilySymbol* type = own.getMasterFamilySymbol();
    ParamStorage ofType;
    return type && (type->getParams().getExpression(param.m_id) ||
                    (isNew && !type->getParams().getParam_(param.m_id, &ofType) && ofType == param.m_value));
}

bool takeOverValues(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    bool isOther = false;
    const FamilyParams params = getValues(own), due = getValues(original);
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId id = params[i].m_id;
        ParamStorage value;
        const bool isNew = due.getParam_(findParamOf(original, id), &value) != Err_Success;
        if ((!isNew && value == params[i].m_value) || isAutomaticValue(own, params[i], isNew))
            continue;
        isOther = true;
        const ElementId paramId = target ? findParamOf(*target, id) : ElementId();
        if (target && target->isParameterModifiable(paramId) &&
            (keepsLengths(own, *target) || !isLength(target->getDocument(), id)))
            target->setParameterValue(paramId, ParameterValue::create(params[i].m_value).get());
    }
    return isOther;
}

void setFlips(const FamilyInstance& own, bool alsoX, bool alsoY, FamilyInstance* target) {
    if (alsoX && target->flippedX() != own.flippedX())
        target->flipX();
    if (alsoY && target->getRawFlippedY() != own.getRawFlippedY())
        target->flipY();
}

bool takeOverFlips(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    // Flipping an in-place component moves it. In an array, only the first member decides.
    if (const Family* family = own.getId() == original.getId() ? nullptr : own.getFamInstFamily();
        family && family->isInPlace())
        return false;
    const bool isOtherX = own.flippedX() != original.flippedX(),
               isOtherY = own.getRawFlippedY() != original.getRawFlippedY();
    if (target)
        setFlips(own, isOtherX, isOtherY, target);
    return isOtherX || isOtherY;
}

// Settings apart from family parameters: built-in parameters, and those of nested parts.
Arr<ElementId> listSettings(const FamilyInstance& own) {
    Arr<ElementId> ids;
    for (const InstanceParam* param : InstanceParam::getAll())
        if (param->repeated != InstanceParam::Repeated::DescribesPosition &&
            (!param->isListed || param->isListed(own)) && param->isChangeable(own) == TrueFalseMaybe::True)
            ids.append(param->id);
    if (const FamInstUserData* data = own.getFamInstUserData())
        data->listParams(&own, &ids);
    Arr<ElementId> ofCells;
    for (int i = 0; i < own.getCells().size(); ++i)
        own.getCells().getCellByIndex(i)->listParams(&ofCells);
    for (const ElementId id : ofCells)
        if (own.isParameterModifiable(id))
            ids.append(id);
    return ids;
}

// For parameters that keep their choice, returns the user's choice instead of the resulting value.
Owner<ParameterValue> readSetting(const FamilyInstance& instance, ElementId id) {
    const InstanceParam* param = InstanceParam::find(id);
    ParamStorage choice;
    if (!param || param->repeated != InstanceParam::Repeated::KeepsItsChoice)
        return instance.getParameterValue(id);
    return instance.getParameterStorage(id, &choice) ? ParameterValue::create(choice) : Owner<ParameterValue>();
}

bool takeOverSettings(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    bool isOther = false;
    for (const ElementId id : listSettings(own)) {
        const Owner<ParameterValue> value = readSetting(own, id), due = readSetting(original, id);
        if (getErrFromParameterValue(value) || (due && value->isEqual(*due)))
            continue;
        isOther = isOther || !getErrFromParameterValue(due);  // values missing there depend on another setting
        if (target)
            target->setParameterValue(id, own.getParameterValue(id).get());
    }
    return isOther;
}

// Transfers the ends for which joining is disabled.
bool takeOverFreeEnds(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    const FamInstCurveDriver *due = original.getFamInstCurveDriver(), *driver = own.getFamInstCurveDriver();
    bool isOther = false;
    for (const int end : {0, 1}) {
        if (!due || !driver || driver->noJoinAtEnd(end) == due->noJoinAtEnd(end))
            continue;
        isOther = true;
        if (FamInstCurveDriver* theirs = target ? target->getFamInstCurveDriverForWrite() : nullptr)
            theirs->setNoJoinAtEnd(target, end, driver->noJoinAtEnd(end));
    }
    return isOther;
}

// How much higher it is mounted than another one, because it has another type or size.
double getRiseFrom(const FamilyInstance& other, const FamilyInstance& own) {
    const FamilySymbol* type = other.getComputedSymbol();
    return type ? getRiseInWall(own, *type) : 0.0;
}

// Transfers the height of an array member above its level or face, as long as it stays on its storey. This doesn't
// apply to columns, which extend between levels, or to members of repeated groups. `riseFromTarget` is that of `own`
// before the target got its type.
bool takeOverHeight(const Comparison& comparison, const FamilyInstance& original, const FamilyInstance& own,
                    FamilyInstance* target, double riseFromTarget) {
    DoubleParameterValue height(own.getHeightAboveLevel());
    bool isOnLevel = !own.isWorkPlaneBasedInst();
    if (!isOnLevel)
        own.getWorkPlaneRefId(&isOnLevel);
    const double rise = isOnLevel && !own.getCurveDriver() ? comparison.rise : 0.0;
    if (own.getId() == original.getId() || hasLevelRefs(&own, true) || own.isElementGroupMember() ||
        almostEqual(height.asDouble(), original.getHeightAboveLevel() + rise))
        return false;
    if (target && almostEqual(height.asDouble(), original.getHeightAboveLevel() + rise + getRiseFrom(original, own)))
        height = DoubleParameterValue(target->getHeightAboveLevel() + riseFromTarget);
    for (const ElementId id : {INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_FREE_HOST_OFFSET_PARAM, INSTANCE_ELEVATION_PARAM})
        if (target && target->getAssocLevelId() == own.getAssocLevelId() && target->isParameterModifiable(id) &&
            !target->setParameterValue(id, &height))
            break;
    return true;
}

// Transfers the vertical extent of a column. A copy on another storey has the levels of that storey. A slanted column
// ends where its line does.
bool takeOverReach(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    if (own.getId() == original.getId() || !hasLevelRefs(&own, true) || own.getRefId(0) != original.getRefId(0))
        return false;
    bool isOther = false;
    for (const int end : {0, 1}) {
        const DoubleParameterValue offset(own.getRefLevelOffset(end));
        if (own.getRefId(end) == original.getRefId(end) &&
            (own.isSlantedColumn() || almostEqual(offset.asDouble(), original.getRefLevelOffset(end))))
            continue;
        isOther = true;
        if (!target)
            continue;
        target->setRefId(end, own.getRefId(end));
        if (!own.isSlantedColumn())
            target->setParameterValue(end == 0 ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM,
                                      &offset);
    }
    return isOther;
}

bool takeOverHost(const Comparison& comparison, const FamilyInstance& original, const FamilyInstance& own,
                  FamilyInstance* target) {
    if (comparison.hasDefaultHost ||
        isFreeFamilySymbolElement(own.getComputedSymbol()) ||  // its host depends on the surroundings
        own.getRawHostId() == comparison.twinOf(original.getRawHostId()))
        return false;
    if (target && target->getDocument()->getElement(own.getRawHostId())) {
        target->changeHost(own.getRawHostId(), own.getHostParam());
        setFlips(own, true, true, target);  // it may have been rotated in the new wall
    }
    return true;
}

bool takeOver(const Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const FamilyInstance>(&comparison.original),
               *own = asKindOf<const FamilyInstance>(&comparison.own);
    auto* to = asKindOf<FamilyInstance>(target);
    if (!original || !own || own->getSuperInstanceId().isValid())
        return false;  // the containing component determines its settings
    // An original that was deleted from its document can't look up its category.
    const_cast<FamilyInstance*>(original)->setCachedCategoryIdIfUnset(own->getCategoryId());
    const double rise = to ? getRiseFrom(*to, *own) : 0.0;
    const bool isOther[] = {
        takeOverType(comparison, to),          takeOverValues(*original, *own, to),
        takeOverFlips(*original, *own, to),    takeOverSettings(*original, *own, to),
        takeOverFreeEnds(*original, *own, to), takeOverHeight(comparison, *original, *own, to, rise),
        takeOverReach(*original, *own, to),    takeOverHost(comparison, *original, *own, to)};
    return std::any_of(std::begin(isOther), std::end(isOther), [](bool is) { return is; });
}
const RegisterSettings kSettings(takeOver);

// Transfers the type of an in-place component, which it doesn't share with others.
bool takeOverOwnType(const Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const FamilySymbol>(&comparison.original),
               *own = asKindOf<const FamilySymbol>(&comparison.own);
    if (!original || !own || own->isASlave() || !own->isInplaceFamSym())
        return false;
    bool isOther = false;
    const FamilyParams& due = original->getParams();
    for (int i = 0; i < due.getNumNamedParams(); ++i) {
        const ElementId id = comparison.twinOf(due[i].m_id);
        ParamStorage value;
        if (own->getParams().getParam_(id, &value) || value == due[i].m_value)
            continue;
        isOther = true;
        if (target && target->isParameterModifiable(id))
            target->setParameterValue(id, ParameterValue::create(value).get());
    }
    return isOther;
}
const RegisterSettings kSettingsOfOwnType(takeOverOwnType);

}  // namespace
