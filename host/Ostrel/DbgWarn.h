// Internal inconsistencies are reported, never thrown, and do not stop the operation. Each source file that reports names
// itself once, before its first report:
//
//     #define A_SOURCE "Elem\\FamilySymbol"
#pragma once

#include "Ostrel/AString.h"

void dbgWarn(int line, const char* file, const AString& message, const char* owner = "", const char* date = "",
             int severity = 8, const char* suppressKey = "", int number = 0, bool flag = false,
             const AString& extraText = AString());
void reportAssertion(int line, const char* file);
void reportMathProblem();  // a number that cannot be right; the caller goes on with a neutral one

#define A_WARN(text) dbgWarn(__LINE__, A_SOURCE, text)
// Answers the condition, so that code can go on or leave.
#define A_ASSERT(condition) ((condition) ? true : (reportAssertion(__LINE__, A_SOURCE), false))
