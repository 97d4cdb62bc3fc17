/*
 * Stores custom texts only for segments that were given one; the others read as empty. Setting
 * calls preTouch before the map changes.
 */
#include "Kernova/Dimensions/LinearDimString.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(LinearDimString, LinearConstraint, A_CREATE)
A_FIELDS(LinearDimString, 1, A_F(m_texts))

AString LinearDimString::getSegText(int seg) const {
    const AString* text = kvo::find(m_texts, seg);
    return text ? *text : AString();
}

void LinearDimString::setSegText(int seg, const AString& text) {
    preTouch();
    m_texts[seg] = text;
}
