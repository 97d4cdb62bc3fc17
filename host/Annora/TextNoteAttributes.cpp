#include "Annora/TextNoteAttributes.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

#include <algorithm>

A_CLASS_DEF(TextNoteAttributes, ElementType, A_CREATE)
A_FIELDS(TextNoteAttributes, 1, A_F(m_textSize))

TextNoteAttributes::TextNoteAttributes(ADocument* doc, const AString& name, double textSize) : ElementType(doc) {
    setName(name);
    setTextSize(textSize);
}

Err TextNoteAttributes::setTextSize(double size) {
    if (!DoubleValidation::isLength_(size) || size <= 0.0)
        return Err_InvalidInput;
    preTouch();
    m_textSize = size;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

double TextNoteAttributes::getTextSizeOf(const ADocument* doc, ElementId typeId) {
    const auto* type = doc ? doc->getElementAs<TextNoteAttributes>(typeId) : nullptr;
    return type ? type->m_textSize : kDefaultTextSize;
}

void TextNoteAttributes::measure(const AString& text, double textSize, double* lineWidth, double* height) {
    constexpr double letterWidth = 0.6, lineHeight = 1.5;  // times the size
    int letters = 0, longest = 0, lines = 1;
    for (const char* at = text.c_str(); *at; ++at) {
        lines += *at == '\n';
        letters = *at == '\n' ? 0 : letters + ((*at & 0xC0) != 0x80);  // a letter can be several bytes
        longest = std::max(longest, letters);
    }
    *lineWidth = longest * letterWidth * textSize;
    *height = (1.0 + (lines - 1) * lineHeight) * textSize;
}
