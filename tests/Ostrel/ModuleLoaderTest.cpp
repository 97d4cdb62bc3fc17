// Modules are loaded and unloaded without leaving anything behind. Each case runs in a separate process.
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ModuleLoader.h"
#include "TovelDB/DLLAccess_Tarnhold.h"

#include <gtest/gtest.h>

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>

namespace {
// Looks next to the running executable, so the current folder doesn't matter.
AString pathOf(const char* file) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path().string() + '/' + file;
}

// Runs in the child process of a death test, where a failed check can only be reported through the
// exit code. _Exit() ends the process without running static destructors, which would write to the
// log as well.
void require(bool condition, const char* what) {
    if (!condition) {
        std::fprintf(stderr, "not so: %s\n", what);
        std::_Exit(1);
    }
}

// Compares the state before loading with the state after unloading: the instance pointer, the
// class registry and the mapped library must all be as they were.
void loadAndUnload() {
    ModuleLoader loader;
    AString message;
    const DLLAccess_Tarnhold* before = DLLAccess_Tarnhold::getInstance();
    require(!loader.load(pathOf("libLife.so"), &message), message.c_str());
    require(DLLAccess_Tarnhold::getInstance() != before, "the instance is set");
    require(ARuntimeClass::findClassByPersistentName("ClassOfLife"), "the class is there");
    ModuleLoader::setInUseTest([] { return true; });
    // Here unload() must fail and leave the module loaded; the test for use is then removed so
    // that the next attempt succeeds.
    require(loader.unload() && loader.isLoaded(), "a module in use stays");
    ModuleLoader::setInUseTest(nullptr);
    require(!loader.unload(), "it unloads");
    require(DLLAccess_Tarnhold::getInstance() == before, "the instance is gone");
    require(!ARuntimeClass::findClassByPersistentName("ClassOfLife"), "the class is gone");
    // With RTLD_NOLOAD, dlopen() only returns a handle if the library is still in the process, so
    // null proves that it is gone.
    require(!dlopen(pathOf("libLife.so").c_str(), RTLD_NOW | RTLD_NOLOAD), "the library is no longer mapped");
}
}  // namespace

// The second round shows that a module can be loaded again after unloading. The child's stderr
// must hold exactly two equal-shaped rounds of the log, so any extra output there makes the test
// fail.
TEST(ModuleLoader, ModulesUnloadInReverseWithSingletonsLast) {
    const auto twice = [] {
        loadAndUnload();
        loadAndUnload();
        std::_Exit(0);
    };
    // The order of the two source files depends on the linker.
    EXPECT_EXIT(twice(), testing::ExitedWithCode(0), "^((other module access|module access other) S2 S1 ){2}$");
}

TEST(ModuleLoader, RefusedModulesLeaveNothingBehind) {
    const auto refused = [] {
        ModuleLoader loader;
        AString message;
        // The refusal has to happen after the library was mapped, so the checks below make sure
        // that its mapping and its classes are taken back.
        require(loader.load(pathOf("libClash.so"), &message) == Err_Failure && !loader.isLoaded(), "it is refused");
        require(message.contains("AObject"), message.c_str());
        require(!dlopen(pathOf("libClash.so").c_str(), RTLD_NOW | RTLD_NOLOAD), "the library is no longer mapped");
        require(!ARuntimeClass::findClassByPersistentName("Impostor"), "its class is gone");
        // A library that can't be opened is an error with its file name in the message.
        require(loader.load(pathOf("libMissing.so"), &message) && message.contains("libMissing.so"), message.c_str());
        std::_Exit(0);
    };
    EXPECT_EXIT(refused(), testing::ExitedWithCode(0), "");
}
