#include "Annora/TagNote.h"

#include "Annora/TextNoteData.h"
#include "Ostrel/ADDTable.h"

A_RECORD_DEF(ParamFormatting)
A_FIELDS(ParamFormatting, 1, A_F(m_paramId), A_F(m_prefix), A_F(m_suffix))
A_CLASS_DEF(TagNote, TextNote, A_CREATE)
A_FIELDS(TagNote, 1, A_F(m_formatting))

void TagNote::setParamFormattingArr(const Arr<ParamFormatting>& formatting) {
    preTouch();
    m_formatting = formatting;
}

Owner<TextNoteData> TagNote::makeData() const {
    Owner<TagNoteData> data(new TagNoteData);
    fillData(data.get());
    data->setParamFormattingArr(m_formatting);
    return data;
}
