// The texts of an annotation family, as its types keep them: plain notes, and labels that show parameters of what the
// annotation stands for.
#pragma once

#include "Annora/TagNote.h"
#include "Ostrel/AObject.h"
#include "Ostrel/XYZ.h"

class TextNoteData : public AObject {
    A_CLASS(TextNoteData)
public:
    TextNoteData() = default;
    ~TextNoteData() override;

    AString m_text;
    XYZ m_origin;
    XYZ m_baseVec{1, 0, 0};        // along the line of text
    ElementId m_attributesId;      // the type of the text: font, size, colour
    bool m_keepUnrotated = false;  // stays readable when the annotation turns
};

class TagNoteData : public TextNoteData {
    A_CLASS(TagNoteData)
public:
    const Arr<ParamFormatting>& getParamFormattingArr() const { return m_formatting; }
    void setParamFormattingArr(const Arr<ParamFormatting>& formatting) { m_formatting = formatting; }

private:
    Arr<ParamFormatting> m_formatting;
};
