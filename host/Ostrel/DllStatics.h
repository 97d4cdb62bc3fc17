// What a module registers itself with: its name and its singletons. Each module has one static object of this class,
// built before and destroyed after everything else in the module.
#pragma once

#include "Ostrel/Singleton.h"

#include <string>
#include <string_view>

class DllStatics {
public:
    explicit DllStatics(const char* moduleName) : m_name(moduleName) {}
    // Destroys the singletons of the module.
    ~DllStatics();
    DllStatics(const DllStatics&) = delete;

    const char* getName() const { return m_name; }
    DllRoots* getRoots() { return &m_roots; }

    // The module's entry forwards to this: after loading (reason 1), when all registrations are made, and before
    // unloading (reason 0). Returns 1, or 0 when one of the registrations was refused.
    int DllMainFunc(void* module, int reason);

private:
    const char* m_name;
    DllRoots m_roots;
};

// For registries: something else is registered under the same name. What was there stays, and the module that brought
// the other does not start.
void refuseRegistration(std::string_view what);
// The refusals since the last call, one a line.
std::string takeRefusedRegistrations();

// Looks at registrations as a whole when a module's are all made, and refuses those that do not fit together. Made as a
// static object.
class StartupCheck {
public:
    explicit StartupCheck(void (*check)());
    ~StartupCheck();
    StartupCheck(const StartupCheck&) = delete;

private:
    void (*m_check)();
};
