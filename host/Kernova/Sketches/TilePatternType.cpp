/*
 * Keeps a fixed table of tile outlines and creates a type in the document for each. A pattern's
 * number is its row in the table, counted from 1, and types are found by that number, not by name.
 * This lookup prevents duplicates and picks the type from which a family is rebuilt.
 */
#include "Kernova/Sketches/TilePatternType.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(TilePatternType, ElementType, A_CREATE)
A_FIELDS(TilePatternType, 1, A_F(m_pattern), A_F(m_nodes))

namespace {

struct PatternRow {
    const char* m_name;
    int m_numNodes;
    // Shorter rows are filled up with {0, 0}, which is also a real node, so only m_numNodes tells
    // where a tile ends.
    TilePatternType::Node m_nodes[6];
};
// In the order of their numbers.
constexpr PatternRow kPatterns[] = {
    {"Rectangle", 4, {{0, 0}, {1, 0}, {1, 1}, {0, 1}}},
    {"Triangle", 3, {{0, 0}, {1, 0}, {0, 1}}},
    {"Rhombus", 4, {{1, 0}, {2, 1}, {1, 2}, {0, 1}}},
    {"Hexagon", 6, {{1, 0}, {2, 0}, {3, 1}, {2, 2}, {1, 2}, {0, 1}}},
};

}  // namespace

TilePatternType::TilePatternType(ADocument* doc, const AString& name, int pattern, const Arr<Node>& nodes)
    : ElementType(doc), m_pattern(pattern), m_nodes(nodes) {
    setName(name);
}

const TilePatternType* TilePatternType::find(const ADocument* doc, int pattern) {
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* type = static_cast<const TilePatternType*>(it.getElement());
        if (type->getPattern() == pattern)
            return type;
    }
    return nullptr;
}

void TilePatternType::createHardcodedTilePatternTypes(ADocument* doc) {
    int pattern = 0;
    for (const PatternRow& row : kPatterns) {
        // The number goes up even if the row is skipped. If the document has only Rectangle,
        // Triangle still becomes 2.
        if (find(doc, ++pattern))
            continue;
        Arr<Node> nodes;
        for (int i = 0; i < row.m_numNodes; ++i)
            nodes.push_back(row.m_nodes[i]);
        doc->addSymbol(new TilePatternType(doc, row.m_name, pattern, nodes), ElementId());
    }
}

Err TilePatternType::addReferenceElementsForPattern(ADocument* doc, int pattern) {
    const TilePatternType* type = find(doc, pattern);
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    return type && families ? families->rebuildTilePatternFamily(doc, type->getId()) : Err_Failure;
}
