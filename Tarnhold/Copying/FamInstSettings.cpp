// What is set on single components.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"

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

bool takeOverValues(const FamilyInstance& original, const FamilyInstance& own, FamilyInstance* target) {
    bool isOther = false;
    const FamilyParams params = getValues(own), due = getValues(original);
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        if (!due.getParam_(params[i].m_id, &value) && value == params[i].m_value)
            continue;
        isOther = true;
        if (target && target->isParameterModifiable(params[i].m_id))
            target->setParameterValue(params[i].m_id, ParameterValue::create(params[i].m_value).get());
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
    if (own.getRawHostId() == comparison.twinOf(original.getRawHostId()))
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

}  // namespace
