// What an insert takes out of an element. The cut itself, the infill of its hole and the search for inserts that
// overlap all ask here, so that they agree.
//
// A void is taken away as it stands. A loop is pushed through the material in which the insert stands and ends behind
// it: a door in a round wall leaves the far side closed. Further hosts are cut where they continue that material.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Regeneration/GStepType.h"

#include <limits>
#include <vector>

class CurveLoop;
class Element;
class GeomStep;
class Geometry;
class HostObj;
class InsertableInst;
class Outline;

// A stretch along a direction.
struct Span {
    double low = -std::numeric_limits<double>::infinity();
    double high = std::numeric_limits<double>::infinity();
};

struct InsertCutter {
    int key = 0;               // which instance, which of its cuts, and whether that is a void
    Owner<Geometry> solid;     // a void,
    Owner<CurveLoop> outline;  // or a loop, pushed along the direction as far as the span goes from its first point
    XYZ direction;
    Span span;

    static bool isVoidKey(int key) { return key & 1; }
};

// The cutters of an instance and those nested in it. The element is cut because the instance stands in it, or because
// the user chose it. False when a cut cannot be placed; the others are there all the same.
bool findInsertCutters(const Element& element, const Arr<const InsertableInst*>& instances, bool chosenByUser,
                       std::vector<InsertCutter>* cutters, GStepType::Enum uncut = GStepType::Join);

// The solids of an element as joins left them, before anything was cut out; or before the joins, for those on whom
// these wait.
Arr<const Geometry*> findUncutSolids(const Element& element, GStepType::Enum after = GStepType::Join);

// Whether a cutter takes away a part of the solids.
bool takesAwayOf(const Geometry& cutter, const Arr<const Geometry*>& solids);

// A loop pushed along the direction through all that is in the box, as far as the span goes. Null when it spans no
// area.
Owner<Geometry> makeCutterThrough(const Outline& box, const CurveLoop& outline, const XYZ& direction,
                                  const Span& span = Span());

// What a cut takes out of a host near a point: nothing, if it is made elsewhere.
void makeCuttersNear(const XYZ& point, const HostObj& host, const GeomStep& cut, GStepType::Enum uncut,
                     OwnerArr<Geometry>* cutters);
