// A text as stored in a family type, with its position and size. The origin is the upper left corner, or the middle of
// the upper side for centred text.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/XYZ.h"

class TextData : public AObject {
    A_CLASS(TextData)
public:
    struct Flag {
        enum Enum : int { Left = 0x40, Centred = 0x80, Right = 0x100, AlignmentMask = Left | Centred | Right };
    };

    TextData() = default;
    ~TextData() override;

    const XYZ& getOrig() const { return m_origin; }
    const XYZ& getBaseVec() const { return m_baseVec; }
    const XYZ& getUpVec() const { return m_upVec; }
    double getLineWidth() const { return m_lineWidth; }
    double getHeight() const { return m_height; }  // of all lines
    int getFlags() const { return m_flags; }

    XYZ m_origin;
    XYZ m_baseVec{1, 0, 0};  // direction of the text
    XYZ m_upVec{0, 1, 0};
    double m_lineWidth = 0.0;
    double m_height = 0.0;
    int m_flags = 0;
    ElementId m_attributesId;      // the text type
    bool m_keepUnrotated = false;  // stays readable when the annotation is rotated
};
