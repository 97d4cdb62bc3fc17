/*
 * Builds the message from the parameter's name and the value as text.
 */
#include "TovelDB/Parameters/ValueRefusal.h"

#include "Ostrel/StdMessage.h"
#include "TovelDB/Parameters/ParamDef.h"

StdMessage describeRefusal(const ADocument* doc, const ParamDef& definition, const ParamStorage& value) {
    AString text;
    // If the definition can't format the value, the value's own text is used.
    if (!definition.formatString(doc, value, &text))
        text = value.asString();
    // Programs sometimes pass 4 instead of 4.0 for a length.
    const bool lacksPoint = definition.getStorageType() == StorageTypeEnum::STU_DOUBLE &&
                            value.getStorageType() == StorageTypeEnum::STU_INT;
    // For a parameter stored as double, an integer 4 gets the first message, a double 4.5 the
    // second.
    return lacksPoint ? StdMessage(ResourceId("IDS_PARAM_NEEDS_POINT", 60237), definition.getName(), text)
                      : StdMessage(ResourceId("IDS_PARAM_REFUSES_VALUE", 60210), definition.getName(), text);
}
