// The extent of the last change to an analytical line: a box, with smaller boxes for its parts.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"

class GCurve;

class AnalyticalOutline {
public:
    enum ChangeFlags : unsigned char { PlanChange = 2, HeightChange = 4 };

    explicit AnalyticalOutline(const Outline& box) : m_box(box) {}
    const Outline& getOutline() const { return m_box; }
    void addSubOutline(const Outline& part) { m_parts.push_back(part); }
    void setChangeFlags(unsigned char flags) { m_flags = flags; }

    // The boxes of both curves, either of which may be missing. False if there is none.
    static bool determineCurveChangeOutlines(const GCurve* oldCurve, const GCurve* newCurve, Arr<Outline>* outlines);

private:
    Outline m_box;
    Arr<Outline> m_parts;
    unsigned char m_flags = 0;
};
