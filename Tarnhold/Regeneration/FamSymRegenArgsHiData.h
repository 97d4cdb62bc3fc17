// The contributions of a family's members to a type, including those specific to this module: control icons, notes and
// nested shared instances.
#pragma once

#include "Annora/TextNoteData.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Types/ControlIcon.h"
#include "Types/FamSubInstDescriptor.h"

class FamSymRegenArgsHiData : public FamSymRegenArgs {
    A_CLASS(FamSymRegenArgsHiData)
public:
    OwnerArr<ControlIcon>* getControlIconArr() override { return &m_controlIconArr; }
    OwnerArr<TextNoteData>* getTextNoteData() override { return &m_textNoteData; }
    OwnerArr<TagNoteData>* getTagNoteData() override { return &m_tagNoteData; }
    kvo::Map<int, FamSubInstDescriptor>* getTempInstData() override { return &m_tempInstData; }

private:
    kvo::Map<int, FamSubInstDescriptor> m_tempInstData;  // by member
    OwnerArr<ControlIcon> m_controlIconArr;
    OwnerArr<TextNoteData> m_textNoteData;
    OwnerArr<TagNoteData> m_tagNoteData;
};
