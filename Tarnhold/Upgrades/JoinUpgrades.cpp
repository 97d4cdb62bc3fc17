// Upgrades members whose ends are cleaned up by separate steps. These now work on a copy of the solids.
#define A_SOURCE "Elem\\AdjustEndGStep"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Files/Upgrade.h"

// Marks members with end adjustment steps so that their solids are copied again, then makes the
// copy cover all detail levels. Both upgrades need an existing copy step and skip members without
// end adjustments.
static const Upgrade kCopyAgain("RegenAdjustEndGSteps", 2106, [](FamilyInstance& member) {
    if (const auto* copyStep = CopyGeomToInstGStep::getCopyStep(&member);
        copyStep && AdjustEndGStep::hasAdjustEndGStep(&member, ElementId()))
        copyStep->markMyAtomTouched();
});

static void copyAllDetailLevels(FamilyInstance& member) {
    if (!AdjustEndGStep::hasAdjustEndGStep(&member, ElementId()))
        return;
    if (!CopyGeomToInstGStep::getCopyStep(&member)) {
        A_WARN("Where is the CopyStep?");
        return;
    }
    // The member is announced as changing before its steps are altered. Both checks come first, so
    // members that are skipped stay untouched.
    member.preTouch();
    addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(&member, false);
}
static const Upgrade kCopyAllLevels("AdjustEndGStepShouldCopyGeomWitAllDetailLevelsUpgrader", ReleaseVersion::Release5,
                                    "D95E1BDF-AB17-45CC-84CE-0DF6CF9EA097", copyAllDetailLevels);
