// Failures and debug modes of loading, saving and separating families.
#include "Loading/FamilyLoadFailures.h"
#include "Module/FamilySwitches.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"

namespace DebugModes {
// Defined once here as global objects of external linkage, so other source files can read them
// through Module/FamilySwitches.h, as FamilyMatching.cpp does with FamilyLoadActiveCheck. In this
// namespace the first string repeats the identifier, so a renaming has to change both. Code that
// runs during the static initialization of another source file must not rely on these objects,
// because C++ doesn't fix the order of initialization between source files.
DebugMode DisableReloadWithChangedNumberOfPointRefs("DisableReloadWithChangedNumberOfPointRefs", 5,
                                                    "Disable reload with changed number of Point refs.");
DebugMode EnableVerboseMemUsageForVQTS("EnableVerboseMemUsageForVQTS", 5, "Verbose memory usage for VQTS.");
DebugMode FamSepTimersOn("FamSepTimersOn", 5, "Turn on family separation timers.");
// Read by Matcher::checkSettled() when a settled element turns out to belong to a nested family.
// With the mode off, that is reported at level 5 and the element stays settled. With it on, the
// report has level 8, and the element is taken out of both the settled set and the id map, so it
// counts as unmatched again.
DebugMode FamilyLoadActiveCheck("FamilyLoadActiveCheck", 5,
                                "While loading families, refuse to delete Elements that belong to nested families - "
                                "i.e. ones that should not exist.");
DebugMode FamilySaveCorrupt("FamilySaveCorrupt", 5,
                            "Regenerate each family before it is saved to a new document, and ask whether to save it.");
DebugMode FamilySaveRegenAll("FamilySaveRegenAll", 5,
                             "Regenerate everything in a family before it is saved to a new document.");
DebugMode MakeFamilyFaceHostBased("MakeFamilyFaceHostBased", 5,
                                  "Replace host in loaded file with extrusion, and make family face-host based.");
DebugMode SafeFamilySaveOFF("SafeFamilySaveOFF", 5,
                            "While saving a loaded family, try to not follow suspicious Delation Parents.");
DebugMode UseFindCorrespondingFamSymIds("UseFindCorrespondingFamSymIds", 5, "Use findCorrespondingFamSymIds().");
}  // namespace DebugModes

namespace {

// These ids label the extra strings and resolutions of several entries below. They are constexpr,
// so they have their values before the table is built during static initialization.
// kDeleteElements is the label of two different resolutions: one of class DoNothingResolution and
// one added with addDeletion().
constexpr ResourceId kName("IDS_NAME", 8335), kDeleteElements("IDS_DELETE_ELEMENTS", 38857),
    kFamilyName("String_Tovel_FamilyName", 7370), kDescription("IDS_DESCRIPTION", 10873);

// An entry joins a failure id to its severity, its message and the labels of its extra strings.
// The labels are added one by one, and the same label may occur twice: NestedDoesNotFit has two
// family names and then a description. An entry without labels suits a failure that is posted with
// nothing but its id, as updateDimRelatedStuff() does with LooseLabelsNotUpdated. When an entry
// gains or loses a string, look at the places that post this failure too. FormulasFailedForType is
// the one id here that comes from FamilyFailures instead of FamilyLoadFailures.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyLoadFailures::FamilyCannotBeUpgraded, FailureSeverity::Error,
                  {"String_Family_FamilyCannotBeUpgraded", 6007})
        .addExtraString(kName)
        .addExtraString(kName)
        .addResolutionType(FailureResolutionType::DeleteElements, kDeleteElements,
                           &DoNothingResolution::s_GetARunTimeClass),
    defineFailure(FamilyLoadFailures::MembersReferToOutside, FailureSeverity::Warning,
                  {"String_Family_FamilyMembersReferToOutsideFamily", 6397})
        .addExtraString(kName)
        .addDeletion(kDeleteElements),
    defineFailure(FamilyLoadFailures::UnreadableValue, FailureSeverity::Warning,
                  {"String_Family_WhileScanningParams4Type", 6111})
        .addExtraString(kName)
        .addExtraString(kName)
        .addExtraString(kDescription),
    defineFailure(FamilyLoadFailures::ImperialFamily, FailureSeverity::Fatal, {"String_Family_FamBadImperial", 6171}),
    defineFailure(FamilyLoadFailures::MetricFamily, FailureSeverity::Fatal, {"String_Family_FamBadMetric", 6207}),
    defineFailure(FamilyLoadFailures::DuplicateTypeName, FailureSeverity::Warning,
                  {"String_Family_DuplicateTypeName", 6417})
        .addExtraString({"IDS_FAMILY_TYPE", 38528}),
    defineFailure(FamilyLoadFailures::LooseLabelsNotUpdated, FailureSeverity::Error,
                  {"String_Family_UpdateLooseLabelDimensionFailedWhenLoadingFamily", 6317}),
    defineFailure(FamilyLoadFailures::UnknownParameter, FailureSeverity::Warning,
                  {"String_Family_ExternalFamilyParameterNoExist", 6148})
        .addExtraString(kName),
    defineFailure(FamilyLoadFailures::ImpossibleSize, FailureSeverity::Warning, {"String_Family_ImpossibleCatalogSize"})
        .addExtraString({"IDS_FAMILY_TYPE", 38528}),
    defineFailure(FamilyLoadFailures::UnreadableColumn, FailureSeverity::Warning,
                  {"String_Family_UnreadableCatalogColumn"})
        .addExtraString(kName),
    defineFailure(FamilyFailures::FormulasFailedForType, FailureSeverity::Warning,
                  {"String_Family_FormulasFailedForType", 6173})
        .addExtraString({"IDS_FAMILY_SYMBOL", 11618}),
    defineFailure(FamilyLoadFailures::NotAFamily, FailureSeverity::Fatal, {"String_Family_NotAFamily", 6157}),
    defineFailure(FamilyLoadFailures::SizeTableMissing, FailureSeverity::Warning,
                  {"String_Family_SizeLookupTableIsNotAvailableForType", 6426})
        .addExtraString({"IDS_FAMILY_SYMBOL", 11618}),
    defineFailure(FamilyLoadFailures::ParametersLost, FailureSeverity::Warning, {"String_Family_ParametersLost"})
        .addExtraString(kFamilyName)
        .addExtraString(kName),
    defineFailure(FamilyLoadFailures::DoesNotFit, FailureSeverity::Fatal, {"String_Family_WhileLoadingFam"})
        .addExtraString(kFamilyName)
        .addExtraString(kDescription),
    defineFailure(FamilyLoadFailures::NestedDoesNotFit, FailureSeverity::Fatal, {"String_Family_WhileLoadingFamShared"})
        .addExtraString(kFamilyName)
        .addExtraString(kFamilyName)
        .addExtraString(kDescription),
    defineFailure(FamilyLoadFailures::HoldsItself, FailureSeverity::Fatal, {"String_Family_HoldsItself"})
        .addExtraString(kFamilyName),
    defineFailure(FamilyLoadFailures::SharedFamilyOfSameName, FailureSeverity::Fatal,
                  {"String_Family_ContainsSharedSameName"})
        .addExtraString(kFamilyName),
};

}  // namespace
