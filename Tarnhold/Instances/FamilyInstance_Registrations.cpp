// What the sources of family instances make known when the module is loaded.
#define A_SOURCE "Elem\\FamInst"
#include "Module/FamilySwitches.h"
#include "Ostrel/DD.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"

namespace DebugModes {
DebugMode CeilingInsertsNotUseGrid("CeilingInsertsNotUseGrid", 5, "");
DebugMode ExtraHostsAreTDPs("ExtraHostsAreTDPs", 5, "");
DebugMode FamilyInstanceTracing("FamilyInstanceTracing", 5,
                                "Trace creation of FamilyInstances and their changing symbols");
DebugMode GoodSymbolStepDidNothingOFF("GoodSymbolStepDidNothingOFF", 5,
                                      "Make FamilyInstanceGoodSymbolStep never call setDidNothing().");
}  // namespace DebugModes

namespace {

// ---- Failures --------------------------------------------------------------------------------------------------

constexpr ResourceId kFamilyName{"String_Tovel_FamilyName", 7370};
constexpr ResourceId kDeleteInstance{"IDS_DELETE_INSTANCE", 10539};

FailureDefinition define(const FailureDefinitionId& id, FailureSeverity::Enum severity, const ResourceId& message,
                         int line) {
    return FailureDefinition::createFailureDefinition(id, severity, message, A_SOURCE, line);
}
FailureDefinition withDeletion(FailureDefinition&& failure, const ResourceId& caption) {
    return std::move(failure).addResolutionType(FailureResolutionType::DeleteElements, caption,
                                                &DeleteElements::s_GetARunTimeClass);
}

const RegisterFailureDefinition kFailures[] = {
    define(FamilyFailures::CannotChangeInstFam, FailureSeverity::Warning,
           {"String_Family_CannotSwitchToOrFromGhb", 6210}, __LINE__),
    define(FamilyFailures::CannotConvertInstHostToWorkPlane, FailureSeverity::Warning,
           {"String_Family_CannotSwitchToWpb", 6175}, __LINE__),
    define(FamilyFailures::CannotConvertInstWorkPlaneToHost, FailureSeverity::Warning,
           {"String_Family_CannotSwitchToNonWpb", 6200}, __LINE__),
    define(FamilyFailures::CannotMakeType, FailureSeverity::Error, {"String_Family_CantDrawFamily", 6149}, __LINE__)
        .addExtraString(kFamilyName),
    withDeletion(define(FamilyFailures::CannotMakeTypeCB, FailureSeverity::Error,
                        {"String_Family_CantDrawFamily", 6149}, __LINE__)
                     .addExtraString(kFamilyName),
                 {"String_Family_DeleteType", 6196}),
    define(FamilyFailures::CannotPasteLabelsAcrossFamilies, FailureSeverity::Error,
           {"String_Family_CantCopyTagAcrossFamilies", 6155}, __LINE__),
    withDeletion(define(FamilyFailures::HighlightedElementFamRefsInvalidError, FailureSeverity::Error,
                        {"IDS_INVALID_FAM_REFS", 38863}, __LINE__),
                 kDeleteInstance)
        .setIsMergeable_(true),
    withDeletion(define(FamilyFailures::HighlightedElementFamRefsInvalidWarning, FailureSeverity::Warning,
                        {"IDS_INVALID_FAM_REFS", 38863}, __LINE__),
                 kDeleteInstance)
        .setIsMergeable_(true),
    define(FamilyFailures::TryingToAttachWhenJoined, FailureSeverity::Warning,
           {"String_Family_TryingToAttachWhenJoined", 6159}, __LINE__),
};

const DDInit kWithdrawnUpgrade([](DD& dd) {
    dd.addObsoleteUpgrade("A3CE864E-D3D5-42EB-96F4-7541E173ABE0");
    dd.addObsoleteUpgrade("EC041EE9-3520-4DDD-B437-439FECC81DA0");
    dd.addObsoleteUpgrade("7075F5CC-8491-43C1-BDAF-38BC9399E180");
});

// ---- Journal ---------------------------------------------------------------------------------------------------

struct JournalCeilingInsertsNotUseGrid : JournalFlag<JournalCeilingInsertsNotUseGrid> {
    static const JournalDataClass kClass;
};
struct MemberAnalyticalDataDirectives : JournalFlag<MemberAnalyticalDataDirectives> {
    static const JournalDataClass kClass;
};
const JournalDataClass JournalCeilingInsertsNotUseGrid::kClass(&create, "CeilingInsertsNotUseGrid", "0.0u", true, true,
                                                               true);
const JournalDataClass MemberAnalyticalDataDirectives::kClass(&create, "MemberAnalyticalDataDirectives", "1.630", true,
                                                              true, false);

}  // namespace

bool doCeilingInsertsUseGrid() {
    return !DebugModes::CeilingInsertsNotUseGrid && !JournalCeilingInsertsNotUseGrid::isSet();
}
