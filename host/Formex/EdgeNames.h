// Names for edges that no operand brought along.
#pragma once

class Geometry;

// Ends an operation: see GeomEdit::finish. An edge without an id is named after the two faces that meet in it, and, when
// they meet several times, after its place along the line in which they meet. Without a generator it stays unnamed.
void finishAndNameEdges(Geometry& geometry, bool idsChanged = false);
