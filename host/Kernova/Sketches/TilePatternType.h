// The tiles that a surface can be divided into. A tile is the polygon through nodes of a square grid.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElementType.h"

#include <utility>

class TilePatternType : public ElementType {
    A_CLASS(TilePatternType)
public:
    using Node = std::pair<int, int>;

    int getPattern() const { return m_pattern; }  // counted from 1
    const Arr<Node>& getNodes() const { return m_nodes; }

    // Adds those of the application's own patterns that the document lacks.
    static void createHardcodedTilePatternTypes(ADocument* doc);
    static const TilePatternType* find(const ADocument* doc, int pattern);  // null when it is not there
    // Makes the document's family one of panels for the pattern: adaptive points at its nodes, and reference lines from
    // each to the next.
    static Err addReferenceElementsForPattern(ADocument* doc, int pattern);

protected:
    TilePatternType() = default;

private:
    TilePatternType(ADocument* doc, const AString& name, int pattern, const Arr<Node>& nodes);

    int m_pattern = 0;
    Arr<Node> m_nodes;
};
