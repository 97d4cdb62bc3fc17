// Texts of an annotation family as stored in its types: plain texts, and labels that display parameters of the
// annotated element.
#pragma once

#include "Annora/TagNote.h"
#include "Annora/TextData.h"

class ControlledConstDocAccess;

class TextNoteData : public TextData {
    A_CLASS(TextNoteData)
public:
    TextNoteData() = default;
    ~TextNoteData() override;

    AString m_text;
};

class TagNoteData : public TextNoteData {
    A_CLASS(TagNoteData)
public:
    const Arr<ParamFormatting>& getParamFormattingArr() const { return m_formatting; }
    void setParamFormattingArr(const Arr<ParamFormatting>& formatting) { m_formatting = formatting; }
    void getParamIds(Arr<ElementId>* ids) const;                       // in order, without duplicates
    void removeFromParamFormattingArr(ElementId paramId);              // for a deleted parameter
    bool hasParamDefValue(const ControlledConstDocAccess& doc) const;  // a number with a unit

private:
    Arr<ParamFormatting> m_formatting;
};
