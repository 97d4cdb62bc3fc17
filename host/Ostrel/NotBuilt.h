// The body of an operation that is declared but does nothing yet: it says so once, and answers neutrally.
#pragma once

void reportNotBuilt(const char* name);

// False, null, zero, an invalid id, an empty text, or nothing.
template <class Result>
Result notBuilt(const char* name) {
    reportNotBuilt(name);
    return Result();
}

// For an operation that answers as its base does until it is built. Asked again it costs next to nothing.
#define A_NOT_BUILT(name)                                          \
    do {                                                           \
        static const bool reported = (reportNotBuilt(name), true); \
        (void)reported;                                            \
    } while (false)
