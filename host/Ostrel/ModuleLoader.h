// Loads the family module into the process and takes it out again.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"

class ModuleLoader {
public:
    ModuleLoader() = default;
    ~ModuleLoader();  // unloads
    ModuleLoader(const ModuleLoader&) = delete;

    // Err_Failure when the file is missing, does not fit or brings registrations that clash; then nothing of it stays.
    Err load(const AString& path, AString* message = nullptr);
    // Err_Failure, and nothing is done, while the module is in use.
    Err unload();
    bool isLoaded() const { return m_module; }

    // Whoever holds objects of modules installs a test that returns true while there are any.
    static void setInUseTest(bool (*isInUse)()) { s_isInUse = isInUse; }

private:
    static bool (*s_isInUse)();
    void* m_module = nullptr;
    AString m_path;
};
