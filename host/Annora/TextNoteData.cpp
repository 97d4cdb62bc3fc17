/*
 * Registers the stored fields of the text records and answers questions about the parameters that
 * a label displays. These answers come from the label's formatting parts, each of which refers to
 * one parameter.
 */
#include "Annora/TextNoteData.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>

A_CLASS_DEF(TextData, AObject, A_ABSTRACT)
A_FIELDS(TextData, 1, A_F(m_origin), A_F(m_baseVec), A_F(m_upVec), A_F(m_lineWidth), A_F(m_height), A_F(m_flags),
         A_F(m_attributesId), A_F(m_keepUnrotated))
A_CLASS_DEF(TextNoteData, TextData, A_CREATE)
A_FIELDS(TextNoteData, 1, A_F(m_text))
A_CLASS_DEF(TagNoteData, TextNoteData, A_CREATE)
A_FIELDS(TagNoteData, 1, A_F(m_formatting))

TextData::~TextData() = default;
TextNoteData::~TextNoteData() = default;

void TagNoteData::getParamIds(Arr<ElementId>* ids) const { getFormattedParamIds(m_formatting, ids); }

// Removes each part that displays the parameter, as a label can show it more than once; the others
// keep their order.
void TagNoteData::removeFromParamFormattingArr(ElementId paramId) {
    m_formatting.erase(std::remove_if(m_formatting.begin(), m_formatting.end(),
                                      [&](const ParamFormatting& part) { return part.m_paramId == paramId; }),
                       m_formatting.end());
}

// One such part is enough; a label without parts gives false.
bool TagNoteData::hasParamDefValue(const ControlledConstDocAccess& doc) const {
    return std::any_of(m_formatting.begin(), m_formatting.end(), [&](const ParamFormatting& part) {
        return asKindOf<ParamDefValue>(getParamDef(doc, part.m_paramId)) != nullptr;
    });
}
