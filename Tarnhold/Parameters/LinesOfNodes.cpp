/*
 * Walks a graphics tree recursively and gathers its lines into the caller's array, each parent
 * before its children.
 */
#include "Parameters/LinesOfNodes.h"

#include "Pictal/GLine.h"

void collectGLinesFromGNode(const GNode* node, Arr<const GLine*>* lines, bool descendIntoLines) {
    const int count = node->numSubNodes();
    for (int i = 0; i < count; ++i) {
        const GNode* subNode = node->getSubNode(i);
        if (!subNode)
            continue;
        const auto* line = asKindOf<GLine>(subNode);
        if (line)
            lines->push_back(line);
        // Nodes that aren't lines are entered whatever the flag says.
        if ((!line || descendIntoLines) && subNode->numSubNodes() != 0)
            collectGLinesFromGNode(subNode, lines, descendIntoLines);
    }
}
