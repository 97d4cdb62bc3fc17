// All switches are in one linked list, so they can register without allocating memory and in any order.
#define A_SOURCE "Ostrel\\DebugMode"
#include "Ostrel/DebugMode.h"

#include <mutex>

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DllStatics.h"

namespace DebugModes {
namespace {

DebugMode* s_first = nullptr;

std::mutex& getMutex() {
    static std::mutex& mutex = *new std::mutex;  // modules may be unloaded after this library's statics are destroyed
    return mutex;
}

}  // namespace

DebugMode::DebugMode(const char* name, int category, const char* description)
    : m_on(false), m_category(category), m_name(name), m_description(description) {
    const std::lock_guard lock(getMutex());
    for (const DebugMode* other = s_first; other; other = other->m_next) {
        if (std::string_view(other->m_name) != name)
            continue;
        m_on = other->m_on;
        if (other->m_category != category || std::string_view(other->m_description) != description)
            refuseRegistration(AString("There is another debug switch ") + name + ".");
        break;
    }
    m_next = s_first;
    s_first = this;
}

DebugMode::~DebugMode() {
    const std::lock_guard lock(getMutex());
    DebugMode** link = &s_first;
    while (*link != this)
        link = &(*link)->m_next;
    *link = m_next;
}

const DebugMode* findDebugMode(std::string_view name) {
    const std::lock_guard lock(getMutex());
    const DebugMode* mode = s_first;
    while (mode && name != mode->m_name)
        mode = mode->m_next;
    return mode;
}

bool setDebugMode(std::string_view name, bool on) {
    const std::lock_guard lock(getMutex());
    bool found = false;
    for (DebugMode* mode = s_first; mode; mode = mode->m_next) {
        if (name != mode->m_name)
            continue;
        mode->m_on = on;
        found = true;
    }
    return found;
}

ScopedDebugMode::ScopedDebugMode(const char* name, bool on) : m_name(name), m_before(false) {
    if (const DebugMode* mode = findDebugMode(name))
        m_before = *mode;
    else
        A_WARN(AString("No debug switch ") + name);
    setDebugMode(name, on);
}

ScopedDebugMode::~ScopedDebugMode() { setDebugMode(m_name, m_before); }

DebugMode AllowStructuralConnectionGRepDeferral("AllowStructuralConnectionGRepDeferral", 5,
                                                "Graphics of structural connections may be deferred and simplified.");
DebugMode DebugCorruptFiles("DebugCorruptFiles", 5, "Prints the damaged elements that a load check deletes.");
DebugMode DebugFamGeomRefHandles("DebugFamGeomRefHandles", 5,
                                 "Prints the geometric-reference handles of families, types and instances.");
DebugMode DisallowJoinForStructuralFramingEndDisabled("DisallowJoinForStructuralFramingEndDisabled", 5,
                                                      "The no-join flags of framing ends are ignored.");
DebugMode DontFixCurveEndsInDirectManipulation("DontFixCurveEndsInDirectManipulation", 5,
                                               "Direct manipulation doesn't keep curve ends fixed.");
DebugMode DontPreferJoinedCurveEndsInAutodim("DontPreferJoinedCurveEndsInAutodim", 5,
                                             "Automatic dimensioning doesn't prefer joined curve ends.");
DebugMode enableVerbosePrintInUpgradeForVQTS("enableVerbosePrintInUpgradeForVQTS", 5,
                                             "Prints element counts before and after families are separated.");
DebugMode enableVerboseVQTS("enableVerboseVQTS", 5, "Prints each step of the separation of families.");
DebugMode FamSepTestErrorHandling("FamSepTestErrorHandling", 5,
                                  "Separating a family touches an extra atom of it to test error handling.");
DebugMode GfxDontDrawRPCInRaytraceViews(
    "GfxDontDrawRPCInRaytraceViews", 5,
    "With GfxDontDrawRPCInRealisticViews on too, plants and entourage cut by a 3D section box stay visible.");
DebugMode GfxDontDrawRPCInRealisticViews(
    "GfxDontDrawRPCInRealisticViews", 5,
    "With GfxDontDrawRPCInRaytraceViews on too, plants and entourage cut by a 3D section box stay visible.");
DebugMode JournalDesignOptionsTiming("JournalDesignOptionsTiming", 5, "Times the remapping of hosts after a paste.");
DebugMode LoadCorruptFiles("LoadCorruptFiles", 5,
                           "A load check deletes damaged elements without regenerating the document.");
DebugMode LogErrors("LogErrors", 5, "Writes failed type regenerations to the debug output.");
DebugMode MakeRefLinesVisibleInFamilyInstance("MakeRefLinesVisibleInFamilyInstance", 5,
                                              "Instances show the reference lines of their family.");
DebugMode NoFamilyGReps("NoFamilyGReps", 5, "Elements of loaded families don't have their own graphics.");
DebugMode NoOffAxisWarningForDetailCurvesAndInstances(
    "NoOffAxisWarningForDetailCurvesAndInstances", 5,
    "The check for lines slightly off axis is not suppressed for line-based instances.");
DebugMode RegenCheckNestedFamConstraints("RegenCheckNestedFamConstraints", 5,
                                         "Constraints of nested families are checked during regeneration.");
DebugMode TemplateCreation("TemplateCreation", 5,
                           "Family templates can be created, for every category and for a flexible Generic Model.");

}  // namespace DebugModes
