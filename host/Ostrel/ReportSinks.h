// Collects all reports: warnings, the journal and the debug dump. Each sink keeps its last entries and counts the
// dropped ones. Tests can read them here. A test fails if it causes a serious report without claiming it.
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
    AString file;  // without folder: file names are unique
    AString text;
    AString extraText;
    bool claimed = false;
};

struct JournalEntry {
    enum Kind : int { Comment, Timer };
    Kind kind = Comment;
    AString text;  // for timers, the label
    int outputKind = 0;
    bool reported = false;  // whether the timer's block was completed
    double seconds = 0;
};

struct DumpLine {
    AString text;  // including indentation, without line end
    int flags = 0;
    int level = 0;
};

namespace ReportSinks {

constexpr int capacity = 10000;

Arr<Report> getReports();
Arr<JournalEntry> getJournal();
Arr<DumpLine> getDump();
AString getDumpText();

// The number of warnings suppressed by their key.
int getSuppressedCount();
// The number of entries dropped from all sinks to make room for newer ones.
long long getDroppedCount();
void clear();

// Unclaimed warnings of severity 8 and above, failed assertions and mathematical problems.
Arr<Report> getUnclaimed();

}  // namespace ReportSinks

// Claims the first unclaimed report that contains the text; false if there is none.
//     EXPECT_TRUE(claimReport("No family"));
bool claimReport(std::string_view text);
