#include "Ostrel/DbgWarn.h"

#include <cstdio>

void dbgWarn(int line, const char* file, const AString& message, const char*, const char*, int severity, const char*,
             int, bool, const AString& extraText) {
    std::fprintf(stderr, "warning (%d) %s:%d: %s %s\n", severity, file, line, message.c_str(), extraText.c_str());
}

void reportAssertion(int line, const char* file) {
    std::fprintf(stderr, "Assertion failed: line %d of %s\n", line, file);
}

void reportMathProblem() { std::fprintf(stderr, "Mathematical problem\n"); }
