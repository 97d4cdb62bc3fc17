// Internal inconsistencies are reported, never thrown, and do not stop the operation. Reports are recorded
// (ReportSinks.h); their text is data, not a format. Each source file that reports names itself once, before its first
// report:
//
//     #define A_SOURCE "Elem\\FamilySymbol"
//
// Many files share one such name. The report also carries the file that it came from.
//
//     if (!family) return A_WARNED(Err_Failure, "No family");
//     if (!A_ASSERT(index >= 0)) return;
#pragma once

#include "Ostrel/AString.h"

// Warnings with the same key can be silenced together; those without a key cannot.
inline const char* getDbgWarnDontSuppress() { return ""; }

void dbgWarn(int line, const char* file, const AString& message, const char* owner = "", const char* date = "",
             int severity = 8, const char* suppressKey = getDbgWarnDontSuppress(), int number = 0, bool flag = false,
             const AString& extraText = AString(), const char* path = __builtin_FILE());
void reportAssertion(int line, const char* file, const char* path = __builtin_FILE());
// A root of a negative number, a sine above 1 and the like; the caller goes on with a sound value.
void reportMathProblem(const char* text = "Mathematical problem");

#define A_WARN(text) dbgWarn(__LINE__, A_SOURCE, text)
// Reports, and returns what the function ends with.
#define A_WARNED(answer, text) (A_WARN(text), answer)
#define A_WARN_SEVERITY(severity, text) dbgWarn(__LINE__, A_SOURCE, text, "", "", severity)
// Returns the condition, so that code can go on or leave.
#define A_ASSERT(condition) ((condition) ? true : (reportAssertion(__LINE__, A_SOURCE), false))

// Registers a key by its name.
class DbgWarnSuppressKeyAccess {
public:
    constexpr explicit DbgWarnSuppressKeyAccess(const char* name) : m_name(name) {}
    constexpr const char* getKey() const { return m_name; }

private:
    const char* m_name;
};

// While it lives, warnings with the key are only counted.
class TempSuppressDbgWarnBase {
public:
    TempSuppressDbgWarnBase(const char* key, bool suppress);
    ~TempSuppressDbgWarnBase();
    TempSuppressDbgWarnBase(const TempSuppressDbgWarnBase&) = delete;
    TempSuppressDbgWarnBase& operator=(const TempSuppressDbgWarnBase&) = delete;

private:
    const char* m_key;  // null: does nothing
};
