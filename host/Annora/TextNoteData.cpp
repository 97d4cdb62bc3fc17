#include "Annora/TextNoteData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(TextNoteData, AObject, A_CREATE)
A_FIELDS(TextNoteData, 1, A_F(m_text), A_F(m_origin), A_F(m_baseVec), A_F(m_attributesId), A_F(m_keepUnrotated))
A_CLASS_DEF(TagNoteData, TextNoteData, A_CREATE)
A_FIELDS(TagNoteData, 1, A_F(m_formatting))

TextNoteData::~TextNoteData() = default;
