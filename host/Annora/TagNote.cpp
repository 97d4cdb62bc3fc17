/*
 * Stores how each parameter in a label is displayed and passes this on with the text's data. When
 * formats of older documents are upgraded, the registered helper changes a copy of the list
 * through upgradeFormats and writes it back through the setter only if something differs.
 */
#include "Annora/TagNote.h"

#include "Annora/TextNoteData.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Parameters/ParamDef.h"

A_RECORD_DEF(ParamFormatting)
A_FIELDS(ParamFormatting, 1, A_F(m_paramId), A_F(m_prefix), A_F(m_suffix), A_F(m_format))
A_CLASS_DEF(TagNote, TextNote, A_CREATE)
A_FIELDS(TagNote, 1, A_F(m_formatting))

void TagNote::setParamFormattingArr(const Arr<ParamFormatting>& formatting) {
    preTouch();
    m_formatting = formatting;
}

Owner<TextNoteData> TagNote::makeData() const {
    Owner<TagNoteData> data(new TagNoteData);
    // The base class fills in what all text notes share; only the formatting is added here.
    fillData(data.get());
    data->setParamFormattingArr(m_formatting);
    return data;
}

// ---- Formats of older documents ------------------------------------------------------------------------------------

bool upgradeFormats(ADocument* doc, const FormatOptionsUpgradeHelper::Upgrader& upgrader,
                    Arr<ParamFormatting>* formatting) {
    bool isChanged = false;
    for (ParamFormatting& part : *formatting) {
        // The upgrader modifies the format in place, so a copy is needed to detect a change.
        const FormatOptions before = part.m_format;
        upgrader(doc, getParamDef(doc, part.m_paramId), &part.m_format, false);
        isChanged |= part.m_format != before;
    }
    return isChanged;
}

namespace {

class TagNoteFormatOptionsUpgradeHelper : public FormatOptionsUpgradeHelper {
public:
    using FormatOptionsUpgradeHelper::FormatOptionsUpgradeHelper;
    void upgradeFormatOptions(ADocument* doc, const Upgrader& upgrader) override {
        auto* label = static_cast<TagNote*>(getElement());
        // Working on a copy keeps an unchanged label from being touched by preTouch.
        Arr<ParamFormatting> formatting = *label->getParamFormattingArr();
        if (upgradeFormats(doc, upgrader, &formatting))
            label->setParamFormattingArr(formatting);
    }
};

// Ties the helper to TagNote's class, on which the static_cast above relies.
const HelperImpl::HelperFactory<TagNoteFormatOptionsUpgradeHelper, FormatOptionsUpgradeHelper::FactorySlot> kOfLabels(
    TagNote::s_GetARunTimeClass());

}  // namespace
