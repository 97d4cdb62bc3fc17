// Failures of framing and columns.
#include "CurveDrivers/FramingWarnings.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace {

// These captions are shared by several definitions below. They are constexpr, so they have their
// values before the arrays of this file are built during static initialization.
constexpr ResourceId kFamilyName("String_Tovel_FamilyName", 7370), kDeleteElements("IDS_DELETE_ELEMENTS", 38857),
    kCannotJoin("IDS_CANT_JOIN_ELEMS", 10194), kUnjoin("IDS_UNJOIN", 10540),
    kCannotKeepReference("String_Family_CannotKeepReferenceOfJoinedElement", 6429);
// The other failure ids used below come from named groups such as JoinElementsFailures. This one
// is known by name only inside this file.
constexpr FailureDefinitionId kCannotJoinAcrossDesignOptions("3841C657-0BD3-4B85-83F6-39AF7ACA7C6F");

// Nothing reads this array or the two after it: all their effect comes from constructing the
// entries at start-up. The first three entries share one text and one resolution but differ in id
// and severity, and only CannotJoinElementsStructural is fatal. CannotKeepReferenceOfJoinedElement
// also exists as an error and a warning with the same text, but only the error offers a
// resolution. The classes that carry out a resolution are passed as functions, which aren't called
// here.
const RegisterFailureDefinition kJoins[] = {
    defineFailure(JoinElementsFailures::CannotKeepJoined, FailureSeverity::Error, kCannotJoin)
        .addResolutionType(FailureResolutionType::Detach, kUnjoin),
    defineFailure(JoinElementsFailures::CannotJoinElementsStructural, FailureSeverity::Fatal, kCannotJoin)
        .addResolutionType(FailureResolutionType::Detach, kUnjoin),
    defineFailure(JoinElementsFailures::CannotJoinElementsStructuralError, FailureSeverity::Error, kCannotJoin)
        .addResolutionType(FailureResolutionType::Detach, kUnjoin),
    defineFailure(kCannotJoinAcrossDesignOptions, FailureSeverity::Warning, {"IDS_DESIGNOPTIONS_CANT_JOIN", 40946}),
    defineFailure(JoinElementsFailures::CannotKeepReferenceOfJoinedElement, FailureSeverity::Error,
                  kCannotKeepReference)
        .addResolutionType(FailureResolutionType::Detach, {"String_Family_ResetReference", 6430},
                           &RemoveEndReference::s_GetARunTimeClass),
    defineFailure(JoinElementsFailures::CannotKeepReferenceOfJoinedElementWarning, FailureSeverity::Warning,
                  kCannotKeepReference),
    defineFailure(TrussFailures::IncorrectWallUsageWithAttachedStruct, FailureSeverity::Warning,
                  {"IDS_INCORRECT_WALL_USAGE_WITH_ATTACHED_STRUCT", 39395})
        .addExtraString({"IDS_USAGE", 10426})
        .addResolutionType(FailureResolutionType::ChangeElement, {"IDS_MAKE_WALL_BEARING", 33596},
                           &MakeWallBearing::s_GetARunTimeClass),
};

// Only CannotChangeCategory and SetbackTooLarge offer a way out here, by deletion, each with its
// own caption. The other three have no resolution, although two of them are errors. The extra
// string of the first entry is the family name.
const RegisterFailureDefinition kFraming[] = {
    defineFailure(TrussFailures::InvalidWorkplaneForStructuralFraming, FailureSeverity::Error,
                  {"IDS_INVALID_WORKPLANE_FOR_STRUCT", 38764})
        .addExtraString(kFamilyName),
    defineFailure(FamilyFailures::CannotChangeCategory, FailureSeverity::Error,
                  {"String_Family_CantChangeCategory", 6445})
        .addDeletion(kDeleteElements),
    defineFailure(FamilyFailures::SetbackTooLarge, FailureSeverity::Error, {"String_Family_SetbackTooLarge", 6143})
        .addDeletion({"IDS_DELETE_INSTANCE", 10539}),
    defineFailure(FamilyFailures::ValueOutOfRange, FailureSeverity::Error,
                  {"String_Family_StructuralAttachmentRatioValueOutOfRange", 6142}),
    defineFailure(JoinElementsFailures::ElementWillBeDetachedFromPlane, FailureSeverity::Warning,
                  {"IDS_WILL_BE_DETACHED_FROM_PLANE", 47032}),
};

// The coping failure is the only warning here; the rest are errors. Flipped end planes have a
// custom resolution with just a caption, without a class as for RemoveEndReference above. Invalid
// offsets have a separate definition for nested families, whose extra string is the family name.
const RegisterFailureDefinition kColumns[] = {
    defineFailure(FamilyFailures::SlantedColumnEndCutPlaneIsParallelToGeometry, FailureSeverity::Error,
                  {"String_Family_SlantedColumnEndCutPlaneIsParallelToGeometry", 6313})
        .addDeletion(kDeleteElements),
    defineFailure(FamilyFailures::SlantedColumnEndPlanesHaveFlipped, FailureSeverity::Error,
                  {"String_Family_SlantedColumnEndPlanesHaveFlipped", 6314})
        .addResolutionType(FailureResolutionType::Custom, {"String_Family_ResetEndOffsets", 6315}),
    defineFailure(CopyPasteFailures::CopingColumnBeamFailure, FailureSeverity::Warning,
                  {"String_Family_ColumnBeamCopingFailure", 6303}),
    defineFailure(FamilyFailures::CantSetSlantedColumnEndPlane, FailureSeverity::Error,
                  {"String_Family_CantSetSlantedColumnEndPlane", 6312})
        .addDeletion(kDeleteElements),
    defineFailure(FamilyFailures::ColumnTooLong, FailureSeverity::Error, {"String_Family_ColumnTooLongWarning", 6227}),
    defineFailure(FamilyFailures::InvalidSlantedColumnOffsets, FailureSeverity::Error,
                  {"String_Family_InvalidSlantedColumnOffsets", 6226})
        .addDeletion(kDeleteElements),
    defineFailure(FamilyFailures::InvalidSlantedColumnOffsetsInNestedFamily, FailureSeverity::Error,
                  {"String_Family_InvalidSlantedColumOffsetInNestedFamily", 6436})
        .addDeletion(kDeleteElements)
        .addExtraString(kFamilyName),
};

}  // namespace
