// The host program: loads the family module and unloads it again.
#include "Ostrel/ModuleLoader.h"

#include <cstdio>
#include <string>

int main(int, char** argv) {
    const std::string program(argv[0]);
    const std::string path = program.substr(0, program.rfind('/') + 1) + MODULE_FILE;
    ModuleLoader loader;
    AString message;
    if (loader.load(AString(path.c_str()), &message)) {
        std::fprintf(stderr, "The module does not load: %s\n", message.c_str());
        return 1;
    }
    std::puts("Module loaded.");
    if (loader.unload()) {
        std::fputs("The module does not unload.\n", stderr);
        return 1;
    }
    std::puts("Module unloaded.");
    return 0;
}
