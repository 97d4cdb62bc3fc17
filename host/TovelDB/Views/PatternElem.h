// The patterns of lines and of filled areas.
#pragma once

#include "TovelDB/Document/NamedStyleElem.h"

class PatternElem : public NamedStyleElem {
    A_CLASS(PatternElem)
protected:
    using NamedStyleElem::NamedStyleElem;
};

class LinePatternElement : public PatternElem {
    A_CLASS(LinePatternElement)
public:
    LinePatternElement(ADocument* doc, const AString& name) : PatternElem(doc, name) {}

protected:
    LinePatternElement() = default;
};

class FillPatternElement : public PatternElem {
    A_CLASS(FillPatternElement)
public:
    FillPatternElement(ADocument* doc, const AString& name, bool isSolid, bool isModelPattern = false)
        : PatternElem(doc, name), m_isSolid(isSolid), m_isModelPattern(isModelPattern) {}
    bool isSolidFill() const { return m_isSolid; }
    bool isModelPattern() const { return m_isModelPattern; }  // grows with the model, not with the paper

protected:
    FillPatternElement() = default;

private:
    bool m_isSolid = false;
    bool m_isModelPattern = false;
};
