// If a type can't be regenerated, its family is written to a file for debugging.
#include "LoadedBoard.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"

#include <filesystem>

namespace {

// Checks that a family which fails to regenerate reaches the save hook with its failing values,
// but only while a debug mode is on. The fixture installs save as that hook; it writes no file and
// just records path and width in s_saved, which the test then reads. The hook, s_saved and the
// folder option are global, so the constructor sets them and the destructor clears the hook and
// the folder.
struct Saved {
    AString path;
    // Starts at -1 so that a recorded 0, the failing value, differs from a hook that was never
    // called.
    double width = -1;
} s_saved;

bool save(ADocument* doc, ElementId familyId, const AString& path, ElementId, bool, ElementId) {
    ParamStorage width;
    doc->getElementAs<Family>(familyId)->getDefaultParams()->getParam(doc, FURNITURE_WIDTH, &width);
    s_saved = {path, width.getDbl()};
    return true;
}

struct FailureDumpTest : LoadedBoard {
    TempFile place;
    FailureDumpTest() {
        s_saved = Saved();
        setUIIFunInst_confirmSaveLoadedFamily(save);
        getOptions().m_failureDumpFolder = AString(place.folder + "/dumps");
        change([&] {
            table->setName("Board: 2/3?");
            table->setIsSavable(true);
        });
    }
    ~FailureDumpTest() override {
        setUIIFunInst_confirmSaveLoadedFamily(nullptr);
        getOptions().m_failureDumpFolder = AString();
    }
};

TEST_F(FailureDumpTest, FailureDumpContainsTheFailingValues) {
    const auto fail = [&] { return change([&] { setWidth(small, 0); }); };
    EXPECT_EQ(fail(), Err_Failure);
    EXPECT_TRUE(s_saved.path.empty()) << "nobody asked for it";
    EXPECT_FALSE(std::filesystem::exists(place.folder + "/dumps"));

    const DebugModes::ScopedDebugMode on("DumpFailingFamilies");
    doc.getFailures()->clearShown();
    EXPECT_EQ(fail(), Err_Failure);
    EXPECT_TRUE(claimReport("Assertion"));
    // The colon, slash and question mark of the name each become a hyphen, while the space stays.
    EXPECT_EQ(FileUtil::toDiskPath(s_saved.path), place.folder + "/dumps/Board- 2-3-_failed.zpk");
    EXPECT_EQ(s_saved.width, 0);
    EXPECT_TRUE(std::filesystem::exists(place.folder + "/dumps"));
    ASSERT_FALSE(doc.getFailures()->getShown().empty());
    EXPECT_EQ(doc.getFailures()->getShown().back().id, FamilyFailures::CannotMakeTypeFamilySaved);
    // The 0 went only into the dumped family; the table itself still has its 600 mm.
    ParamStorage width;
    table->getDefaultParams()->getParam(&doc, FURNITURE_WIDTH, &width);
    EXPECT_NEAR(width.getDbl(), 600 * kMm, 1e-9);
}

}  // namespace
