// Which wall or floor becomes the host of a component pasted at a point.
#include "Hosting/FamInstUtil.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

// Three walls and a slab on a level at height 1, far enough apart that a point near one of them is
// not near another. The tests differ in the point, the kind of host and the preferred element that
// they pass to find().
struct HostChoiceTest : World {
    ElementId straight, slanting, curved, slab;

    HostChoiceTest() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            doc.setOwnerFamilyId(ElementId());
            Level* level = addLevel(1);
            const ElementId layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            const auto addWall = [&](const GCurve& curve) {
                return makeNewWall(WallClass::Basic, &doc, curve, layers, level->getId(), 3)->getId();
            };
            // The walls are 0.5 thick and 3 high, so this one reaches 0.25 to either side of y = 0
            // and from z = 1 to 4.
            straight = addWall(GLine({0, 0, 1}, {10, 0, 1}));
            slanting = addWall(GLine({20, 0, 1}, {30, 10, 1}));
            curved = addWall(GArc({50, 0, 1}, {1, 0, 0}, {0, 1, 0}, 5, 0, 3));
            Floor* floor = Floor::create(
                &doc, layers, addSketch(addSketchPlane(level), {{0, 20, 1}, {10, 20, 1}, {10, 30, 1}, {0, 30, 1}}));
            floor->setAssocLevelId_Internal(level->getId());
            slab = floor->getId();
        });
    }
    ElementId find(FamHost::FamilyHosts kind, const XYZ& at, ElementId preferred = ElementId(), bool curvedToo = false,
                   const Outline* box = nullptr) const {
        ElementId host;
        // An arbitrary start value. It has to remain if no host is found, and otherwise be
        // replaced by the 1 of the level.
        double elevation = 7;
        FamInstUtil::findHostForPaste(doc, nullptr, curvedToo, false, nullptr, at.data(), kind, box, preferred, &host,
                                      &elevation);
        EXPECT_NEAR(elevation, host.isValid() ? 1 : 7, 1e-9);
        return host;
    }
};

TEST_F(HostChoiceTest, TheWallNearestThePointBecomesTheHost) {
    EXPECT_EQ(find(FamHost::Wall, {5, 0.1, 2}), straight);
    // A preferred wall doesn't win when the point isn't at it.
    EXPECT_EQ(find(FamHost::Wall, {5, 0.1, 2}, slanting), straight);
    // The point is about 3.5 away from the diagonal wall.
    EXPECT_EQ(find(FamHost::Wall, {22, 7, 2}, straight), slanting);  // only within its bounding box
    // The face is at 0.25. A point 0.0025 in front of it still counts, and one 0.0033 in front of
    // it doesn't.
    EXPECT_EQ(find(FamHost::Wall, {5, 0.25 + 1.0 / 400, 2}), straight);
    EXPECT_EQ(find(FamHost::Wall, {5, 0.25 + 1.0 / 300, 2}), ElementId());
    // Curved walls are considered only on request, as the next check shows with the same point.
    EXPECT_EQ(find(FamHost::Wall, {55, 0.1, 2}), ElementId());
    EXPECT_EQ(find(FamHost::Wall, {55, 0.1, 2}, ElementId(), true), curved);
    // The box starts at z = 4, where the wall ends. It rules out the wall although the point alone
    // would find it.
    const Outline above({4, 0, 4}, {6, 0, 6});
    EXPECT_EQ(find(FamHost::Wall, {5, 0.1, 2}, ElementId(), false, &above), ElementId());
}

TEST_F(HostChoiceTest, FloorsHostComponentsPastedOnThem) {
    // The preferred element is a wall and can't host here, so it is passed over.
    EXPECT_EQ(find(FamHost::Floor, {5, 25, 1}, straight), slab);
    EXPECT_EQ(find(FamHost::Ceiling, {5, 25, 1}), ElementId());
    Element* host = nullptr;
    // Both start with values other than the expected ones, so the checks at the end show that they
    // were written.
    InsertHeightCondition::Enum condition = InsertHeightCondition::Kind0;
    int surface = 0;
    EXPECT_FALSE(FamInstUtil::canPlaceInHostElem(&doc, nullptr, FamHost::None, true, false, ElementId(999999), &host,
                                                 nullptr, &condition, &surface));
    EXPECT_TRUE(FamInstUtil::canPlaceInHostElem(&doc, nullptr, FamHost::Floor, true, false, slab, &host, nullptr,
                                                &condition, &surface));
    EXPECT_EQ(host, doc.getElement(slab));
    EXPECT_EQ(condition, InsertHeightCondition::Kind1);
    EXPECT_EQ(surface, 1);
}

}  // namespace
