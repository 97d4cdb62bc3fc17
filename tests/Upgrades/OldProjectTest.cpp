// Projects of older releases open, look as they did, and tell what was changed.
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/Upgrade.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/OldDocument.h"

#include <fstream>
#include <iterator>

namespace {

// ---- A family whose contents stand in the project ------------------------------------------------------------------

struct OldShelves : LoadedBoard {
    static XYZ getSize(const ADocument* in, ElementId typeId) {
        XYZ low, high;
        EXPECT_TRUE(in->getElementAs<FamilySymbol>(typeId)->getBBox(&low, &high));
        return (high - low) / mm;
    }
};

TEST_F(OldShelves, KeepTheirSizesAndFollowTheirFormulas) {
    OldDocument old(doc, 600);
    ADocument* opened = old.open();
    EXPECT_TRUE(old.opened.leftOut.empty());
    EXPECT_FALSE(old.opened.changes.empty());
    EXPECT_TRUE(opened->getElementAs<FamilyBase>(table->getId())->getFamilyDocument());
    const auto expectSizes = [&](const XYZ& expected) {
        EXPECT_TRUE(vecAlmostEqual(getSize(opened, small->getId()), expected, 1e-6));
        EXPECT_TRUE(vecAlmostEqual(getSize(opened, large->getId()), {1200, 400, 20}, 1e-6));
    };
    expectSizes({600, 200, 20});
    EXPECT_EQ(opened->getTransactions().getNumUndoSteps(), 0);
    EXPECT_EQ(World::changeIn(opened, [&] { setWidth(opened->getElementAs<FamilySymbol>(small->getId()), 900 * mm); }),
              Err_Success);
    expectSizes({900, 300, 20});
    EXPECT_TRUE(opened->getTransactions().undo());
    expectSizes({600, 200, 20});
    old.expectDone();
}

// ---- What goes wrong -----------------------------------------------------------------------------------------------

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

struct OldDesks : FamilyProject {
    FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
};

TEST_F(OldDesks, StayWhereAnUpgradeCannotMoveThemAndTheirFileStaysToo) {
    FamilyInstance* desks[] = {place(type, {0, 1, 0}), place(type, {5, 1, 0}), place(type, {10, 1, 0})};
    const ElementId bad = desks[1]->getId();
    const Upgrade upgrade("MoveDesks", 2600, [bad](FamilyInstance& desk) {
        const XYZ way(0, 2, 0);
        desk.move(way.data(), nullptr);
        if (desk.getId() == bad)
            throw std::runtime_error("No.");
    });
    OldDocument old(doc, 2599);
    const std::string before = readFile(old.file.path);
    ADocument* opened = old.open();
    const double expected[] = {3, 1, 3};
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(opened->getElementAs<FamilyInstance>(desks[i]->getId())->getTrf().mapPoint({0, 0, 0}).y, expected[i], 1e-9) << i;
    ASSERT_EQ(old.opened.leftOut.size(), 1u);
    EXPECT_TRUE(old.leavesOut(("element " + std::to_string(bad.getInt())).c_str())) << old.opened.leftOut[0];
    EXPECT_TRUE(old.tells("Furniture: 2 changed"));
    EXPECT_NE(DocumentFile::save(opened), Err_Success);
    old.expectDone();
    EXPECT_EQ(readFile(old.file.path), before);
}

}  // namespace
