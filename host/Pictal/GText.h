// Text in the model or on a sheet. Views draw it; here it is only data with a position.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

class GTextNode : public GNode {
    A_CLASS(GTextNode)
public:
    const AString& getText() const { return m_text; }
    void setText(const AString& text) { m_text = text; }
    const XYZ& getCoord() const { return m_coord; }
    void setCoord(const XYZ& coord) { m_coord = coord; }
    const XYZ& getBaseVec() const { return m_baseVec; }
    const XYZ& getUpVec() const { return m_upVec; }
    void setOrientation(const XYZ& base, const XYZ& up) {
        m_baseVec = base;
        m_upVec = up;
    }
    int getAlignment() const { return m_alignment; }  // see TextAlign
    void setAlignment(int alignment) { m_alignment = alignment; }
    double getSize() const { return m_size; }  // letter size on paper
    // Whether it is rotated by half a turn in views that would show it upside down.
    bool isKeptReadable() const { return m_isKeptReadable; }
    void setKeptReadable(bool isKept) { m_isKeptReadable = isKept; }
    // Whether its lines are centred, based on their measured width.
    bool isCentred() const { return m_isCentred; }
    void setCentred(bool isCentred) { m_isCentred = isCentred; }
    // Estimates the size of a text from average letter widths.
    static void measure(const AString& text, double size, double* lineWidth, double* height);
    // Its size is then a screen size, independent of the view's scale.
    void setTextFixedScreenSize(int mode) { m_fixedScreenSize = mode; }

    // GNode
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;

protected:
    GTextNode() = default;
    GTextNode(const AString& text, double size, double viewScale)
        : m_text(text), m_size(size), m_viewScale(viewScale) {}

private:
    AString m_text;
    double m_size = 1, m_viewScale = 1;
    XYZ m_coord, m_baseVec = {1, 0, 0}, m_upVec = {0, 1, 0};
    int m_alignment = 0, m_fixedScreenSize = 0;
    bool m_isKeptReadable = false, m_isCentred = false;
};

class GText : public GTextNode {
    A_CLASS(GText)
public:
    GText() = default;
    GText(const AString& text, double size, double viewScale) : GTextNode(text, size, viewScale) {}

protected:
    GNode* deepCopy_() const override { return new GText(*this); }
};
