// The type of a text, with its size on paper.
#pragma once

#include "TovelDB/Document/ElementType.h"

class TextNoteAttributes : public ElementType {
    A_CLASS(TextNoteAttributes)
public:
    static constexpr double kDefaultTextSize = 0.01;

    TextNoteAttributes(ADocument* doc, const AString& name, double textSize);
    double getTextSize() const { return m_textSize; }
    Err setTextSize(double size);  // Err_InvalidInput, without changes, if the size is invalid

    // The size of a type, or the default for an invalid id.
    static double getTextSizeOf(const ADocument* doc, ElementId typeId);

protected:
    TextNoteAttributes() = default;

private:
    double m_textSize = kDefaultTextSize;
};
