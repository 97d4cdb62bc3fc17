// The host program: loads the family module, tells the story of a family, and unloads it again.
#include "FamilyStory.h"
#include "Ostrel/ModuleLoader.h"

#include <cstdio>
#include <filesystem>
#include <string>

int main(int, char** argv) {
    const std::filesystem::path folder = std::filesystem::path(argv[0]).parent_path();
    ModuleLoader loader;
    AString message;
    if (loader.load(AString((folder / MODULE_FILE).string()), &message)) {
        std::fprintf(stderr, "The module does not load: %s\n", message.c_str());
        return 1;
    }
    std::puts("Module loaded.");
    bool isRight = false;
    {
        FamilyStory story(folder.string());
        isRight = story.play();
    }
    if (loader.unload()) {
        std::fputs("The module does not unload.\n", stderr);
        return 1;
    }
    std::puts("Module unloaded.");
    return isRight ? 0 : 1;
}
