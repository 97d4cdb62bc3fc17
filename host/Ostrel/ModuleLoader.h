// Loads the family module into the process and unloads it again.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"

class ModuleLoader {
public:
    ModuleLoader() = default;
    ~ModuleLoader();  // unloads the module
    ModuleLoader(const ModuleLoader&) = delete;

    // Err_Failure if the file is missing or incompatible, or if its registrations conflict with existing ones. The
    // module is then unloaded completely.
    Err load(const AString& path, AString* message = nullptr);
    // Err_Failure, without any change, if the module is in use.
    Err unload();
    bool isLoaded() const { return m_module; }

    // Libraries that hold objects of modules install a test that returns true as long as there are any.
    static void setInUseTest(bool (*isInUse)()) { s_isInUse = isInUse; }

private:
    static bool (*s_isInUse)();
    void* m_module = nullptr;
    AString m_path;
};
