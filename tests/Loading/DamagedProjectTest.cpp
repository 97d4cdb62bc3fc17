// Projects whose files have lost elements: the rest can be displayed and edited.
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Loading/Shop.h"

namespace {

// Saves the document, deletes the rows of its elements table that match the SQL condition in lost,
// and opens what remains. The database is a temporary, so it is closed at the end of its
// statement, before the file is opened again. A file that can't be opened at all is a failure
// here, since losing elements must still leave a document.
DocumentFile::OpenResult openWithout(ADocument& doc, const std::string& lost) {
    const TempFile file;
    EXPECT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(("DELETE FROM elements WHERE " + lost).c_str());
    DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    EXPECT_TRUE(opened.document) << opened.message;
    return opened;
}
// For the loss of a single element. The condition names the document as well as the id, and
// exactly one message about something left out is expected.
DocumentFile::OpenResult openWithout(ADocument& doc, ElementId id) {
    DocumentFile::OpenResult opened = openWithout(doc, "document = 0 AND id = " + std::to_string(id.getInt()));
    EXPECT_EQ(opened.leftOut.size(), 1u);
    return opened;
}

struct DamagedProjectTest : Shop {};

// A desk with a non-standard height uses a slave.
TEST_F(DamagedProjectTest, MissingHiddenTypeIsRecreated) {
    Desk desk;
    desk.addSize("Wide", 3);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // The placed desk gets size 3 from its type and height 5 from itself. The volume of 15 below
    // is their product, so the recreated type must have taken up both.
    FamilyInstance* placed = place("Desk:Wide", {7, 8, 0});
    ASSERT_EQ(set(placed, "Height", 5.0), Err_Success);
    // This is the type computed for height 5, not "Desk:Wide", which stays in the file.
    const DocumentFile::OpenResult opened = openWithout(project, placed->getComputedSymbolId());
    const auto* found = opened.document->getElementAs<FamilyInstance>(placed->getId());
    ASSERT_TRUE(found);
    EXPECT_NEAR(Drawing::volumeOfAll(found), 15, 1e-9);
    EXPECT_TRUE(opened.leftOut[0].contains("recreated")) << opened.leftOut[0];
}

struct DamagedBuildingTest : FurnishedProject {};

// This includes the intact wall next to the damaged one.
TEST_F(DamagedBuildingTest, WallsCanMoveAfterOneLosesItsLevel) {
    const Level* upper = nullptr;
    const VWall* walls[2] = {};
    change([&] {
        upper = addLevel(10);
        const ElementId layers = addLayers(0.5);
        // This wall isn't given the upper level, so it stays intact. The next one names that level
        // and loses it.
        walls[0] = addWall({0, 0, 0}, {9, 0, 0}, layers);
        walls[1] = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 10}, {0, 9, 10}), layers, upper->getId(), 3);
    });
    const DocumentFile::OpenResult opened = openWithout(doc, upper->getId());
    // The pointers belong to the project that was saved. Only their ids are used to find the same
    // walls in the opened document.
    for (const VWall* wall : walls)
        EXPECT_EQ(World::changeIn(opened.document.get(),
                                  [&] {
                                      Drawing::move(opened.document->getElement(wall->getId()), {0, -1, 0});
                                  }),
                  Err_Success)
            << opened.document->getFailures()->getRefusal();
}

struct DamagedHallTest : FramedHall {
    // Members are initialized in this order, and before the constructor's body runs. The healthy
    // beam is therefore drawn with the original type, which sound keeps, and later beams use
    // "Lost" until type is set back.
    FamilyInstance* healthy = drawLine({0, 0, 8}, {10, 0, 8});
    FamilySymbol* const sound = type;
    DamagedHallTest() { type = BeamFamily{.width = 0.7, .name = "Lost"}.load(&project); }

    // Moves it twice, because a known reason isn't repeated.
    static void expectMoves(ADocument* doc, ElementId id, size_t numReasons) {
        ASSERT_TRUE(doc->getElement(id));
        for (const bool again : {false, true}) {
            // Without this, the messages of the first move would be counted again after the second
            // one.
            doc->getFailures()->clearShown();
            EXPECT_EQ(World::changeIn(doc,
                                      [&] {
                                          Drawing::move(doc->getElement(id), {0, -0.5, 0});
                                      }),
                      Err_Success)
                << doc->getFailures()->getRefusal();
            EXPECT_EQ(doc->getFailures()->getShown().size(), again ? 0 : numReasons);
        }
    }
};

TEST_F(DamagedHallTest, MembersJoinedToALostFamilyCanMove) {
    FamilyInstance* lost = drawLine({10, 0, 8}, {20, 0, 8});
    // The brace gets the undamaged type. It starts at x = 15, in the middle of the beam from 10 to
    // 20 that is about to lose its family.
    type = sound;
    FamilyInstance* brace = drawLine({15, 0, 8}, {15, 5, 2}, StructuralType::Brace);
    join();
    const Owner<ADocument> doc = openWithout(project, lost->getMasterFamilySymbol()->getSymbolFamilyId()).document;
    expectMoves(doc.get(), brace->getId(), 0);
    ReportSinks::clear();  // missing elements cause reports
}

TEST_F(DamagedHallTest, BeamsKeepTheirShapeWhenTheirFamilyIsDamaged) {
    // Starts at x = 5 on the healthy beam, which runs from 0 to 10, so that moving the healthy
    // beam affects this one.
    const FamilyInstance* lost = drawLine({5, 0, 8}, {5, 9, 8});
    join();
    const double volume = volumeOf(lost);
    // Many rows can match here, so the overload that expects a single loss isn't used.
    const Owner<ADocument> doc = openWithout(project, "document = 2").document;
    expectMoves(doc.get(), healthy->getId(), 1);
    const auto* kept = doc->getElementAs<FamilyInstance>(lost->getId());
    EXPECT_NEAR(volumeOf(kept), volume, 1e-9);
    EXPECT_EQ(doc->getDocWarnings()->getWarnings().size(), 1u);
    BeamFamily{.width = 0.7, .name = "Lost"}.load(doc.get());
    // The healthy beam was moved twice by -0.5, so the joined end went from y = 0 to y = -1. The
    // volume stays the same while the family is damaged. Once it is loaded again, the beam is 10
    // long instead of 9, and the extra length of 1 times the width of 0.7 adds 0.7.
    EXPECT_NEAR(volumeOf(kept), volume + 0.7, 1e-9);
    EXPECT_EQ(doc->getDocWarnings()->getWarnings().size(), 0u);
}

}  // namespace
