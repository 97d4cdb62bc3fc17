// Names for edges that no operand brought along.
#pragma once

class Geometry;

// Ends an operation: see GeomEdit::finish. An edge without an id is named after the two faces that meet in it, and, when
// they meet several times, after its place along the line in which they meet. Where a cutter ended a single face, the
// cutter's face is the second one. Without a generator an edge stays unnamed.
void finishAndNameEdges(Geometry& geometry, bool idsChanged = false, const Geometry* cutter = nullptr);
