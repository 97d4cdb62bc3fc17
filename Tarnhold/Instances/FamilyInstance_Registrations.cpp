// Failures, journal data and debug switches of family instances, registered when the module is loaded.
#include "Module/FamilySwitches.h"
#include "Ostrel/DD.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace DebugModes {
// These switches are outside the unnamed namespace so that other source files can declare and read
// them. This one is read by doCeilingInsertsUseGrid below.
DebugMode CeilingInsertsNotUseGrid("CeilingInsertsNotUseGrid", 5,
                                   "Components in ceilings aren't aligned with the ceiling grid.");
DebugMode ExtraHostsAreTDPs("ExtraHostsAreTDPs", 5, "Delete a component if any of its additional hosts is deleted.");
DebugMode FamilyInstanceTracing("FamilyInstanceTracing", 5,
                                "Trace creation of FamilyInstances and their changing symbols");
DebugMode GoodSymbolStepDidNothingOFF("GoodSymbolStepDidNothingOFF", 5,
                                      "Make FamilyInstanceGoodSymbolStep never call setDidNothing().");
}  // namespace DebugModes

namespace {

// ---- Failures --------------------------------------------------------------------------------------------------

constexpr ResourceId kFamilyName{"String_Tovel_FamilyName", 7370};
// Shared by the error and the warning about invalid references, so both offer the deletion under
// the same text. Being constexpr, it is ready before kFailures is built at load time.
constexpr ResourceId kDeleteInstance{"IDS_DELETE_INSTANCE", 10539};

// Some texts are used twice on purpose. CannotMakeType and CannotMakeTypeCB show the same message,
// but only the second offers to delete the type. The invalid references come as an error and as a
// warning, which otherwise have the same settings, so a change to one usually belongs in the other
// too.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CannotChangeInstFam, FailureSeverity::Warning,
                  {"String_Family_CannotSwitchToOrFromGhb", 6210}),
    defineFailure(FamilyFailures::CannotConvertInstHostToWorkPlane, FailureSeverity::Warning,
                  {"String_Family_CannotSwitchToWpb", 6175}),
    defineFailure(FamilyFailures::CannotConvertInstWorkPlaneToHost, FailureSeverity::Warning,
                  {"String_Family_CannotSwitchToNonWpb", 6200}),
    defineFailure(FamilyFailures::CannotMakeType, FailureSeverity::Error, {"String_Family_CantDrawFamily", 6149})
        .addExtraString(kFamilyName),
    defineFailure(FamilyFailures::CannotMakeTypeCB, FailureSeverity::Error, {"String_Family_CantDrawFamily", 6149})
        .addExtraString(kFamilyName)
        .addDeletion({"String_Family_DeleteType", 6196}),
    defineFailure(FamilyFailures::CannotPasteLabelsAcrossFamilies, FailureSeverity::Error,
                  {"String_Family_CantCopyTagAcrossFamilies", 6155}),
    defineFailure(FamilyFailures::HighlightedElementFamRefsInvalidError, FailureSeverity::Error,
                  {"IDS_INVALID_FAM_REFS", 38863})
        .addDeletion(kDeleteInstance)
        .setIsMergeable_(true),
    defineFailure(FamilyFailures::HighlightedElementFamRefsInvalidWarning, FailureSeverity::Warning,
                  {"IDS_INVALID_FAM_REFS", 38863})
        .addDeletion(kDeleteInstance)
        .setIsMergeable_(true),
    defineFailure(FamilyFailures::TryingToAttachWhenJoined, FailureSeverity::Warning,
                  {"String_Family_TryingToAttachWhenJoined", 6159}),
};

// The object exists for its constructor alone, which passes on the function that lists the
// obsolete upgrades. Each id has to stay exactly as it is, since it is the only thing that names
// its upgrade here.
const DDInit kWithdrawnUpgrade([](DD& dd) {
    dd.addObsoleteUpgrade("A3CE864E-D3D5-42EB-96F4-7541E173ABE0");
    dd.addObsoleteUpgrade("EC041EE9-3520-4DDD-B437-439FECC81DA0");
    dd.addObsoleteUpgrade("7075F5CC-8491-43C1-BDAF-38BC9399E180");
});

// ---- Journal ---------------------------------------------------------------------------------------------------

struct JournalCeilingInsertsNotUseGrid : JournalFlag<JournalCeilingInsertsNotUseGrid> {
    // Each flag passes itself to JournalFlag as the template argument, so the two have separate
    // base classes and can't share a state by accident. kClass is only declared here and is
    // defined below.
    static const JournalDataClass kClass;
};
struct MemberAnalyticalDataDirectives : JournalFlag<MemberAnalyticalDataDirectives> {
    static const JournalDataClass kClass;
};
// The initialiser of a static member is looked up in the scope of its class, so &create means this
// flag's own function. The next definition uses the same words for the other one.
const JournalDataClass JournalCeilingInsertsNotUseGrid::kClass(&create, "CeilingInsertsNotUseGrid", "0.0u", true, true,
                                                               true);
const JournalDataClass MemberAnalyticalDataDirectives::kClass(&create, "MemberAnalyticalDataDirectives", "1.630", true,
                                                              true, false);

}  // namespace

bool doCeilingInsertsUseGrid() {
    // The grid is used unless something speaks against it: either the debug switch or the journal
    // flag is enough to turn the alignment off. With neither set the result is true.
    return !DebugModes::CeilingInsertsNotUseGrid && !JournalCeilingInsertsNotUseGrid::isSet();
}
