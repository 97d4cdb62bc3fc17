#include "Kernova/Sketches/TilePatternType.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(TilePatternType, ElementType, A_CREATE)
A_FIELDS(TilePatternType, 1, A_F(m_pattern), A_F(m_nodes))

namespace {

struct PatternRow {
    const char* m_name;
    int m_numNodes;
    TilePatternType::Node m_nodes[6];
};
// In the order of their numbers.
constexpr PatternRow kPatterns[] = {
    {"Rectangle", 4, {{0, 0}, {1, 0}, {1, 1}, {0, 1}}},
    {"Triangle", 3, {{0, 0}, {1, 0}, {0, 1}}},
    {"Rhombus", 4, {{1, 0}, {2, 1}, {1, 2}, {0, 1}}},
    {"Hexagon", 6, {{1, 0}, {2, 0}, {3, 1}, {2, 2}, {1, 2}, {0, 1}}},
};
constexpr double kGridSpacing = 10.0;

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
    const ElementId levelId = findLowestLevel(doc, false, ElementId(-2), ElementId());
    const auto* level = doc->getElementAs<Level>(levelId);
    if (!type || !level)
        return Err_Failure;
    Owner<SketchPlane> candidate(new SketchPlane(doc, newOnDatumPlaneRef(level), ElementId()));
    const ElementId planeId = chooseSketchPlane(doc, 0, ElementId(), candidate);

    Arr<XYZ> corners;
    for (const Node& node : type->getNodes())
        corners.push_back(XYZ(node.first * kGridSpacing, node.second * kGridSpacing, level->getElevation()));
    for (int i = 0; i < corners.size(); ++i) {
        ReferencePoint::create(doc, Trf::translation(corners[i].data()), 0, nullptr, nullptr, ElementId());
        Owner<GCurve> edge(new GLine(corners[i], corners[(i + 1) % corners.size()]));
        if (!CurveElem::create(doc, std::move(edge), planeId, CurveElem::Type::Reference))
            return Err_Failure;
    }
    return Err_Success;
}
