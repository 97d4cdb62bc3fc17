// Files with missing elements: the user sees what depended on them, and a debug mode deletes the remains.
#include "Annora/DBViewSchedule.h"
#include "Annora/TextNoteAttributes.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ElementTable.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/FileDamage.h"

namespace {

// Saves a project with columns or a schedule to a temporary file, deletes one row of its elements
// table and opens the file again, to compare what was left out and what survived. The damage is
// done only in the file, so the project in memory stays whole and serves as the reference. Saving
// must therefore come first, then loseElement, then opening. The scoped debug mode acts on
// whatever is opened after it in the same block, which is why some tests open the same file before
// and after it.
struct DamagedElementsTest : ColumnProject {
    DamagedElementsTest() : ColumnProject(ColumnFamily(), 0, 10) {}
    static auto countModels(const ADocument& in) {
        return in.getElementTable().getIds(AnalyticalModel::s_GetARunTimeClass()).size();
    }
    // The database object is a temporary that ends with the statement, so it no longer holds the
    // file when the test opens it.
    static void loseElement(const std::string& path, ElementId id) {
        SqlDatabase(path, SqlDatabase::OpenExisting)
            .exec(("DELETE FROM elements WHERE document = 0 AND id = " + std::to_string(id.getInt())).c_str());
    }
};

TEST_F(DamagedElementsTest, ElementsWithMissingDependenciesAreReportedOrDeleted) {
    const FamilyInstance* lost = nullptr;
    change([&] {
        lost = ColumnFamily::place(&building, type, {0, 0, 0}, base, top);
        ColumnFamily::place(&building, type, {5, 0, 0}, base, top);
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    // The undamaged file leaves nothing out, so the entry found below must come from the deleted
    // row.
    EXPECT_TRUE(DocumentFile::open(file.path).leftOut.empty());
    loseElement(file.path, lost->getId());
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document);
    EXPECT_EQ(opened.leftOut.size(), 1);
    // One column is gone, but its analytical model is still loaded without the debug mode, so both
    // models count.
    EXPECT_EQ(countModels(*opened.document), 2);

    const DebugModes::ScopedDebugMode deleteThem("LoadCorruptFiles");
    // Opening did not mend the file on disk: the same loss is reported again, and now the orphaned
    // model goes too, 2 - 1 = 1.
    const DocumentFile::OpenResult mended = DocumentFile::open(file.path);
    ASSERT_TRUE(mended.document);
    EXPECT_EQ(mended.leftOut.size(), 1);
    EXPECT_EQ(countModels(*mended.document), 1) << "the sound ones stay";
}

TEST_F(DamagedElementsTest, MissingOptionalReferencesAreCleared) {
    ElementId lost, keptId;
    change([&] {
        lost = project.addSymbol(new TextNoteAttributes(&project, "Large", 0.02), ElementId());
        auto* schedule = building.draw(new DBViewSchedule(ElementId(), &project, ScheduleSchema("Doors")));
        // Only the first of the three text types is set. It is the one that getTitleTextTypeId
        // returns at the end.
        schedule->setTextTypeIds(lost, ElementId(), ElementId());
        keptId = schedule->getId();
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    loseElement(file.path, lost);
    EXPECT_EQ(DocumentFile::open(file.path).leftOut.size(), 1) << "nothing needs it, but the user hears of it";
    const DebugModes::ScopedDebugMode deleteThem("LoadCorruptFiles");
    const DocumentFile::OpenResult mended = DocumentFile::open(file.path);
    ASSERT_TRUE(mended.document) << mended.message.c_str();
    const auto* kept = mended.document->getElementAs<DBViewSchedule>(keptId);
    ASSERT_TRUE(kept);
    // The schedule survives the loss of its text type, with an invalid id in its place.
    EXPECT_FALSE(kept->getTitleTextTypeId().isValid());
}

// A column without its slave gets a new one. Without its top level, its height is unknown.
TEST_F(DamagedElementsTest, DamagedColumnsAreRepairedOrDeleted) {
    FamilyInstance* column = nullptr;
    change([&] { column = ColumnFamily::place(&building, type, {0, 0, 0}, base, top); });
    const DebugModes::ScopedDebugMode deleteThem("LoadCorruptFiles");
    // Each pass saves the intact project to a new file, so the two losses never add up.
    for (const ElementId lost : {column->getComputedSymbolId(), top->getId()}) {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        loseElement(file.path, lost);
        const DocumentFile::OpenResult mended = DocumentFile::open(file.path);
        ASSERT_TRUE(mended.document);
        const Element* left = mended.document->getElement(column->getId());
        ASSERT_EQ(left != nullptr, lost != top->getId());
        // Losing the computed symbol gives one entry, and the column stays. Losing the top level
        // gives two, the level and the column that depended on it, and the last entry tells of the
        // deletion.
        ASSERT_EQ(mended.leftOut.size(), left ? 1u : 2u);
        EXPECT_EQ(mended.leftOut.back().contains("was deleted"), !left) << mended.leftOut.back();
        if (left) {
            EXPECT_NEAR(Drawing::volumeOfAll(left), Drawing::volumeOfAll(column), 1e-9);
        }
    }
    // Claims reports with this text until none is left, without requiring that there was one.
    while (claimReport("FamilyLevelRef ref is not a Level elem")) {
    }
}

TEST_F(DamagedElementsTest, IntactElementsAreNotChanged) {
    change([&] { ColumnFamily::place(&building, type, {0, 0, 0}, base, top); });
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    const auto ids = project.getAllElementIds();
    const int steps = project.getTransactions().getNumUndoSteps();
    module->checkDeleteInvalidElements(&project);
    // Even inside a change, a cleanup that finds nothing to delete must not leave an undo step.
    change([&] { module->deleteInvalidSketchElements(&project); });
    EXPECT_EQ(project.getAllElementIds(), ids);
    EXPECT_EQ(project.getTransactions().getNumUndoSteps(), steps);
    EXPECT_TRUE(module->dumpFamilyMembers(&project, type->getSymbolFamilyId(), stdOut()));
    // The dump accepts the id of a family, but not that of one of its types.
    EXPECT_FALSE(module->dumpFamilyMembers(&project, type->getId(), stdOut()));
}

}  // namespace
