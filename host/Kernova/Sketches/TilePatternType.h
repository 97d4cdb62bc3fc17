// The tile patterns into which a surface can be divided. A tile is a polygon through nodes of a square grid.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElementType.h"

#include <utility>

class TilePatternType : public ElementType {
    A_CLASS(TilePatternType)
public:
    using Node = std::pair<int, int>;

    int getPattern() const { return m_pattern; }  // starting at 1
    const Arr<Node>& getNodes() const { return m_nodes; }

    // Adds any of the application's predefined patterns that the document doesn't have.
    static void createHardcodedTilePatternTypes(ADocument* doc);
    static const TilePatternType* find(const ADocument* doc, int pattern);  // null if there is none
    // Turns the document's family into one of panels for the pattern: adds adaptive points at its nodes and reference
    // lines between them.
    static Err addReferenceElementsForPattern(ADocument* doc, int pattern);

protected:
    TilePatternType() = default;

private:
    TilePatternType(ADocument* doc, const AString& name, int pattern, const Arr<Node>& nodes);

    int m_pattern = 0;
    Arr<Node> m_nodes;
};
