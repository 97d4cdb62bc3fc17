// Where the ends of the copies in an array were. Those that lie elsewhere afterwards don't take along others that they
// met at a corner.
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
