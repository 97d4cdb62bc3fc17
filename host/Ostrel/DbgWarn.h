// Internal inconsistencies are reported, not thrown, and the operation continues. Reports are recorded (ReportSinks.h).
// Their text is not a format string. Each source file that reports defines its name once, before its first report:
//
//     #define A_SOURCE "Elem\\FamilySymbol"
//
// Many files share the same name, so each report also contains the actual file.
//
//     if (!family) return A_WARNED(Err_Failure, "No family");
//     if (!A_ASSERT(index >= 0)) return;
#pragma once

#include "Ostrel/AString.h"

// Warnings with the same key can be suppressed together; warnings without a key can't be suppressed.
inline const char* getDbgWarnDontSuppress() { return ""; }

void dbgWarn(int line, const char* file, const AString& message, const char* owner = "", const char* date = "",
             int severity = 8, const char* suppressKey = getDbgWarnDontSuppress(), int number = 0, bool flag = false,
             const AString& extraText = AString(), const char* path = __builtin_FILE());
void reportAssertion(int line, const char* file, const char* path = __builtin_FILE());
// For invalid arguments such as the root of a negative number; the caller continues with a valid value.
void reportMathProblem(const char* text = "Mathematical problem");

#define A_WARN(text) dbgWarn(__LINE__, A_SOURCE, text)
// Reports the text and evaluates to `answer`, for use in a return statement.
#define A_WARNED(answer, text) (A_WARN(text), answer)
#define A_WARN_SEVERITY(severity, text) dbgWarn(__LINE__, A_SOURCE, text, "", "", severity)
// Evaluates to the condition, so the caller can react to it.
#define A_ASSERT(condition) ((condition) ? true : (reportAssertion(__LINE__, A_SOURCE), false))

// Registers a suppression key.
class DbgWarnSuppressKeyAccess {
public:
    constexpr explicit DbgWarnSuppressKeyAccess(const char* name) : m_name(name) {}
    constexpr const char* getKey() const { return m_name; }

private:
    const char* m_name;
};

// During its lifetime, warnings with the key are only counted.
class TempSuppressDbgWarnBase {
public:
    TempSuppressDbgWarnBase(const char* key, bool suppress);
    ~TempSuppressDbgWarnBase();
    TempSuppressDbgWarnBase(const TempSuppressDbgWarnBase&) = delete;
    TempSuppressDbgWarnBase& operator=(const TempSuppressDbgWarnBase&) = delete;

private:
    const char* m_key;  // null: no effect
};
