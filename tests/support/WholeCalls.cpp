/*
 * Installs a hook that inspects the call stack when earlier calls are settled, and fails the
 * running test if this happens inside a call that is doing more than passing on. The stack is
 * reduced to the names of library functions, innermost first. From the caller of the settling code
 * outwards, each function must then be a mere forwarder to the one before it. Names are cached per
 * thread, because the hook may look up the same addresses many times.
 */
#include "tests/support/WholeCalls.h"

#include "TovelDB/Helpers/EarlierCalls.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <unordered_map>
#include <vector>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

namespace {

// These do nothing before the call that they pass on, and neither do entry points: `move` passes on to `move_`.
constexpr const char* kForwarders[] = {
    "ADocument::deleteElement",
    "CurveDriver::setLineEnds",
    "Drawing::addDimension",
    "Drawing::changeType",
    "Drawing::load",
    "Drawing::make",
    "Drawing::place",
    "Element::setParameterValue",
    "FamilyBase::setCurrentType",
    "FamilyBase::setValue",
    "FreeInstCreator::createFamilyInstance",
    "FreeInstCreator::~FreeInstCreator",
    "HylSystem::addMember",
    "MEPFamilyConnectorDataModifier::setSize",
    "VWall::setParameterValueImpl",
    "deletePicks",
    "setParamValue",
};

bool isInLibraries(const Dl_info& place) {
    const std::string file = place.dli_fname;
    return file.find("libTovelHost") != std::string::npos || file.find("libTarnhold") != std::string::npos;
}

// Without parameters, so that all overloads share a name and can be compared with kForwarders. A
// symbol that is missing or can't be demangled gives "a local function", which still counts as a
// library frame.
std::string getFunctionName(const Dl_info& place) {
    int status = 0;
    char* name = place.dli_sname ? abi::__cxa_demangle(place.dli_sname, nullptr, nullptr, &status) : nullptr;
    const std::string text = name ? name : "a local function";
    std::free(name);
    return text.substr(0, text.find('('));
}

// Empty outside the libraries.
const std::string& findFunction(const void* address) {
    static thread_local std::unordered_map<const void*, std::string> known;  // dladdr searches all symbols
    // The empty entry is made before the lookup, so addresses outside the libraries are remembered
    // too. References to the entries survive later insertions.
    const auto [found, isNew] = known.try_emplace(address);
    if (Dl_info place; isNew && dladdr(address, &place) && isInLibraries(place))
        found->second = getFunctionName(place);
    return found->second;
}

// The functions of the libraries that are running, the innermost first, down to the one that the program has called.
std::vector<std::string> getRunningFunctions() {
    void* stack[100];
    const int depth = backtrace(stack, std::size(stack));
    std::vector<std::string> names;
    // Skips the frames of this check itself, which come before the first library frame.
    for (int i = 0; i < depth; ++i)
        if (const std::string& name = findFunction(stack[i]); !name.empty())
            names.push_back(name);
        else if (!names.empty())
            break;
    return names;
}

void check() {
    const std::vector<std::string> running = getRunningFunctions();
    const auto settles = [](const std::string& name) { return name.starts_with("EarlierCalls::"); };
    const auto passesOn = [](const std::string& name, const std::string& called) {
        return called == name + "_" ||
               std::ranges::any_of(kForwarders, [&](const char* known) { return name.starts_with(known); });
    };
    // Searching from the outermost end finds the outermost EarlierCalls function; base() then
    // points to its caller.
    const auto call = std::find_if(running.rbegin(), running.rend(), settles).base();
    // Compares each caller with the function it called: for move_, move the pair is accepted,
    // while a single function has no pair and passes.
    if (call != running.end() && !std::equal(call + 1, running.end(), call, passesOn))
        ADD_FAILURE()
            << "Earlier calls are settled in the middle of another one. The last of these functions must begin "
               "with EarlierCalls::Whole: "
            << testing::PrintToString(std::vector<std::string>(call, running.end()));
}

}  // namespace

void checkThatCallsAreWhole() { EarlierCalls::onSettling = check; }
