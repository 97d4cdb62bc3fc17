// Openings that need no solid kernel.
#pragma once

class Geometry;
struct BooleanOptions;

// Takes a solid away from another when it is a prism with no corner that points inwards, and reaches right through. False
// when it is not, or when it meets the other in a way that only the kernel can deal with; then nothing has changed.
bool cutByPrism(Geometry* target, const Geometry& tool, const BooleanOptions& options);
