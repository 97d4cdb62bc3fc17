// The type of a text: the size of its letters on paper.
#pragma once

#include "TovelDB/Document/ElementType.h"

class TextNoteAttributes : public ElementType {
    A_CLASS(TextNoteAttributes)
public:
    TextNoteAttributes(ADocument* doc, const AString& name, double textSize);
    double getTextSize() const { return m_textSize; }
    void setTextSize(double size);

protected:
    TextNoteAttributes() = default;

private:
    double m_textSize = 0.01;
};
