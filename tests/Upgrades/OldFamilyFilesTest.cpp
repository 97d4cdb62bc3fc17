// Projects and family files from older versions: their families still work as intended.
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Loading/Shop.h"
#include "tests/support/OldDocument.h"

namespace {

// Opens, copies and loads families that carry an older document number, and checks that their
// types and parameters are still there. saveOld writes a family to disk and then edits the rows of
// the saved file, so the next open or load meets it as an old one; OldDocument plays that part for
// a project. The constructor gives the shared desk its type A before a test saves or loads it. One
// more test edits a family drawn in the project itself.
struct OldFamilyFilesTest : Shop {
    Desk desk;
    OldFamilyFilesTest() { desk.addSize("A", 2); }

    void saveOld(ADocument& family, const char* name, int number) {
        ASSERT_EQ(DocumentFile::saveAs(&family, pathOf(name)), Err_Success);
        // Empties the table of upgrades and lowers the document number in one call, so the file
        // claims the old number and lists no upgrade as already done.
        SqlDatabase(pathOf(name).str(), SqlDatabase::OpenExisting)
            .exec(("DELETE FROM upgrades; UPDATE meta SET value = " + std::to_string(number) +
                   " WHERE key = 'document number'")
                      .c_str());
    }
};

TEST_F(OldFamilyFilesTest, ProjectWithAMissingParameterOpens) {
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    OldDocument old(project, OldDocument::kLastNumber);
    const ElementId width = findType("Desk:A")->getSymbolFamily()->getDefaultParams()->lookup_(&project, "Width");
    // Deletes the row in document 0 alone; rows with the same id in other documents of the file
    // stay. The desk's family still refers to the parameter, and opening has to cope with that.
    SqlDatabase(old.file.path, SqlDatabase::OpenExisting)
        .exec(("DELETE FROM elements WHERE document = 0 AND id = " + std::to_string(width.getInt())).c_str());
    EXPECT_FALSE(DocumentFile::open(old.file.path).leftOut.empty());
    ReportSinks::clear();  // repairs are reported
}

TEST_F(OldFamilyFilesTest, DeskInAnOldProjectCanBeCopied) {
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    const FamilyInstance* placed = place("Desk:A");
    for (const int number : {62, 63}) {
        OldDocument old(project, number);
        EXPECT_EQ(copyToClipboard(old.open(), nullptr, {placed->getId()}), Err_Success) << number;
        // Done while old still exists, so that nothing on the clipboard outlives the document it
        // was copied from.
        clearClipboards();
    }
}

TEST_F(OldFamilyFilesTest, ParameterSharingACategorysNameIsNotRenamed) {
    for (const int number : {601, 600}) {
        saveOld(desk.doc, "Desk", number);
        const DocumentFile::OpenResult opened = DocumentFile::open(pathOf("Desk"));
        ASSERT_TRUE(opened.document);
        const FamilyParams* params = opened.document->getOwnerFamilyBase()->getDefaultParams();
        EXPECT_TRUE(params->lookup(opened.document.get(), "Width")) << number;
        // The first lookup fails if Width was renamed, the second if a renamed parameter was added
        // beside it.
        EXPECT_FALSE(params->lookup(opened.document.get(), "Width_x")) << number;
    }
}

TEST_F(OldFamilyFilesTest, OldCabinetBringsItsSharedKnob) {
    Desk knob(0.5);
    // The knob is made shared before the desk receives it, because the building is expected to get
    // type K as well as the cabinet.
    knob.change([&] { knob.family->setShared(true); });
    knob.addSize("K", 0.5);
    ASSERT_EQ(load(&desk.doc, knob.doc, "Knob"), Err_Success);
    desk.nest(findType(desk.doc, "Knob:K"));
    for (const int number : {63, 62}) {
        saveOld(desk.doc, "Cabinet", number);
        // A new building for each number, or the knob of the first pass would satisfy the second.
        ADocument building;
        furnish(&building);
        EXPECT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&building, pathOf("Cabinet"), nullptr,
                                                                                  nullptr),
                  Err_Success);
        EXPECT_TRUE(findType(building, "Knob:K")) << number;
    }
}

// Opening the file on its own reports this, too.
TEST_F(OldFamilyFilesTest, UpgradeLossesAreReportedWhenAFamilyIsLoaded) {
    saveOld(desk.doc, "Desk", 2599);
    // The file has number 2599, one below 2600, so this upgrade is due and throws at an extrusion
    // of the desk.
    const Upgrade upgrade("Throw", 2600, [](ExtrusionElem&) { throw std::runtime_error("No."); });
    EXPECT_FALSE(DocumentFile::open(pathOf("Desk")).leftOut.empty());
    EXPECT_EQ(
        ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, pathOf("Desk"), nullptr, nullptr),
        Err_Success);
    EXPECT_NE(takeMessages(), "");
}

struct OldDrawnFamiliesTest : FamilyProject {};

// Older versions stored families in the project itself, without a version.
TEST_F(OldDrawnFamiliesTest, OldFamiliesInTheProjectCanBeEdited) {
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    OldDocument old(doc, OldDocument::kLastNumber);
    Owner<ADocument> out;
    ProjectRef scratch;
    // The family id comes from doc and is used in the reopened file, which works because saving
    // keeps the ids.
    EXPECT_EQ(LoadedFamilySaver(old.open(), type->getSymbolFamilyId()).exec(scratch, true, &out, nullptr), Err_Success);
    ReportSinks::clear();
}

}  // namespace
