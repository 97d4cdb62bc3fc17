// Projects whose files have lost elements: what is left can be seen and worked on.
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/VWall.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Loading/Shop.h"

namespace {

DocumentFile::OpenResult openWithout(ADocument& doc, ElementId id) {
    const TempFile file;
    EXPECT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(("DELETE FROM elements WHERE document = 0 AND id = " + std::to_string(id.getInt())).c_str());
    DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    EXPECT_TRUE(opened.document) << opened.message;
    EXPECT_EQ(opened.leftOut.size(), 1u);
    return opened;
}

struct DamagedProjectTest : Shop {};

// A desk with a height of its own shows a hidden type.
TEST_F(DamagedProjectTest, AComponentGetsAnotherHiddenTypeForALostOne) {
    Desk desk;
    desk.addSize("Wide", 3);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    FamilyInstance* placed = place("Desk:Wide", {7, 8, 0});
    ASSERT_EQ(set(placed, "Height", 5.0), Err_Success);
    const DocumentFile::OpenResult opened = openWithout(project, placed->getComputedSymbolId());
    const auto* found = opened.document->getElementAs<FamilyInstance>(placed->getId());
    ASSERT_TRUE(found);
    EXPECT_NEAR(Drawing::volumeOfAll(found), 15, 1e-9);
    EXPECT_TRUE(opened.leftOut[0].contains("made anew")) << opened.leftOut[0];
}

struct DamagedBuildingTest : FurnishedProject {};

// Also the healthy one beside it.
TEST_F(DamagedBuildingTest, WallsMoveThoughOneHasLostItsLevel) {
    const Level* upper = nullptr;
    const VWall* walls[2] = {};
    change([&] {
        upper = addLevel(10);
        const ElementId layers = addLayers(0.5);
        walls[0] = addWall({0, 0, 0}, {9, 0, 0}, layers);
        walls[1] = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 10}, {0, 9, 10}), layers, upper->getId(), 3);
    });
    const DocumentFile::OpenResult opened = openWithout(doc, upper->getId());
    for (const VWall* wall : walls)
        EXPECT_EQ(World::changeIn(opened.document.get(),
                                  [&] {
                                      Drawing::move(opened.document->getElement(wall->getId()), {0, -1, 0});
                                  }),
                  Err_Success)
            << opened.document->getFailures()->getRefusal();
}

}  // namespace
