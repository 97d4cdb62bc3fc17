// The main of every test program: enters the module before the tests and leaves it after them. A test fails when it
// leaves a serious report that it did not claim (claimReport).
#include "Ostrel/DllStatics.h"
#include "Ostrel/ReportSinks.h"

#include <gtest/gtest.h>

#include <cstdio>

extern "C" int TarnholdModuleEntry(void* module, int reason);

namespace {

AString describe(const Report& report) {
    return AString::format("Unclaimed report: %s %s [%s, %s:%d]", report.text.c_str(), report.extraText.c_str(),
                           report.source.c_str(), report.file.c_str(), report.line);
}

class UnclaimedReports : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { ReportSinks::clear(); }
    void OnTestEnd(const testing::TestInfo&) override {
        for (const Report& report : ReportSinks::getUnclaimed())
            ADD_FAILURE() << describe(report);
        ReportSinks::clear();
    }
};

// Reports made while modules register or leave belong to no test.
bool reportsNothing() {
    const Arr<Report> unclaimed = ReportSinks::getUnclaimed();
    for (const Report& report : unclaimed)
        std::fprintf(stderr, "%s\n", describe(report).c_str());
    return unclaimed.empty();
}

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // The last one is the first to hear of the end of a test: the printer then knows that it has failed.
    testing::UnitTest::GetInstance()->listeners().Append(new UnclaimedReports);

    if (TarnholdModuleEntry(nullptr, 1) != 1) {
        std::fprintf(stderr, "The module refuses to start:\n%s\n", takeRefusedRegistrations().c_str());
        return 1;
    }
    if (!reportsNothing())
        return 1;
    const int result = RUN_ALL_TESTS();
    TarnholdModuleEntry(nullptr, 0);
    return reportsNothing() ? result : 1;
}
