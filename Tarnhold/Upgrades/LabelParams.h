// Upgrades labels that show a removed value, or one with a new parameter.
#pragma once

#include "Annora/TagNote.h"
#include "Annora/TextNoteData.h"
#include "Ostrel/ARuntimeClass.h"
#include "Types/FamilySymbol.h"

// Calls `work` for each label of a type, or for a label in a family, whose types are then regenerated. `work` returns
// whether it has changed the label.
template <class Work>
void changeLabels(Element& element, const Work& work) {
    if (auto* type = asKindOf<FamilySymbol>(&element)) {
        for (TagNoteData* label : type->getTagNotes()) {
            if (!label)
                continue;
            Arr<ParamFormatting> parts = label->getParamFormattingArr();
            if (!work(&parts))
                continue;
            type->preTouch();
            label->setParamFormattingArr(parts);
        }
    } else if (auto* note = asKindOf<TagNote>(&element)) {
        Arr<ParamFormatting> parts = *note->getParamFormattingArr();
        if (!work(&parts))
            return;
        note->preTouch();
        note->setParamFormattingArr(parts);
    }
}

// False if the label doesn't show the parameter.
inline bool replaceParamInLabel(Arr<ParamFormatting>* label, ElementId former, ElementId now) {
    bool isChanged = false;
    for (ParamFormatting& part : *label)
        if (part.m_paramId == former) {
            part.m_paramId = now;
            isChanged = true;
        }
    return isChanged;
}
