// Labels of older documents that show a value which has another parameter now.
#pragma once

#include "Annora/TagNote.h"

// False when the label does not show it.
inline bool replaceParamInLabel(Arr<ParamFormatting>* label, ElementId former, ElementId now) {
    bool isChanged = false;
    for (ParamFormatting& part : *label)
        if (part.m_paramId == former) {
            part.m_paramId = now;
            isChanged = true;
        }
    return isChanged;
}
