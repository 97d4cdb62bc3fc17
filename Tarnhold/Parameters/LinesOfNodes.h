// Collects lines from graphics.
#pragma once

#include "Ostrel/Arr.h"

class GLine;
class GNode;

// Appends the lines below a node, depth first, excluding the node itself. If `descendIntoLines` is false, lines below
// other lines are skipped.
void collectGLinesFromGNode(const GNode* node, Arr<const GLine*>* lines, bool descendIntoLines);
