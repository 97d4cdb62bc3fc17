/*
 * Formats a value by its definition and cuts the id from the end of an element's text, so that
 * "Oak [42]" becomes "Oak".
 */
#include "Annora/ShownValue.h"

#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"

AString getShownText(const ParamDef& definition, const ADocument* doc, const ParamStorage& value,
                     const FormatOptions& options) {
    AString text;
    definition.formatString(doc, value, &text, options);
    if (value.getStorageType() != StorageTypeEnum::STU_ELEMENTID)
        return text;
    const AString id = AString::format(" [%d]", value.getElemId().getInt());
    // Only the exact id at the very end is removed; other brackets in a name stay.
    return text.ends_with(id.str()) ? AString(text.str().substr(0, text.str().size() - id.str().size())) : text;
}
