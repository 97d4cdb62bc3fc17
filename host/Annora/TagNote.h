// A text whose parts display parameters of the tagged element.
#pragma once

#include "Annora/TextNote.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Files/FormatOptionsUpgradeHelper.h"
#include "TovelDB/Parameters/AUnits.h"

// How one parameter is displayed in the text.
struct ParamFormatting {
    A_RECORD(ParamFormatting)
public:
    ElementId m_paramId;
    AString m_prefix;
    AString m_suffix;
    FormatOptions m_format;  // for numbers

    void getFormattedStringForParam(const AString& value, AString* text) const {  // appends to the text
        *text += m_prefix + value + m_suffix;
    }
};

void getFormattedParamIds(const Arr<ParamFormatting>& formatting, Arr<ElementId>* ids);  // in order, without duplicates
// False if no format has changed.
bool upgradeFormats(ADocument* doc, const FormatOptionsUpgradeHelper::Upgrader& upgrader,
                    Arr<ParamFormatting>* formatting);

class TagNote : public TextNote {
    A_CLASS(TagNote)
public:
    explicit TagNote(ADocument* doc, ElementId typeId = ElementId(), const XYZ& origin = XYZ())
        : TextNote(doc, typeId, AString(), origin) {}

    const Arr<ParamFormatting>* getParamFormattingArr() const { return &m_formatting; }
    void setParamFormattingArr(const Arr<ParamFormatting>& formatting);
    void getParamIds(Arr<ElementId>* ids) const { getFormattedParamIds(m_formatting, ids); }

    Owner<TextNoteData> makeData() const override;

protected:
    TagNote() = default;

private:
    Arr<ParamFormatting> m_formatting;
};
