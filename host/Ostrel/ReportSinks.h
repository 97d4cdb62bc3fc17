// Where reports go: warnings, the journal and the debug dump. Each keeps its last entries and counts those that it
// dropped. Tests read them here, and a test fails when it leaves a serious report that it did not claim.
#pragma once

#include <string_view>

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"

struct Report {
    enum Kind : int { Warning, Assertion, MathProblem };
    Kind kind = Warning;
    int line = 0;
    int severity = 8;
    AString source;
    AString file;  // without its folder: file names are unique
    AString text;
    AString extraText;
    bool claimed = false;
};

struct JournalEntry {
    enum Kind : int { Comment, Timer };
    Kind kind = Comment;
    AString text;  // a timer's label
    int outputKind = 0;
    bool reported = false;  // the timer's block came to its good end
    double seconds = 0;
};

struct DumpLine {
    AString text;  // with its indent, without the line end
    int flags = 0;
    int level = 0;
};

namespace ReportSinks {

constexpr int capacity = 10000;

Arr<Report> getReports();
Arr<JournalEntry> getJournal();
Arr<DumpLine> getDump();
AString getDumpText();

// Warnings that were silenced by their key.
int getSuppressedCount();
// Entries that had to go for newer ones, in all sinks.
long long getDroppedCount();
void clear();

// Warnings of severity 8 and more, failed assertions and mathematical problems that nobody claimed.
Arr<Report> getUnclaimed();

}  // namespace ReportSinks

// Takes the first unclaimed report whose text contains the given one; false when there is none.
//     EXPECT_TRUE(claimReport("No family"));
bool claimReport(std::string_view text);
