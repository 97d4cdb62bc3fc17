#include "TovelDB/Copying/RegisterSettings.h"

#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValueSet.h"

#include <algorithm>

bool RegisterSettings::areOthers(const Comparison& comparison) {
    return std::ranges::any_of(getAll(),
                               [&](const RegisterSettings* one) { return one->m_takeOver(comparison, nullptr); });
}

void RegisterSettings::takeOver(const Comparison& comparison, Element* target) {
    for (const RegisterSettings* one : getAll())
        one->m_takeOver(comparison, target);
}

// Values that elements of any kind store, such as names and comments. Numbers are unique to each element, and the
// height depends on its position.
static bool takeOverValues(const RegisterSettings::Comparison& comparison, Element* target) {
    Arr<ElementId> ids;
    comparison.own.getIntParams().listParams(&ids);
    comparison.own.getDoubleParams().listParams(&ids);
    comparison.own.getAStringParams().listParams(&ids);
    comparison.own.getElementIdParams().listParams(&ids);
    bool isOther = false;
    for (const ElementId id : ids) {
        ParamStorage own, original;
        comparison.own.getParameterStorage(id, &own);
        const bool isKnown = comparison.original.getParameterStorage(id, &original);
        if (isKnown && original.getStorageType() == StorageTypeEnum::STU_ELEMENTID)
            original = ParamStorage(comparison.twinOf(original.getElemId()));
        if (id == ROOM_NUMBER || id == INSTANCE_ELEVATION_PARAM || (isKnown && original == own))
            continue;
        isOther = true;
        if (target)
            target->setParameterStorage(id, own);
    }
    return isOther;
}
static const RegisterSettings kValues(takeOverValues);
