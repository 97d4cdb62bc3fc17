// Finds the lines in graphics.
#pragma once

#include "Ostrel/Arr.h"

class GLine;
class GNode;

// Appends the lines below a node, depth first; the node itself never counts. Without the flag, nothing below a line is
// looked at.
void collectGLinesFromGNode(const GNode* node, Arr<const GLine*>* lines, bool descendIntoLines);
