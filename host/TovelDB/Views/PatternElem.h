// Line patterns and fill patterns.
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
    // Parallel lines, optionally crossed by perpendicular ones.
    struct Lines {
        double angle = 0.0;  // in radians, relative to the direction of the pattern
        double apart = 0.0;  // in feet: in the model for model patterns, otherwise on paper
        bool areCrossed = false;
    };

    // Until lines are set, they differ from those of all existing patterns in the document.
    FillPatternElement(ADocument* doc, const AString& name, bool isSolid, bool isModelPattern = false);
    bool isSolidFill() const { return m_isSolid; }
    bool isModelPattern() const { return m_isModelPattern; }  // scales with the model, not with the paper
    Lines getLines() const;
    void setLines(const Lines& lines);

protected:
    FillPatternElement() = default;

private:
    bool m_isSolid = false;
    bool m_isModelPattern = false;
    double m_angle = 0.0;
    double m_apart = 0.0;  // 0 in older documents
    bool m_isCrossed = false;
};
