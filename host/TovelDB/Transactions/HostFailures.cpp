// The failure definitions of the host. Their texts are in resources/TovelDB.txt.
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureIds.h"

#include <vector>

namespace {

// Messages of this severity can be removed with FailuresAccessor::deleteWarning. If nothing worse
// is waiting, RollBackOnErrorsIgnoreWarnings drops them and continues.
constexpr auto Warning = FailureSeverity::Warning;
// One such message makes RollBackOnErrorsIgnoreWarnings ask for a rollback, but it doesn't forbid
// resolutions by itself.
constexpr auto Error = FailureSeverity::Error;
// Forbids resolutions for all messages while one of this severity is waiting. In the table, just
// StepThrew and UserCancelled have it.
constexpr auto Fatal = FailureSeverity::Fatal;

// One definition before it is registered. It is a plain aggregate of constant values, so the table
// can be constexpr and is complete before the constructor of kHostFailures reads it.
struct Row {
    // The link to the messages: FailureMessage stores this id and finds severity and text through
    // it.
    FailureDefinitionId id;
    FailureSeverity::Enum severity;
    // The key of the text, not the text itself, so a key changed here must be changed in the
    // resource too. It is "Failure_" plus the name of the id, except for TypeNameTaken.
    const char* message;
    // Passed on together with the key. No number occurs twice in the table.
    int messageNumber;
};

// Rows are sorted by the class of the id and then by its name, not by number: 60047 and 60216
// stand between 60024 and 60025. A new row therefore goes to its place by name and takes an unused
// number. Severity belongs to the id, so a failure that can be an error or a warning needs two
// rows, as with CircularDependencyConstraint and CircularDependencyConstraintError. If a row is
// removed and nothing else registers its id, messages with that id become Fatal and show "Unknown
// failure" with the id.
constexpr Row kRows[] = {
    {AnalyticalModelFailures::CannotCreateAnalyticalGeometry, Warning, "Failure_CannotCreateAnalyticalGeometry", 60001},
    {AutoJoinFailures::UnexpectedJoinFailure, Warning, "Failure_UnexpectedJoinFailure", 60002},
    {AutoJoinFailures::Unknown, Warning, "Failure_Unknown", 60003},
    {CopyPasteFailures::CannotCopyBetweenFamilyAndProjectError, Error, "Failure_CannotCopyBetweenFamilyAndProjectError",
     60004},
    {CopyPasteFailures::CannotPasteViewSpecElemsFromDiffViews, Error, "Failure_CannotPasteViewSpecElemsFromDiffViews",
     60005},
    {CreationFailures::CannotCreateCutoutWarn, Warning, "Failure_CannotCreateCutoutWarn", 60006},
    {CreationFailures::CannotMakeSurfaceError, Error, "Failure_CannotMakeSurfaceError", 60007},
    {CutFailures::CannotCutInstanceOutWarn, Warning, "Failure_CannotCutInstanceOutWarn", 60008},
    {CutFailures::InstanceNotCuttingAnything, Warning, "Failure_InstanceNotCuttingAnything", 60009},
    {DPartFailures::PartsCannotBeCreatedFromInvalidGeom, Warning, "Failure_PartsCannotBeCreatedFromInvalidGeom", 60010},
    {DesignOptionFailures::ConfusingHostByElementsInAnotherDesignOption, Error,
     "Failure_ConfusingHostByElementsInAnotherDesignOption", 60011},
    {DesignOptionFailures::ConfusingHostByElementsInAnotherDesignOptionWarn, Warning,
     "Failure_ConfusingHostByElementsInAnotherDesignOptionWarn", 60012},
    {DesignOptionFailures::ConfusingHostByElementsInDesignOption, Error,
     "Failure_ConfusingHostByElementsInDesignOption", 60013},
    {DesignOptionFailures::ConfusingHostByElementsInDesignOptionWarn, Warning,
     "Failure_ConfusingHostByElementsInDesignOptionWarn", 60014},
    {DesignOptionFailures::ConfusingHostByElementsInMainModel, Error, "Failure_ConfusingHostByElementsInMainModel",
     60015},
    {DesignOptionFailures::ConfusingHostByElementsInMainModelWarn, Warning,
     "Failure_ConfusingHostByElementsInMainModelWarn", 60016},
    {EditingFailures::ElementNotEditable, Warning, "Failure_ElementNotEditable", 60017},
    {FamilyFailures::CantPasteSelection, Error, "Failure_CantPasteSelection", 60018},
    {FamilyFailures::DeletingBadFamElemCorruption, Error, "Failure_DeletingBadFamElemCorruption", 60019},
    {FamilyFailures::DeletingBadFamElemError, Error, "Failure_DeletingBadFamElemError", 60020},
    {FamilyFailures::FamilyNoExternalParametersError, Error, "Failure_FamilyNoExternalParametersError", 60021},
    {FamilyFailures::FamilyNoExternalParametersWarning, Warning, "Failure_FamilyNoExternalParametersWarning", 60022},
    {FamilyFailures::FamilyOverconstraint, Error, "Failure_FamilyOverconstraint", 60023},
    {FamilyFailures::InvalidFamilyType, Error, "Failure_InvalidFamilyType", 60024},
    {FamilyFailures::TypeFormulaWithoutResult, Warning, "Failure_TypeFormulaWithoutResult", 60047},
    {FamilyFailures::TypeNameTaken, Warning, "IDS_TYPE_NAME_TAKEN", 60216},
    {GeneralFailures::CircularChain, Error, "Failure_CircularChain", 60025},
    {GeneralFailures::DocumentWarning, Warning, "Failure_DocumentWarning", 60026},
    {GeneralFailures::EnterValueBetween, Error, "Failure_EnterValueBetween", 60027},
    {GeneralFailures::ErrorInSymbolFamilyResolved, Warning, "Failure_ErrorInSymbolFamilyResolved", 60028},
    {GeneralFailures::GenericError, Error, "Failure_GenericError", 60029},
    {GeneralFailures::GenericErrorNone, Error, "Failure_GenericErrorNone", 60030},
    {GeneralFailures::GenericWarning, Warning, "Failure_GenericWarning", 60031},
    {GeneralFailures::StepFailed, Error, "Failure_StepFailed", 60032},
    {GeneralFailures::StepThrew, Fatal, "Failure_StepThrew", 60033},
    {GeneralFailures::UnresolvableErrorInFamilyWarn, Warning, "Failure_UnresolvableErrorInFamilyWarn", 60034},
    {HostObjFailures::HostMismatch, Error, "Failure_HostMismatch", 60035},
    {InaccurateFailures::InaccurateBeamOrBrace, Warning, "Failure_InaccurateBeamOrBrace", 60036},
    {InaccurateFailures::InaccurateCurveBasedFamily, Warning, "Failure_InaccurateCurveBasedFamily", 60037},
    {LevelMappingFailures::NoLevelAtOrAbove, Error, "Failure_NoLevelAtOrAbove", 60038},
    {LevelMappingFailures::NoLevelBelow, Error, "Failure_NoLevelBelow", 60039},
    {MirrorFailures::BadMirror, Error, "Failure_BadMirror", 60040},
    {PartMakerMethodForFamilyInstanceFailures::PartsCannotBeCreatedFromInvalidFamInstGeom, Warning,
     "Failure_PartsCannotBeCreatedFromInvalidFamInstGeom", 60041},
    {RegenFailures::CircularDependencyConstraint, Warning, "Failure_CircularDependencyConstraint", 60042},
    {RegenFailures::CircularDependencyConstraintError, Error, "Failure_CircularDependencyConstraintError", 60043},
    {RegenFailures::UserCancelled, Fatal, "Failure_UserCancelled", 60044},
    {SplineFailures::CannotCreateSpline, Warning, "Failure_CannotCreateSpline", 60045},
    {WallFailures::RecursionParameterIgnored, Warning, "Failure_RecursionParameterIgnored", 60046},
};

// Registers the whole table while the host library is loaded.
struct HostFailures {
    HostFailures() {
        // With the space reserved, push_back doesn't reallocate, so it can't throw and lose the
        // object that new has just returned.
        definitions.reserve(std::size(kRows));
        for (const Row& row : kRows)
            definitions.push_back(
                new RegisterFailureDefinition(defineFailure(row.id, row.severity, {row.message, row.messageNumber})));
    }
    // The vector doesn't free what its raw pointers refer to, so each registration is deleted
    // here, when the static object is destroyed at unload or program exit.
    ~HostFailures() {
        for (RegisterFailureDefinition* definition : definitions)
            delete definition;
    }
    // Owns the registrations. They must live as long as this object, so nothing else may delete
    // them.
    std::vector<RegisterFailureDefinition*> definitions;
};

// Nothing refers to this object by name; it exists for its constructor and destructor. The order
// of static initialization across source files isn't fixed, so static constructors elsewhere must
// not count on these definitions being registered yet.
const HostFailures kHostFailures;

}  // namespace
