// The main function of all test programs. Loads the module before the tests and unloads it afterwards. A test fails if
// it leaves a serious report that it didn't claim (claimReport).
#include "Ostrel/DebugMode.h"
#include "Ostrel/DllStatics.h"
#include "Ostrel/ReportSinks.h"
#include "tests/support/WholeCalls.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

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

// Reports from loading and unloading modules don't belong to any test.
bool reportsNothing() {
    const Arr<Report> unclaimed = ReportSinks::getUnclaimed();
    for (const Report& report : unclaimed)
        std::fprintf(stderr, "%s\n", describe(report).c_str());
    return unclaimed.empty();
}

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // The last listener is notified first at the end of a test, so the printer already knows about the failure.
    testing::UnitTest::GetInstance()->listeners().Append(new UnclaimedReports);

    if (TarnholdModuleEntry(nullptr, 1) != 1) {
        std::fprintf(stderr, "The module refuses to start:\n%s\n", takeRefusedRegistrations().c_str());
        return 1;
    }
    if (!reportsNothing())
        return 1;
    if (std::getenv("CHECK_KEPT_DATA"))
        DebugModes::setDebugMode("CheckKeptData", true);
    checkThatCallsAreWhole();
    const int result = RUN_ALL_TESTS();
    TarnholdModuleEntry(nullptr, 0);
    return reportsNothing() ? result : 1;
}
