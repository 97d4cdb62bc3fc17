// Cuts openings without the solid kernel.
#pragma once

#include "Ostrel/Owner.h"

#include <limits>

class CurveLoop;
class Geometry;
struct BooleanOptions;
struct XYZ;

// Subtracts a convex prism that passes all the way through the target. Returns false and changes nothing if the tool
// isn't such a prism or if the intersection needs the kernel. With `isQuestion`, nothing is changed in any case.
bool cutByPrism(Geometry* target, const Geometry& tool, const BooleanOptions& options, bool isQuestion = false);
// The same for everything within an outline along a direction. The outline must be counter-clockwise about it.
bool cutByOutline(Geometry* target, const CurveLoop& outline, const XYZ& direction, const BooleanOptions& options,
                  bool isQuestion = false);
// The corresponding solid, which extends beyond the target on both sides unless limited. Its faces have the tags of the
// curves; end faces within the target have -2 and -3.
Owner<Geometry> makeCutter(const Geometry& target, const CurveLoop& outline, const XYZ& direction,
                           double from = -std::numeric_limits<double>::infinity(),
                           double to = std::numeric_limits<double>::infinity());
// Orients the outline as required by these functions and normalises the direction. Null if they can't cut anything.
Owner<CurveLoop> prepareOutline(const Geometry& target, const CurveLoop& outline, XYZ* direction);
