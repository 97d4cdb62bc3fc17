/*
 * Stores the text size of a text type and looks it up by id for texts that are being measured.
 */
#include "Annora/TextNoteAttributes.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(TextNoteAttributes, ElementType, A_CREATE)
A_FIELDS(TextNoteAttributes, 1, A_F(m_textSize))

TextNoteAttributes::TextNoteAttributes(ADocument* doc, const AString& name, double textSize) : ElementType(doc) {
    setName(name);
    // An invalid size is refused here, which leaves the default size in place.
    setTextSize(textSize);
}

Err TextNoteAttributes::setTextSize(double size) {
    if (!DoubleValidation::isSize_(size))
        return Err_InvalidInput;
    preTouch();
    m_textSize = size;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

double TextNoteAttributes::getTextSizeOf(const ADocument* doc, ElementId typeId) {
    // A null document, or an id of some other kind of element, also gives the default.
    const auto* type = doc ? doc->getElementAs<TextNoteAttributes>(typeId) : nullptr;
    return type ? type->m_textSize : kDefaultTextSize;
}
