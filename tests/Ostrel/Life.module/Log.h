/*
 * Writes a name to stderr whenever an object is destroyed, making the order visible.
 */
#pragma once

#include <cstdio>

inline void logLife(const char* name) { std::fprintf(stderr, "%s ", name); }

// Logs its destruction.
struct Logged {
    explicit Logged(const char* name) : m_name(name) {}
    ~Logged() { logLife(m_name); }
    // Only the pointer is kept, so the name must outlive the object; string literals do.
    const char* m_name;
};
