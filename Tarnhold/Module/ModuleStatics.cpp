#include "Module/ModuleStatics.h"

// The first static object of all: built before any other, and destroyed, with the singletons, after all others.
__attribute__((init_priority(101))) DllStatics s_moduleStatics("Tarnhold");

// The module's entry: the host calls it after loading and before unloading.
extern "C" int TarnholdModuleEntry(void* module, int reason) { return s_moduleStatics.DllMainFunc(module, reason); }
