// Plans show a wall layer by layer.
#include "Formex/Geometry.h"
#include "Ostrel/Trf.h"
#include "Pictal/GRep.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/AuxClosureInfo.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"
#include "tests/Kernova/World.h"

#include <gmock/gmock.h>

namespace {

// Cuts a wall of two layers in a plan and measures what is left of each layer, with and without
// the finish turning into an opening. The constructor draws the wall and then cuts the opening in
// a second change. The tests take the graphics of the wall and compare areas, heights and numbers
// of faces. The layers stay in the fixture because measure() needs them to turn the tag of a face
// back into the index of a layer.
struct WallInPlanTest : World {
    VWall* wall = nullptr;
    DBViewPlan* plan = nullptr;
    CompoundStructure layers;

    // 10 long with an opening from 4 to 6. The exterior finish of 0.1 wraps round it; the masonry inside is 0.4 thick.
    WallInPlanTest() {
        change([&] {
            Level* floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            CompoundLayer finish, masonry;
            finish.m_width = 0.1;
            finish.m_isCore = false;
            finish.m_wraps = true;
            masonry.m_width = 0.4;
            layers.getLayersForWrite() = {finish, masonry};
            layers.nameLayers();
            type->setCompoundStructure(layers);
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), type->getId(), floor->getId(), 10);
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        });
        change([&] { createWallOpening(wall, {4, 0, 0}, {6, 0, 8}); });
    }
    // The area of each layer.
    std::vector<double> measure(const GRep& graphics) const {
        // The finish comes first, then the masonry. With an index outside these two, at() throws
        // instead of adding the area to a wrong layer.
        std::vector<double> areas(2);
        const Geometry& cut = *graphics.getGeometry();
        for (int i = 0; i < cut.getNumFaces(); ++i)
            areas.at(layers.getLayerIdxFromTag_(cut.getFace(i)->getTag())) += cut.getFace(i)->getArea();
        return areas;
    }
};

TEST_F(WallInPlanTest, ShellLayersWrapOpeningsUpToAPlane) {
    using testing::DoubleNear;
    using testing::ElementsAre;
    for (const bool isFlipped : {false, true}) {
        change([&] { wall->setFlipped(isFlipped); });
        AuxClosureInfo closures;
        bool isVisible = false;
        const Owner<GRep> graphics = wall->generateGRepExt_(plan, &closures, &isVisible);
        ASSERT_TRUE(isVisible);
        // The opening leaves 8 of the 10 in length, so the finish has 8 * 0.1 and the masonry 8 *
        // 0.4.
        EXPECT_THAT(measure(*graphics), ElementsAre(DoubleNear(0.8, 1e-6), DoubleNear(3.2, 1e-6)));

        // The plane is in the middle of the wall, so flipping makes no difference. From the back
        // of the finish, it is 0.15 to the plane. Two jambs of 0.1 * 0.15 take 0.03 from the
        // masonry, in the same graphics as before.
        closures.m_exteriorClosure = true;
        closures.m_planes.push_back(Plane({0, 1, 0}, {0, 0, 0}));
        ASSERT_EQ(resolveOpeningsCaps({plan}, wall, graphics.get(), closures), Err_Success);
        EXPECT_THAT(measure(*graphics), ElementsAre(DoubleNear(0.83, 1e-6), DoubleNear(3.17, 1e-6)));
    }
    // A cut at 12 passes above the wall. The flag starts as true, so that the call has to reset
    // it.
    change([&] { plan->setCutPlaneOffset(12); });
    bool isVisible = true;
    EXPECT_FALSE(wall->generateGRepExt_(plan, nullptr, &isVisible));
    EXPECT_FALSE(isVisible);
}

// The cut graphics are cached, but callers can modify the copy that they get.
TEST_F(WallInPlanTest, WallGraphicsFollowChangesToWallAndPlan) {
    const auto drawAndMoveAway = [&] {
        const Owner<GRep> drawn = plan->getGRep(wall);
        Outline box;
        EXPECT_TRUE(drawn && drawn->getBBox(&box));
        // If this moved the cached graphics too, the second call at the same height would find
        // them 50 higher.
        drawn->transform(Trf::translation({0, 0, 50}));
        return box.getMax().z;
    };
    for (const double height : {4.0, 6.0, 4.0}) {
        change([&] { plan->setCutPlaneOffset(height); });
        EXPECT_NEAR(drawAndMoveAway(), height, 1e-6);
        EXPECT_NEAR(drawAndMoveAway(), height, 1e-6);
    }
    const int numFaces = plan->getGRep(wall)->getGeometry()->getNumFaces();
    change([&] { createWallOpening(wall, {7, 0, 0}, {8, 0, 8}); });
    EXPECT_GT(plan->getGRep(wall)->getGeometry()->getNumFaces(), numFaces);
    doc.getTransactions().undo();
    EXPECT_EQ(plan->getGRep(wall)->getGeometry()->getNumFaces(), numFaces);
}

}  // namespace
