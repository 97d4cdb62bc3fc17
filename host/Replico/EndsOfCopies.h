// Remembers where the beams in an array's copies ended. When a copy has moved, beams that met it at a corner stay where
// they are.
#pragma once

#include "Ostrel/XYZ.h"
#include "Replico/BaseArray.h"

class CurveDriver;

class EndsOfCopies {
public:
    EndsOfCopies(ADocument* doc, const Arr<ArrayCopy>& copies);
    void detachRemainingEnds(const kvo::Set<ElementId>& members) const;

private:
    const CurveDriver* findDriver(ElementId id) const;

    struct Line {
        XYZ ends[2];
    };
    ADocument* m_doc;
    kvo::Map<ElementId, Line> m_ends;
};
