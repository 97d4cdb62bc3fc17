// What a family type keeps of a text: where it stands in the type, and how it is set.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/XYZ.h"

class TextData : public AObject {
    A_CLASS(TextData)
public:
    TextData() = default;
    ~TextData() override;

    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getBaseVec() const { return m_baseVec; }
    XYZ getUpVec() const { return m_upVec; }
    // 0: not known; the text is as wide as its letters.
    double getWidth() const { return m_width; }
    double getHeight() const { return m_height; }

    XYZ m_origin;
    XYZ m_baseVec{1, 0, 0};  // along the line of text
    XYZ m_upVec{0, 1, 0};
    double m_width = 0.0;
    double m_height = 0.0;
    ElementId m_attributesId;      // the type of the text: font, size, colour
    bool m_keepUnrotated = false;  // stays readable when the annotation turns
};
