// Debug modes and failures of family types.
#include "Module/FamilySwitches.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace DebugModes {
// Each switch is a non-const object at namespace scope, so it has external linkage and other
// source files can test it by name, as FamilySymbol::needsFamilySlaveTracker() does. The string
// repeats the identifier exactly; keep the two in step when renaming. The language doesn't fix the
// construction order relative to static objects in other source files, so don't test a switch from
// such an initializer.
DebugMode DumpFamSymSlaves("DumpFamSymSlaves", 5, "Dump the slaves when dumping a family type.");
DebugMode FailFamSymRegen("FailFamSymRegen", 5,
                          "Force FamSym regeneration to fail. Will not affect nested FamSym regens.");
DebugMode FamSymAddParentAtomsTiming("FamSymAddParentAtomsTiming", 5,
                                     "Trace and time calls to FamilySymbol::addParentAtoms() in journal");
// This switch works in the negative: turning it on suppresses a step instead of adding one.
DebugMode FamSymDontDeactivateUnusedMasters("FamSymDontDeactivateUnusedMasters", 5,
                                            "Don't deactivate unused master family symbols");
DebugMode FamSymDumpDeactivatedMasters("FamSymDumpDeactivatedMasters", 5, "Dump master symbol deactivation in upgrade");
DebugMode FamSymRegenParallel("FamSymRegenParallel", 5, "Regenerate family symbols in parallel");
DebugMode FamSymRegenTiming("FamSymRegenTiming", 5, "Time the regeneration of family types.");
// While this is off, needsFamilySlaveTracker() returns false for every type, so
// attachFamilySlaveTrackerIfNeeded() creates nothing and returns an invalid id.
DebugMode FamilySlaveTrackersOn("FamilySlaveTrackersOn", 5, "Enable family slave trackers");
DebugMode FamilySlaveTrackerCheck("FamilySlaveTrackerCheck", 5, "Check integrity of family slave tracker often");
DebugMode FamilySlaveTrackerDump("FamilySlaveTrackerDump", 5, "Dump family slave tracker often");
DebugMode DisableRemoveRedudantSharedSymbolRegen(
    "DisableRemoveRedudantSharedSymbolRegen", 5,
    "Don't add regened shared family symbolafter the subtransaction rolls back to reuse it.");
DebugMode FamilyWithoutNecessaryParent("FamilyWithoutNecessaryParent", 5,
                                       "Restrict execution of BaseFamilySymbolGStep");
}  // namespace DebugModes

namespace {

// The extra strings are named once here because several definitions below share them; the type
// name alone appears in five. A change to a key or number therefore affects every failure that
// uses it.
constexpr ResourceId kTypeName{"String_Tovel_TypeName", 7369};
constexpr ResourceId kFileName{"String_Tovel_FileName", 9132};
constexpr ResourceId kFamilyName{"String_Tovel_FamilyName", 7370};
constexpr ResourceId kParamName{"String_Tovel_ParamName", 7371};
// Shared by the three failures whose way out is to delete the type. The truss failure has its own
// string, because there the trusses are deleted.
constexpr ResourceId kDeleteType{"String_Family_DeleteType", 6196};

// Nothing reads this array, and its internal linkage keeps other files from doing so. It exists
// for the construction of its elements during static initialization, so don't remove it as unused.
// Each entry ties a failure id to a severity and a message, and the chained calls add to that same
// definition. For example, CannotRegenFamily has message 6153, the extra strings 7369 and 9132,
// and a deletion described by 6196.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CannotMakeTypeFamilySaved, FailureSeverity::Error,
                  {"String_Family_CantDrawFamilyDumped", 6187})
        .addExtraString(kTypeName)
        .addExtraString(kFileName)
        .addDeletion(kDeleteType),
    defineFailure(RegenFailures::CannotRegenFamily, FailureSeverity::Error, {"String_Family_CantRegenFamily", 6153})
        .addExtraString(kTypeName)
        .addExtraString(kFileName)
        .addDeletion(kDeleteType),
    defineFailure(FamilyFailures::CannotRegenerateCorruptFamily, FailureSeverity::Error,
                  {"String_Family_CannotRegenerateCorruptFamily", 6234})
        .addExtraString(kFamilyName)
        .addDeletion(kDeleteType),
    defineFailure(FamilyFailures::CantSolve, FailureSeverity::Error, {"String_Family_CantSolve", 6184})
        .addExtraString(kTypeName),
    defineFailure(FamilyFailures::DeletingBadFamType, FailureSeverity::Warning,
                  {"String_Family_DeletingBadFamType", 6168})
        .addExtraString(kFamilyName),
    defineFailure(FamilyFailures::DeletingBadFamTypeDumped, FailureSeverity::Warning,
                  {"String_Family_DeletingBadFamTypeDumped", 6134})
        .addExtraString(kTypeName)
        .addExtraString(kFileName),
    defineFailure(FamilyFailures::DuplicateParamName, FailureSeverity::Fatal,
                  {"String_Family_DuplicateParamName", 6145}),
    defineFailure(FamilyFailures::InvalidFormularFoundInParameter, FailureSeverity::Error,
                  {"String_Family_InvalidFormularFoundInParameter", 6423})
        .addExtraString(kParamName)
        .addExtraString(kTypeName),
    defineFailure(FamilyFailures::UnableGenerateTrussByFamilyAndOrientation, FailureSeverity::Error,
                  {"String_Family_TrussSymbolRegenFailed", 6191})
        .addDeletion({"String_Family_DeleteTrusses", 6214}),
};

}  // namespace
