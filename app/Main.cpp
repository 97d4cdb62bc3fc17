// The host program: loads the family module, tells the story of a family, and unloads the module again.
#include "FamilyStory.h"
#include "Ostrel/DD.h"
#include "Ostrel/ModuleLoader.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Transactions/FailureDefinition.h"

#include <cstdio>
#include <filesystem>

namespace {

struct Registered {
    int classes = static_cast<int>(DD::classVersions().size());
    int failures = FailureDefinition::getNumRegistered();
    int params = ParamTable::get().getNumDefinitions();
    int upgrades = static_cast<int>(DD::get().getUpgradeGuids().size());
};

}  // namespace

int main(int, char** argv) {
    const std::filesystem::path folder = std::filesystem::path(argv[0]).parent_path();
    const Registered before;
    ModuleLoader loader;
    AString message;
    if (loader.load(AString((folder / MODULE_FILE).string()), &message)) {
        std::fprintf(stderr, "The module does not load: %s\n", message.c_str());
        return 1;
    }
    const Registered after;
    std::printf("The family module is loaded. It registered %d stored classes, %d failures, %d parameters, %d upgrades.\n",
                after.classes - before.classes, after.failures - before.failures, after.params - before.params,
                after.upgrades - before.upgrades);
    bool isRight = false;
    {
        FamilyStory story(folder.string());
        isRight = story.play();
    }
    if (loader.unload()) {
        std::fputs("The module does not unload.\n", stderr);
        return 1;
    }
    std::puts("The module is unloaded.");
    return isRight ? 0 : 1;
}
