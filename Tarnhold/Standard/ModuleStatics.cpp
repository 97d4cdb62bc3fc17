// The module's entry: the host calls it after loading and before unloading.
extern "C" int TarnholdModuleEntry(void* /*module*/, int /*reason*/) { return 1; }
