// Warnings, the journal, the debug dump and debug switches.
#define A_SOURCE "Test\\Reports"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/ReportSinks.h"

#include <gtest/gtest.h>

TEST(Reports, ReportsAreRecordedAndClaimed) {
    // The text holds a % conversion without an argument, so it must be recorded as it stands and
    // not used as a format.
    A_WARN("100%s sure");
    EXPECT_FALSE(A_ASSERT(1 == 2));
    ASSERT_EQ(2, ReportSinks::getUnclaimed().size());
    // The report is copied because claimReport below takes entries out of the list.
    const Report warning = ReportSinks::getUnclaimed().front();
    EXPECT_EQ("100%s sure", warning.text);
    EXPECT_EQ("Test\\Reports", warning.source);
    EXPECT_EQ("ReportTest.cpp", warning.file);
    EXPECT_EQ("ReportTest.cpp", ReportSinks::getUnclaimed().back().file);
    EXPECT_TRUE(claimReport("100%s"));
    EXPECT_FALSE(claimReport("100%s"));
    // Part of the text is enough to claim a report, so the test need not know the line number.
    EXPECT_TRUE(claimReport("Assertion failed: line "));
    A_WARN_SEVERITY(5, "of no weight");
    EXPECT_TRUE(ReportSinks::getUnclaimed().empty());
}

TEST(Reports, KeysSuppressWarningsWithinAScope) {
    const DbgWarnSuppressKeyAccess key("noSuchHost");
    const auto warn = [&] { dbgWarn(1, A_SOURCE, "No host", "", "", 8, key.getKey()); };
    const int before = ReportSinks::getSuppressedCount();
    {
        const TempSuppressDbgWarnBase silence(key.getKey(), true);
        warn();
    }
    EXPECT_EQ(before + 1, ReportSinks::getSuppressedCount());
    EXPECT_FALSE(claimReport("No host"));
    warn();
    EXPECT_TRUE(claimReport("No host"));
}

TEST(Reports, JournalKeepsCommentsAndTimersInOrder) {
    ReportSinks::clear();
    {
        // Timers are entered when they start, so outer comes first although it is destroyed last.
        // The disabled one leaves no entry, and failing gets no + because report() is not called
        // on it.
        BlockTimerToJournal outer("outer");
        const BlockTimerToJournal off("off", false);
        FYI::fyiComment("100%");
        outer.report();
        const BlockTimerToJournal failing("failing");
    }
    AString found;
    for (const JournalEntry& entry : ReportSinks::getJournal())
        found += entry.text + (entry.reported ? "+ " : " ");
    EXPECT_EQ("outer+ 100% failing ", found);
}

TEST(Reports, DumpIsIndentedLineByLine) {
    ReportSinks::clear();
    dbgOut().printf("one\n\ntw");
    {
        const auto indent = dbgOut(true, true).addIndent(3);
        // This completes the line begun as "tw" before the indent, so it gives "two" with no
        // spaces in front.
        dbgOut().printf("o\n");
        dbgOut(7).printf("%s\nfour", "%d");
    }
    // "four" has no newline of its own; flushing ends its line.
    dbgOut().Flush();
    EXPECT_EQ("one\n\ntwo\n   %d\n   four\n", ReportSinks::getDumpText());
    EXPECT_EQ(7, ReportSinks::getDump()[3].level);
}

TEST(Reports, FullSinkKeepsTheLastEntries) {
    ReportSinks::clear();
    const BlockTimerToJournal gone("gone");
    // The loop adds capacity + 1 entries after "gone", two too many in all, so "gone" and "0" are
    // dropped and "1" is first.
    for (int i = 0; i <= ReportSinks::capacity; ++i)
        FYI::fyiComment(AString::fromInt(i));
    EXPECT_EQ(ReportSinks::capacity, ReportSinks::getJournal().size());
    EXPECT_EQ("1", ReportSinks::getJournal().front().text);
    EXPECT_EQ(2, ReportSinks::getDroppedCount());
    ReportSinks::clear();
}

TEST(DebugMode, DebugModeIsOnOnlyWithinItsScope) {
    // Both objects have the same switch name, so one scope turns both on.
    const DebugModes::DebugMode here("TestSwitch", 5, "Tests a switch"), there("TestSwitch", 5, "Tests a switch");
    EXPECT_FALSE(here);
    {
        const DebugModes::ScopedDebugMode on("TestSwitch");
        EXPECT_TRUE(here && there);
    }
    EXPECT_FALSE(here || there);
    EXPECT_FALSE(DebugModes::findDebugMode("NoSuchSwitch"));
    EXPECT_FALSE(DebugModes::LogErrors);
}
