// Holds a module's name and singletons. Each module has one static object of this class, which is constructed before
// and destroyed after everything else in the module.
#pragma once

#include "Ostrel/Singleton.h"

#include <string>
#include <string_view>

class DllStatics {
public:
    explicit DllStatics(const char* moduleName) : m_name(moduleName) {}
    // Destroys the module's singletons.
    ~DllStatics();
    DllStatics(const DllStatics&) = delete;

    const char* getName() const { return m_name; }
    DllRoots* getRoots() { return &m_roots; }

    // Called by the module's entry point: with reason 1 after loading, when all registrations are complete, and with
    // reason 0 before unloading. Returns 0 if a registration was refused, otherwise 1.
    int DllMainFunc(void* module, int reason);

private:
    const char* m_name;
    DllRoots m_roots;
};

// Call this from a registry if the name is already taken. The existing registration is kept, and the module with the
// new one doesn't start.
void refuseRegistration(std::string_view what);
// The refusals since the last call, one per line.
std::string takeRefusedRegistrations();

// Checks that all registrations fit together once a module has completed its own. Define it as a static object.
class StartupCheck {
public:
    explicit StartupCheck(void (*check)());
    ~StartupCheck();
    StartupCheck(const StartupCheck&) = delete;

private:
    void (*m_check)();
};
