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
    // Parallel lines, and others across them.
    struct Lines {
        double angle = 0.0;  // in radians, from the direction in which the pattern lies
        double apart = 0.0;  // in feet: of the model for patterns that grow with it, of the paper for others
        bool areCrossed = false;
    };

    // Until somebody sets others, its lines are unlike those of all patterns that the document has.
    FillPatternElement(ADocument* doc, const AString& name, bool isSolid, bool isModelPattern = false);
    bool isSolidFill() const { return m_isSolid; }
    bool isModelPattern() const { return m_isModelPattern; }  // grows with the model, not with the paper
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
