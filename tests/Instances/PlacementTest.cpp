// Placed components follow what they stand on.
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Instances/SamePlaces.h"

#include <gtest/gtest.h>

namespace {

// Checks that furniture placed on a level takes its height from that level and moves with it. The
// fixture makes a Desk type in a furniture family, and its helpers add levels and desks, each in a
// change of its own. When a test ends, TearDown compares the places it left behind with those in a
// file.
struct PlacementTest : testing::Test, FamilyWorld {
    FamilySymbol* type = nullptr;

    PlacementTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Furniture);
            type = add(family->createSymbol());
            type->setName("Desk");
        });
    }
    Level* addLevel(double z) {
        Level* level = nullptr;
        change([&] {
            level = Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, z), XYZ(1, 0, z), "Level",
                                  1.0, false);
        });
        return level;
    }
    FamilyInstance* place(XYZ at, const Level* level) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), level->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(PlacementTest, ADeskStandsOnItsLevelAndFollowsIt) {
    Level* level = addLevel(3.0);
    const FamilyInstance* desk = place({1, 2, 0.5}, level);
    const FamilyInstance* other = place({1, 2, 0.5}, addLevel(8.0));
    // The z given to place counts from the level: 3 + 0.5 = 3.5.
    EXPECT_TRUE(vecAlmostEqual(desk->getTrf().getOrigin(), XYZ(1, 2, 3.5)));
    // Started after both desks are placed and before the level moves, so that the log holds what
    // the move recomputes and not the work of placing them.
    const RegenLog log(&doc);
    change([&] { level->setElevation_(4.0); });
    EXPECT_TRUE(vecAlmostEqual(desk->getTrf().getOrigin(), XYZ(1, 2, 4.5)));
    EXPECT_TRUE(vecAlmostEqual(other->getTrf().getOrigin(), XYZ(1, 2, 8.5)));
    for (const Atom& atom : log.getExecuted())
        EXPECT_NE(atom.getElementId(), other->getId()) << "it stands on another level";
    ASSERT_TRUE(undo());
    EXPECT_TRUE(vecAlmostEqual(desk->getTrf().getOrigin(), XYZ(1, 2, 3.5)));
}

}  // namespace
