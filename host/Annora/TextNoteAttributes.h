// The type of a text: the size of its letters on paper.
#pragma once

#include "TovelDB/Document/ElementType.h"

class TextNoteAttributes : public ElementType {
    A_CLASS(TextNoteAttributes)
public:
    static constexpr double kDefaultTextSize = 0.01;

    TextNoteAttributes(ADocument* doc, const AString& name, double textSize);
    double getTextSize() const { return m_textSize; }
    Err setTextSize(double size);  // Err_InvalidInput, and no change, if it isn't a size

    // Of a type, or the default for an id that names none.
    static double getTextSizeOf(const ADocument* doc, ElementId typeId);

protected:
    TextNoteAttributes() = default;

private:
    double m_textSize = kDefaultTextSize;
};
