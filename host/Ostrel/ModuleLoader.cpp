// Opens a shared library with dlopen and drives it through one entry function: reason 1 after
// opening, reason 0 just before closing. A module that returns 0 on start is closed again, and its
// refused registrations become the message. The in-use test is shared by all loaders and can block
// unloading.
#define A_SOURCE "Ostrel\\ModuleLoader"

#include "Ostrel/ModuleLoader.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DllStatics.h"

#include <dlfcn.h>

#include <utility>

bool (*ModuleLoader::s_isInUse)() = nullptr;

namespace {
using Entry = int (*)(void* module, int reason);
Entry findEntry(void* module) { return reinterpret_cast<Entry>(dlsym(module, "TarnholdModuleEntry")); }

Err fail(AString* message, const char* text) {
    if (message)
        *message = AString(text ? text : "");
    return Err_Failure;
}
}  // namespace

ModuleLoader::~ModuleLoader() { unload(); }

Err ModuleLoader::load(const AString& path, AString* message) {
    if (m_module)
        return fail(message, "A module is already loaded.");
    void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!module)
        return fail(message, dlerror());
    const Entry entry = findEntry(module);
    if (!entry || !entry(module, 1)) {
        const std::string refused = takeRefusedRegistrations();
        dlclose(module);
        return fail(message, entry ? refused.c_str() : "The file isn't a module of this program.");
    }
    m_module = module;
    m_path = path;
    return Err_Success;
}

Err ModuleLoader::unload() {
    // Without an installed test, a module counts as not in use.
    if (!m_module || (s_isInUse && s_isInUse()))
        return Err_Failure;
    findEntry(m_module)(m_module, 0);
    dlclose(std::exchange(m_module, nullptr));
    // Unique symbols and thread-local objects keep a library in memory. Loading it again would then find its old state.
    if (void* pinned = dlopen(m_path.c_str(), RTLD_NOW | RTLD_NOLOAD)) {
        // RTLD_NOLOAD adds a reference if it finds the library, so that reference has to be given
        // back.
        dlclose(pinned);
        A_WARN("The module is still in memory after it was unloaded.");
    }
    return Err_Success;
}
