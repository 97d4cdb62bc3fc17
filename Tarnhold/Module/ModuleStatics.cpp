#include "Module/ModuleStatics.h"

// Must be constructed before any other static object, and destroyed after them, together with the singletons.
__attribute__((init_priority(101))) DllStatics s_moduleStatics("Tarnhold");

// The module's entry point, which the host calls after loading and before unloading.
extern "C" int TarnholdModuleEntry(void* module, int reason) { return s_moduleStatics.DllMainFunc(module, reason); }
