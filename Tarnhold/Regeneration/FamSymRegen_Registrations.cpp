// Failures and debug switches of type regeneration, registered when the module is loaded.
#include "Module/FamilySwitches.h"
#include "Regeneration/FamSymRegenFailures.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace DebugModes {
// The switches have external linkage, so code elsewhere can declare them under the same names in
// this namespace.
DebugMode ElemDepsForceRedo4SeparatedFams("ElemDepsForceRedo4SeparatedFams", 5,
                                          "Force Elem Dep Cache recomputation before FamSym::regen.");
// Adjacent literals are joined by the compiler, so the run of spaces is part of the description.
DebugMode FamSymRegenIncrementalOff("FamSymRegenIncrementalOff", 5,
                                    "Turn off incremental FamSym regen and do it the old way,"
                                    "                   i.e. w/o replaying the UndoItemList.");
DebugMode FamSymRegenMultiProcess("FamSymRegenMultiProcess", 5,
                                  "Assume FamSym::regen() will happen in a Multi-Process environment.");
DebugMode FamSymRegenUseTransientAccessor(
    "FamSymRegenUseTransientAccessor", 5,
    "Force FamSym::regen() to use ContentDocAccessorTransient, NOT ContentDocAccessorMutable.");
// This switch is phrased negatively: turning it on leaves the post-processing out.
DebugMode NestedFamErrorPostProcessingOff("NestedFamErrorPostProcessingOff", 3,
                                          "Don't post-process nested family regeneration errors");
DebugMode DumpFailingFamilies("DumpFailingFamilies", 5, "Save a copy of each family whose types can't be created.");
}  // namespace DebugModes

namespace {

// Nothing reads this array, which is local to the file. It exists so that its elements are
// constructed when the module is loaded. CantBendGeometry is the one definition here that also
// offers a deletion, that of the type. FailedToBecomeNonParametric belongs to the family's
// failures but is defined here too; postResetGeomRefHandles hands it over together with its
// callback.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamSymRegenFailures::CantBendGeometry, FailureSeverity::Error, {"IDS_CANT_BEND_GEOM", 697})
        .addExtraString({"String_Tovel_TypeName", 7369})
        .addExtraString({"String_Tovel_FileName", 9132})
        .addDeletion({"String_Family_DeleteType", 6196}),
    defineFailure(FamilyFailures::FailedToBecomeNonParametric, FailureSeverity::Error,
                  {"IDS_FAM_FAILED_TO_BECOME_PARAMETRIC", 40735}),
    defineFailure(FamSymRegenFailures::BadUnattachedVoids, FailureSeverity::Error,
                  {"String_Family_BadUnattachedVoids", 6369})
        .addExtraString({"String_Tovel_FamilyName", 7370}),
    defineFailure(FamSymRegenFailures::ProfileFamilyNoProfiles, FailureSeverity::Error,
                  {"String_Family_ProfileFamilyNoProfiles", 6194})
        .addExtraString({"IDS_FAMILY_SYMBOL", 11618}),
};
}  // namespace
