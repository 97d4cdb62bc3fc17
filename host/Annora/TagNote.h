// A text whose parts show parameters of what it tags.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Element.h"

// How one parameter stands in the text.
struct ParamFormatting {
    A_RECORD(ParamFormatting)
public:
    ElementId m_paramId;
    AString m_prefix;
    AString m_suffix;
};

class TagNote : public Element {
    A_CLASS(TagNote)
public:
    explicit TagNote(ADocument* doc) : Element(doc) {}

    const Arr<ParamFormatting>* getParamFormattingArr() const { return &m_formatting; }
    void setParamFormattingArr(const Arr<ParamFormatting>& formatting);

protected:
    TagNote() = default;

private:
    Arr<ParamFormatting> m_formatting;
};
