// Debug switches for developers. They are off by default, can be found by name and are used like a bool.
//
//     static DebugModes::DebugMode s_dumpSlaves("DumpFamSymSlaves", DebugModeCategory::Display, "Dump the slaves ...");
//     if (s_dumpSlaves) ...
#pragma once

#include <string_view>

struct DebugModeCategory {
    enum Enum : int {
        Display = 2,   // switches that dump or show something
        Kind3 = 3,     // a single switch
        Behavior = 5,  // all other switches of the module
    };
};

namespace DebugModes {

class DebugMode {
public:
    // The texts must be constants. A switch may be defined in several places; all instances are set together.
    DebugMode(const char* name, int category, const char* description);
    ~DebugMode();
    DebugMode(const DebugMode&) = delete;
    DebugMode& operator=(const DebugMode&) = delete;

    operator bool() const { return m_on; }
    const char* getName() const { return m_name; }
    int getCategory() const { return m_category; }
    const char* getDescription() const { return m_description; }

private:
    friend bool setDebugMode(std::string_view name, bool on);
    friend const DebugMode* findDebugMode(std::string_view name);

    bool m_on;  // no initialiser: static storage is zeroed, so a switch read before its constructor has run is off
    int m_category;
    const char* m_name;
    const char* m_description;
    DebugMode* m_next;
};

// Null if there is none.
const DebugMode* findDebugMode(std::string_view name);
// False if there is none.
bool setDebugMode(std::string_view name, bool on);

// Sets a switch for the lifetime of this object.
class ScopedDebugMode {
public:
    explicit ScopedDebugMode(const char* name, bool on = true);
    ~ScopedDebugMode();
    ScopedDebugMode(const ScopedDebugMode&) = delete;
    ScopedDebugMode& operator=(const ScopedDebugMode&) = delete;

private:
    const char* m_name;
    bool m_before;
};

// The host's own switches.
extern DebugMode AllowStructuralConnectionGRepDeferral;
extern DebugMode DebugCorruptFiles;
extern DebugMode DebugFamGeomRefHandles;
extern DebugMode DisallowJoinForStructuralFramingEndDisabled;
extern DebugMode DontFixCurveEndsInDirectManipulation;
extern DebugMode DontPreferJoinedCurveEndsInAutodim;
extern DebugMode enableVerbosePrintInUpgradeForVQTS;
extern DebugMode enableVerboseVQTS;
extern DebugMode FamSepTestErrorHandling;
extern DebugMode GfxDontDrawRPCInRaytraceViews;
extern DebugMode GfxDontDrawRPCInRealisticViews;
extern DebugMode JournalDesignOptionsTiming;
extern DebugMode LoadCorruptFiles;
extern DebugMode LogErrors;
extern DebugMode MakeRefLinesVisibleInFamilyInstance;
extern DebugMode NoFamilyGReps;
extern DebugMode NoOffAxisWarningForDetailCurvesAndInstances;
extern DebugMode RegenCheckNestedFamConstraints;
extern DebugMode TemplateCreation;
}  // namespace DebugModes
