// The body of an operation that is declared but does nothing yet: it says so once, and answers neutrally.
#pragma once

void reportNotBuilt(const char* name);

// False, null, zero, an invalid id, an empty text, or nothing.
template <class Result>
Result notBuilt(const char* name) {
    reportNotBuilt(name);
    return Result();
}
