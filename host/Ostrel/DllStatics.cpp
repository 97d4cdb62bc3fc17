#define A_SOURCE "Ostrel\\DllStatics"
#include "Ostrel/DllStatics.h"

#include "Ostrel/DbgWarn.h"

#include <mutex>
#include <utility>
#include <vector>

namespace {
struct Refusals {
    std::mutex mutex;
    std::string text;

    static Refusals& get() {
        static Refusals& refusals = *new Refusals;  // modules may be loaded and unloaded at any time
        return refusals;
    }
};
std::vector<void (*)()>& startupChecks() {
    static auto& checks = *new std::vector<void (*)()>;
    return checks;
}
}  // namespace

StartupCheck::StartupCheck(void (*check)()) : m_check(check) { startupChecks().push_back(check); }

StartupCheck::~StartupCheck() { std::erase(startupChecks(), m_check); }

DllStatics::~DllStatics() { Singleton::_nukeAllFromOneDll(&m_roots); }

int DllStatics::DllMainFunc(void*, int reason) {
    if (reason != 1)
        return 1;
    for (void (*check)() : startupChecks())
        check();
    Refusals& refusals = Refusals::get();
    const std::lock_guard lock(refusals.mutex);
    return refusals.text.empty();
}

void refuseRegistration(std::string_view what) {
    reportAssertion(__LINE__, A_SOURCE);
    Refusals& refusals = Refusals::get();
    const std::lock_guard lock(refusals.mutex);
    refusals.text.append(refusals.text.empty() ? "" : "\n").append(what);
}

std::string takeRefusedRegistrations() {
    Refusals& refusals = Refusals::get();
    const std::lock_guard lock(refusals.mutex);
    return std::exchange(refusals.text, {});
}

void Singleton::_registerSingleton(DllRoots* roots) {
    roots->m_singletons.push_back(this);
    _establishIdentity();
}

void Singleton::_nukeAllFromOneDll(DllRoots* roots) {
    while (!roots->m_singletons.empty()) {
        Singleton* latest = roots->m_singletons.back();
        roots->m_singletons.pop_back();
        latest->_breakIdentity();
        delete latest;
    }
}
