// Determines what an insert cuts out of an element. The cut, the infill of its hole and the search for overlapping
// inserts all use these functions, so that they are consistent.
//
// Voids are subtracted as they are. Loops are extruded through the material in which the insert is placed, and end
// behind it: a door in a round wall doesn't cut the far side. Further hosts are cut if they continue that material.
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

// An interval along a direction.
struct Span {
    double low = -std::numeric_limits<double>::infinity();
    double high = std::numeric_limits<double>::infinity();
};

struct InsertCutter {
    int key = 0;                 // identifies the instance, its cut, and whether that is a void
    Owner<Geometry> solid{};     // either a void
    Owner<CurveLoop> outline{};  // or a loop, extruded along the direction; the span is measured from its first point
    XYZ direction{};
    Span span{};

    static bool isVoidKey(int key) { return key & 1; }
};

// The cutters of an instance and its nested instances. The element is cut either because the instance is placed in it
// or because the user chose it. If a cut can't be positioned, returns false and the other cutters.
bool findInsertCutters(const Element& element, const Arr<const InsertableInst*>& instances, bool chosenByUser,
                       std::vector<InsertCutter>* cutters, GStepType::Enum uncut = GStepType::Join);

// The solids of an element after joins but before cuts. For elements on which those joins depend, `after` selects the
// state before the joins.
Arr<const Geometry*> findUncutSolids(const Element& element, GStepType::Enum after = GStepType::Join);

// Whether the cutter intersects any of the solids.
bool cutsAnyOf(const Geometry& cutter, const Arr<const Geometry*>& solids);

// Extrudes a loop along the direction through the whole box, limited by the span. Null if the loop encloses no area.
Owner<Geometry> makeCutterThrough(const Outline& box, const CurveLoop& outline, const XYZ& direction,
                                  const Span& span = Span());

// The volumes that a cut removes from a host near a point; none if the cut is elsewhere.
void makeCuttersNear(const XYZ& point, const HostObj& host, const GeomStep& cut, GStepType::Enum uncut,
                     OwnerArr<Geometry>* cutters);
