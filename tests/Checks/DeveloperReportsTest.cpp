// Developer reports in the debug dump.
#include "Checks/FamilyAnalyzer.h"
#include "Checks/HiddenTypeStatistics.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ReportSinks.h"
#include "tests/Loading/Shop.h"

namespace {
// Captures the text that developer reports write about a project with three desks of one type, and
// searches it for the expected phrases. dumpOf empties the shared sink before it runs the work, so
// a report never contains the text of an earlier one.
struct DeveloperReportsTest : Shop {
    Desk desk;
    FamilyInstance* placed[3];
    DeveloperReportsTest() {
        desk.addType("D");
        EXPECT_EQ(load(desk, "Desk"), Err_Success);
        for (int i = 0; i < 3; ++i)
            placed[i] = place("Desk:D", {5.0 * i, 0, 0});
    }
    template <class Work>
    static std::string dumpOf(Work work) {
        ReportSinks::clear();
        work();
        return ReportSinks::getDumpText().c_str();
    }
};
}  // namespace

TEST_F(DeveloperReportsTest, HiddenTypesAreCounted) {
    const double heights[] = {0.7, 0.7, 0.9};
    for (int i = 0; i < 3; ++i)
        ASSERT_EQ(set(placed[i], "Height", heights[i]), Err_Success);
    // Each call makes a new report, so it shows the heights as they are at that moment.
    const auto report = [&] { return dumpOf([&] { dumpFamSymStats(&project); }); };
    // The heights 0.7, 0.7 and 0.9 need two slaves for three desks, as equal values share one.
    EXPECT_NE(report().find("has 2 slaves  and all are unique."), std::string::npos) << report();
    EXPECT_NE(report().find("childless/unused Slave FamSyms: 0"), std::string::npos);
    // The only desk with 0.9 moves to 3.0, and its former slave is left without an instance.
    ASSERT_EQ(set(placed[2], "Height", 3.0), Err_Success);
    EXPECT_NE(report().find("childless/unused Slave FamSyms: 1"), std::string::npos) << report();
}

TEST_F(DeveloperReportsTest, ASingleFamilyCanBeAnalysed) {
    const auto* family = project.getElementAs<Family>(findType("Desk:D")->getSymbolFamilyId());
    const std::string report = dumpOf([&] { FamilyAnalyzer::analyzeSingleFamily(family); });
    // Searching backwards from position 0 can only match at the very start.
    EXPECT_EQ(report.rfind("FamilyAnalyzer: Begin", 0), 0u);
    EXPECT_NE(report.find("FamilyAnalyzer: End"), std::string::npos);
    EXPECT_THROW(FamilyAnalyzer::analyzeSingleFamily(nullptr), ArgumentNullException);
}
