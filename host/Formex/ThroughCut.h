// Openings that need no solid kernel.
#pragma once

#include "Ostrel/Owner.h"

#include <limits>

class CurveLoop;
class Geometry;
struct BooleanOptions;
struct XYZ;

// Takes a solid away from another when it is a prism with no corner that points inwards, and reaches right through.
// False when it is not, or when it meets the other in a way that only the kernel can deal with; then nothing has
// changed. Nothing changes either when this is only a question.
bool cutByPrism(Geometry* target, const Geometry& tool, const BooleanOptions& options, bool isQuestion = false);
// The same for what lies inside an outline, all along a direction about which it runs counter-clockwise.
bool cutByOutline(Geometry* target, const CurveLoop& outline, const XYZ& direction, const BooleanOptions& options,
                  bool isQuestion = false);
// It as a solid that reaches beyond the target on both sides, unless it ends before. Its faces carry the tags of the
// curves, and -2 and -3 where it ends in the target.
Owner<Geometry> makeCutter(const Geometry& target, const CurveLoop& outline, const XYZ& direction,
                           double from = -std::numeric_limits<double>::infinity(),
                           double to = std::numeric_limits<double>::infinity());
// The outline in the sense that these expect, and the direction as a unit vector. Null when they cannot cut anything.
Owner<CurveLoop> prepareOutline(const Geometry& target, const CurveLoop& outline, XYZ* direction);
