// The demo program: loads the family module, runs the demos of a family, a house and a pavilion, and unloads the
// module.
#include "FamilyStory.h"
#include "Ostrel/DD.h"
#include "Ostrel/ModuleLoader.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Transactions/FailureDefinition.h"

#include <dlfcn.h>

#include <cstdio>
#include <filesystem>

namespace {

struct Registered {
    int classes = static_cast<int>(DD::classVersions().size());
    int failures = FailureDefinition::getNumRegistered();
    int params = ParamTable::get().getNumDefinitions();
    int upgrades = static_cast<int>(DD::get().getUpgradeGuids().size());
};

// The building demos are in a separate module, like the application's tools, and use the operations of the family
// module.
bool playBuildings(const std::filesystem::path& folder) {
    void* buildings = dlopen((folder / HOUSE_FILE).c_str(), RTLD_NOW | RTLD_LOCAL);
    bool isRight = buildings;
    for (const char* story : {"playHouseStory", "playPavilionStory"}) {
        std::putchar('\n');
        const auto play = buildings ? reinterpret_cast<bool (*)(const char*)>(dlsym(buildings, story)) : nullptr;
        if (!play)
            std::fprintf(stderr, "The building does not load: %s\n", dlerror());
        isRight = play && play(folder.c_str()) && isRight;
    }
    if (buildings)
        dlclose(buildings);
    return isRight;
}

// Prints reports intended for developers. There must be none in a demo.
bool printReports() {
    const Arr<Report> reports = ReportSinks::getUnclaimed();
    for (const Report& report : reports)
        std::fprintf(stderr, "%s:%d: %s\n", report.file.c_str(), report.line, report.text.c_str());
    ReportSinks::clear();
    return !reports.empty();
}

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
    std::printf(
        "The family module is loaded. It registered %d stored classes, %d failures, %d parameters, %d upgrades.\n",
        after.classes - before.classes, after.failures - before.failures, after.params - before.params,
        after.upgrades - before.upgrades);
    bool isRight = false;
    {
        FamilyStory story(folder.string());
        isRight = story.play();
    }
    isRight = playBuildings(folder) && isRight;
    isRight = !printReports() && isRight;
    if (loader.unload()) {
        std::fputs("The module does not unload.\n", stderr);
        return 1;
    }
    std::puts("The module is unloaded.");
    return isRight ? 0 : 1;
}
