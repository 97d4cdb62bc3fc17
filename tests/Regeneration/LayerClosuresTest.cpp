// The end of a wall's core next to an opening.
#include "Formex/Edge.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Pictal/GLine.h"
#include "Regeneration/HostLayerClosures.h"
#include "tests/support/Block.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// A wall 10 long and 2 thick with an opening that starts at 3; this is the piece up to there, as cut in plan.
TEST(LayerClosuresTest, LayerOutlinesWrapAroundTheCore) {
    const Owner<Geometry> piece = makeBlock(nullptr, {0, -1, 0}, {3, 1, 1});
    const GLine wall({0, 0, 0}, {10, 0, 0});
    const auto isCut = [](const Face* face) { return vecAlmostEqual(face->getNormal({1, 0, 1}), {0, 0, 1}); };
    Owner<Face> core;
    for (int i = 0; i < piece->getNumFaces(); ++i)
        if (isCut(piece->getFace(i)))
            core = piece->getFace(i)->standAloneCopy();
    ASSERT_TRUE(core);
    Arr<Edge*> edges;
    core->getEdges(&edges);
    for (Edge* edge : edges)
        edge->setTag(-1);
    tagWallEnds(core.get(), wall);
    EXPECT_EQ(std::count_if(edges.begin(), edges.end(), [](const Edge* edge) { return edge->getTag() != -1; }), 3)
        << "those that touch the end of the wall";

    for (const bool isFlipped : {false, true}) {
        FamSymRegenArgs args;
        addCoreOutlines(*core, wall, isFlipped, &args);
        ASSERT_EQ(args.m_layerClosures.size(), 1u);
        const auto& [start, corners] = *args.m_layerClosures.begin();
        EXPECT_EQ(start, std::pair(3.0, isFlipped ? 1.0 : -1.0));
        ASSERT_EQ(corners.size(), 2);
        EXPECT_TRUE(vecAlmostEqual(corners[1], {3, isFlipped ? -1.0 : 1.0, 1}));
    }
}

}  // namespace
