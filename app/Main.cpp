// The host program: loads the family module and unloads it again.
#include <dlfcn.h>
#include <cstdio>
#include <string>

int main(int, char** argv) {
    std::string path(argv[0]);
    path = path.substr(0, path.rfind('/') + 1) + MODULE_FILE;
    void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!module) {
        std::fprintf(stderr, "The module does not load: %s\n", dlerror());
        return 1;
    }
    std::puts("Module loaded.");
    dlclose(module);
    std::puts("Module unloaded.");
    return 0;
}
