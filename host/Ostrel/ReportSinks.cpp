// Contains all reports, the journal and the debug dump, protected by a single lock. The sinks are never destroyed,
// because destructors of static objects may still report.
#include "Ostrel/ReportSinks.h"

#include <chrono>
#include <cstdio>
#include <deque>
#include <map>
#include <mutex>
#include <tuple>

#include "Ostrel/ADumpContext.h"
#include "Ostrel/APICallDepthManager.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"

namespace {

// Keeps the last entries. Each has a number that is never reused.
template <class Entry>
class Sink {
public:
    // Returns the entry's number: the entries removed before it plus its place in the queue. At
    // capacity the oldest entry goes first, so adding the 10001st returns 1 + 10000 - 1 = 10000,
    // and number 0 can no longer be found.
    long long add(Entry entry) {
        if (m_entries.size() == ReportSinks::capacity) {
            m_entries.pop_front();
            ++m_dropped;
        }
        m_entries.push_back(std::move(entry));
        return m_dropped + static_cast<long long>(m_entries.size()) - 1;
    }
    // Null if the entry has been dropped or cleared. Another thread may drop it later, so use the
    // pointer only within the locked action that asked for it.
    Entry* find(long long number) {
        const long long at = number - m_dropped;
        return at >= 0 && at < static_cast<long long>(m_entries.size()) ? &m_entries[at] : nullptr;
    }
    void clear() {
        m_dropped += static_cast<long long>(m_entries.size());  // so that numbers stay unique
        // Cleared entries don't count as dropped, so getDropped() starts again from 0.
        m_cleared = m_dropped;
        m_entries.clear();
    }
    long long getDropped() const { return m_dropped - m_cleared; }
    std::deque<Entry>& getEntries() { return m_entries; }
    Arr<Entry> copy() const { return Arr<Entry>(m_entries.begin(), m_entries.end()); }

private:
    std::deque<Entry> m_entries;
    long long m_dropped = 0;
    long long m_cleared = 0;
};

// The mutex also guards the list of JournalDataClass objects and the map of dump contexts, which
// are kept outside.
struct Sinks {
    std::mutex mutex;
    Sink<Report> reports;
    Sink<JournalEntry> journal;
    Sink<DumpLine> dump;
    DumpLine line;  // the current, unfinished line
    int indent = 0;
    std::map<std::string, int, std::less<>> suppressedKeys;
    int suppressed = 0;
};

Sinks& getSinks() {
    static Sinks& sinks = *new Sinks;
    return sinks;
}

// Runs the action under the lock and returns its result by value, since `auto` drops references.
// The mutex isn't recursive, so an action must not call locked() again, not even through another
// function.
template <class Action>
auto locked(Action&& action) {
    Sinks& sinks = getSinks();
    const std::lock_guard lock(sinks.mutex);
    return action(sinks);
}

void report(Report::Kind kind, int line, const char* source, std::string_view path, AString text, int severity,
            AString extraText = {}) {
    // Without a slash, npos + 1 wraps to 0 and the whole path is kept. "Ostrel/Arr.h" becomes
    // "Arr.h".
    const AString file(path.substr(path.rfind('/') + 1));
    locked([&](Sinks& sinks) {
        sinks.reports.add({kind, line, severity, source, file, std::move(text), std::move(extraText)});
    });
}

bool mustBeClaimed(const Report& report) {
    return !report.claimed && (report.kind != Report::Warning || report.severity >= 8);
}

// Only the difference between two results has a meaning. Changes of the system time don't affect
// it.
double now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

}  // namespace

// ---- Warnings -------------------------------------------------------------------------------------------------------

void dbgWarn(int line, const char* file, const AString& message, const char* /*owner*/, const char* /*date*/,
             int severity, const char* suppressKey, int /*number*/, bool /*flag*/, const AString& extraText,
             const char* path) {
    // A null or empty key is never looked up. Keys stay in the map with a count of 0 after use,
    // hence the test for a positive count. The lock is released again before report() takes it.
    const bool suppressed = suppressKey && *suppressKey && locked([&](Sinks& sinks) {
                                const auto key = sinks.suppressedKeys.find(std::string_view(suppressKey));
                                const bool found = key != sinks.suppressedKeys.end() && key->second > 0;
                                sinks.suppressed += found;
                                return found;
                            });
    if (!suppressed)
        report(Report::Warning, line, file, path, message, severity, extraText);
}

void reportAssertion(int line, const char* file, const char* path) {
    report(Report::Assertion, line, file, path, AString::format("Assertion failed: line %d of %s\n", line, file), 8);
}

void reportMathProblem(const char* text) { report(Report::MathProblem, 0, "", "", text, 8); }

// A count lets suppressions of one key nest: with two objects alive it is 2, and the key stays
// suppressed until both are gone. The counts are shared, so warnings from other threads are
// suppressed as well. With a null m_key, the destructor does nothing either.
TempSuppressDbgWarnBase::TempSuppressDbgWarnBase(const char* key, bool suppress) : m_key(suppress ? key : nullptr) {
    if (m_key)
        locked([&](Sinks& sinks) { ++sinks.suppressedKeys[m_key]; });
}

TempSuppressDbgWarnBase::~TempSuppressDbgWarnBase() {
    if (m_key)
        locked([&](Sinks& sinks) { --sinks.suppressedKeys[m_key]; });
}

// ---- The journal ----------------------------------------------------------------------------------------------------

void FYI::fyiComment(const AString& text, bool, bool, int outputKind) {
    locked([&](Sinks& sinks) { sinks.journal.add({JournalEntry::Comment, text, outputKind}); });
}

BlockTimerToJournal::BlockTimerToJournal(const AString& label, bool on, int, const void*, bool, double, bool, bool,
                                         bool) {
    if (!on)
        return;
    // Taken before locking, so waiting for the lock counts towards the time.
    m_start = now();
    // Keeps a number instead of a pointer because the entry may be dropped or cleared while the
    // timer runs.
    m_entry = locked([&](Sinks& sinks) { return sinks.journal.add({JournalEntry::Timer, label}); });
}

void BlockTimerToJournal::report(int /*condition*/) {
    locked([&](Sinks& sinks) {
        if (JournalEntry* entry = sinks.journal.find(m_entry))
            entry->reported = true;
    });
}

// A negative number means that there is no entry. Otherwise the time is stored even if report()
// was never called, provided that the entry still exists.
BlockTimerToJournal::~BlockTimerToJournal() {
    if (m_entry < 0)
        return;
    locked([&](Sinks& sinks) {
        if (JournalEntry* entry = sinks.journal.find(m_entry))
            entry->seconds = now() - m_start;
    });
}

namespace {
// The head of a list linked by m_next. Its constant initialization comes before all dynamic
// initialization, so static objects in other source files can register at any time.
JournalDataClass* s_firstJournalDataClass = nullptr;
}

JournalDataClass::JournalDataClass(Create create, const char* name, const char* phaseOutVersion, bool a, bool b, bool c)
    : m_create(create), m_name(name), m_phaseOutVersion(phaseOutVersion), m_flags{a, b, c} {
    // New objects go to the front, so find() returns the latest of several with the same name.
    locked([&](Sinks&) { m_next = std::exchange(s_firstJournalDataClass, this); });
}

JournalDataClass::~JournalDataClass() {
    locked([&](Sinks&) {
        // Walks along the links instead of the objects, so removing the first one is no special
        // case. The loop needs no check for the end because the constructor has put this object
        // into the list.
        JournalDataClass** link = &s_firstJournalDataClass;
        while (*link != this)
            link = &(*link)->m_next;
        *link = m_next;
    });
}

const JournalDataClass* JournalDataClass::find(std::string_view name) {
    return locked([&](Sinks&) {
        JournalDataClass* found = s_firstJournalDataClass;
        while (found && name != found->m_name)
            found = found->m_next;
        return static_cast<const JournalDataClass*>(found);
    });
}

thread_local bool APICallDepthManager::s_inAPIMode = false;

// ---- The debug dump -------------------------------------------------------------------------------------------------

void ADumpContext::printf(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    // Formatting before locking keeps other threads from waiting for it.
    const AString text = AString::formatV(format, arguments);
    va_end(arguments);
    // For "a\nb", the first pass completes the line "a" and moves it to the dump, and the second
    // leaves "b" in sinks.line for the next call to continue.
    locked([&](Sinks& sinks) {
        for (std::string_view rest = text; !rest.empty();) {
            const std::size_t end = rest.find('\n');
            // The call that starts a line decides its flags, level and indentation. Later calls
            // only append, even those from another context. Empty lines get no blanks.
            if (sinks.line.text.empty())
                sinks.line = {std::string(end == 0 ? 0 : sinks.indent, ' '), m_flags, m_level};
            sinks.line.text += AString(rest.substr(0, end));
            // Prints the piece with its line end, but without indentation. If there is no line
            // end, min() picks the last character, because npos + 1 would wrap to 0 and print
            // nothing.
            if (m_toTerminal)
                std::printf("%.*s", static_cast<int>(std::min(end, rest.size() - 1) + 1), rest.data());
            // Going on without a line end would remove npos + 1 = 0 characters and never finish.
            if (end == rest.npos)
                break;
            sinks.dump.add(std::exchange(sinks.line, {}));
            rest.remove_prefix(end + 1);
        }
    });
}

// Ends the unfinished line in the dump, so the next text starts a new one. The terminal gets no
// line end.
void ADumpContext::Flush() {
    locked([&](Sinks& sinks) {
        if (!sinks.line.text.empty())
            sinks.dump.add(std::exchange(sinks.line, {}));
        if (m_toTerminal)
            std::fflush(stdout);
    });
}

ADumpContext::Indent ADumpContext::addIndent(int blanks) { return Indent(blanks); }
// The indentation is shared by all contexts and threads and affects only lines started afterwards.
// Nested objects add up: 2 and 4 blanks give 6, and each takes back its own share.
ADumpContext::Indent::Indent(int blanks) : m_blanks(blanks) {
    locked([&](Sinks& sinks) { sinks.indent += m_blanks; });
}
ADumpContext::Indent::~Indent() {
    if (m_blanks)
        locked([&](Sinks& sinks) { sinks.indent -= m_blanks; });
}

// Equal arguments give the same object. References to it stay valid when contexts are added, since
// a map doesn't move its elements. The action returns a pointer because locked() would return a
// copy of the object.
ADumpContext& getDumpContext(int flags, int level, bool toTerminal) {
    static auto& contexts = *new std::map<std::tuple<int, int, bool>, ADumpContext>;
    return *locked([&](Sinks&) {
        return &contexts.try_emplace({flags, level, toTerminal}, ADumpContext(flags, level, toTerminal)).first->second;
    });
}

ADumpContext& dbgOut() { return getDumpContext(0, 0, false); }
ADumpContext& dbgOut(int level) { return getDumpContext(0, level, false); }
ADumpContext& dbgOut(bool a, bool b, bool c, bool d, bool e) {
    // One bit per argument: a and c give 1 | 4 = 5. If all are false, this is the same context as
    // dbgOut().
    return getDumpContext(a | b << 1 | c << 2 | d << 3 | e << 4, 0, false);
}
ADumpContext& stdOut(bool which) { return getDumpContext(which, 0, true); }

// ---- Access to the sinks --------------------------------------------------------------------------------------------

Arr<Report> ReportSinks::getReports() {
    return locked([](Sinks& sinks) { return sinks.reports.copy(); });
}
Arr<JournalEntry> ReportSinks::getJournal() {
    return locked([](Sinks& sinks) { return sinks.journal.copy(); });
}
Arr<DumpLine> ReportSinks::getDump() {
    return locked([](Sinks& sinks) { return sinks.dump.copy(); });
}

// The unfinished line comes last, without a line end: "a" and "b" followed by an unfinished "c"
// give "a\nb\nc".
AString ReportSinks::getDumpText() {
    return locked([](Sinks& sinks) {
        std::string text;
        for (const DumpLine& line : sinks.dump.getEntries())
            text.append(line.text).append("\n");
        return AString(text.append(sinks.line.text));
    });
}

int ReportSinks::getSuppressedCount() {
    return locked([](Sinks& sinks) { return sinks.suppressed; });
}

long long ReportSinks::getDroppedCount() {
    return locked(
        [](Sinks& sinks) { return sinks.reports.getDropped() + sinks.journal.getDropped() + sinks.dump.getDropped(); });
}

// Keeps the indentation and the suppressed keys, because living Indent and TempSuppressDbgWarnBase
// objects will still subtract their share. A timer that is running loses its entry.
void ReportSinks::clear() {
    locked([](Sinks& sinks) {
        sinks.reports.clear();
        sinks.journal.clear();
        sinks.dump.clear();
        sinks.line = {};
        sinks.suppressed = 0;
    });
}

Arr<Report> ReportSinks::getUnclaimed() {
    return locked([](Sinks& sinks) {
        Arr<Report> unclaimed;
        for (const Report& report : sinks.reports.getEntries())
            if (mustBeClaimed(report))
                unclaimed.append(report);
        return unclaimed;
    });
}

// Each call claims a single report, so two equal ones need two calls. Warnings below severity 8
// can be claimed too, and the oldest match is taken.
bool claimReport(std::string_view text) {
    return locked([&](Sinks& sinks) {
        for (Report& report : sinks.reports.getEntries())
            if (!report.claimed && report.text.contains(text))
                return report.claimed = true;
        return false;
    });
}
