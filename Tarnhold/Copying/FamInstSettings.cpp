// What is set on single components.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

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

// With those that were asked for and have not taken effect yet.
FamilyParams getValues(const FamilyInstance& instance) {
    FamilyParams values = instance.getInstanceParams();
    values.setOrAddParams(nullptr, instance.getInputInstanceParams());
    return values;
}

// What the value is called in the other one's family, which may be another one of the same series.
ElementId findParamOf(const FamilyInstance& other, ElementId paramId) {
    const Family* family = other.getFamInstFamily();
    if (!family || family->getDefaultParams()->lookup(paramId))
        return paramId;
    const ElementId sameName = findParamOfSameName(*family, paramId);
    return sameName.isValid() ? sameName : paramId;
}

// One that has become a window is as large as that is drawn, and the other way round.
bool keepsLengths(const FamilyInstance& own, const FamilyInstance& target) {
    const ElementId before = own.getCategoryId(), now = target.getCategoryId();
    return before == now || (before != OST_Doors && now != OST_Doors);
}
bool isLength(const ADocument* doc, ElementId paramId) {
    const auto* definition = asKindOf<const ParamDefValue>(getParamDef(doc, paramId));
    return definition && definition->getUnitType() == UnitType::Length;
}

bool takeOverValues(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    bool isOther = false;
    const FamilyParams params = getValues(own), due = getValues(original);
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId id = params[i].m_id;
        ParamStorage value;
        if (!due.getParam_(findParamOf(original, id), &value) && value == params[i].m_value)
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
    const bool isOtherX = own.flippedX() != original.flippedX(),
               isOtherY = own.getRawFlippedY() != original.getRawFlippedY();
    if (target)
        setFlips(own, isOtherX, isOtherY, target);
    return isOtherX || isOtherY;
}

bool takeOverHost(const Comparison& comparison, const FamilyInstance& original, const FamilyInstance& own,
                  FamilyInstance* target) {
    if (comparison.isWhereBrought ||
        isFreeFamilySymbolElement(own.getComputedSymbol()) ||  // it stands on what is there
        own.getRawHostId() == comparison.twinOf(original.getRawHostId()))
        return false;
    if (target && target->getDocument()->getElement(own.getRawHostId())) {
        target->changeHost(own.getRawHostId(), own.getHostParam());
        setFlips(own, true, true, target);  // it may have turned in the new wall
    }
    return true;
}

bool takeOver(const Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const FamilyInstance>(&comparison.original),
               *own = asKindOf<const FamilyInstance>(&comparison.own);
    auto* to = asKindOf<FamilyInstance>(target);
    if (!original || !own || own->getSuperInstanceId().isValid())
        return false;  // a part is as the whole has it
    const bool isOther[] = {takeOverType(comparison, to), takeOverValues(*original, *own, to),
                            takeOverFlips(*original, *own, to), takeOverHost(comparison, *original, *own, to)};
    return isOther[0] || isOther[1] || isOther[2] || isOther[3];
}
const RegisterSettings kSettings(takeOver);

// What was drawn in place has a type to itself.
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
