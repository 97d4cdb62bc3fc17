// The failures of framing and columns.
#define A_SOURCE "Elem\\StructFamRegenSteps"
#include "CurveDrivers/FramingWarnings.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace {

constexpr ResourceId kFamilyName("String_Tovel_FamilyName", 7370), kDeleteElements("IDS_DELETE_ELEMENTS", 38857),
    kCannotJoin("IDS_CANT_JOIN_ELEMS", 10194), kUnjoin("IDS_UNJOIN", 10540),
    kCannotKeepReference("String_Family_CannotKeepReferenceOfJoinedElement", 6429);
constexpr FailureDefinitionId kCannotJoinAcrossDesignOptions("3841C657-0BD3-4B85-83F6-39AF7ACA7C6F");

FailureDefinition define(const FailureDefinitionId& id, FailureSeverity::Enum severity, const ResourceId& text) {
    return FailureDefinition::createFailureDefinition(id, severity, text, A_SOURCE, __LINE__);
}
FailureDefinition defineDeletable(const FailureDefinitionId& id, const ResourceId& text,
                                  const ResourceId& caption = kDeleteElements) {
    return define(id, FailureSeverity::Error, text)
        .addResolutionType(FailureResolutionType::DeleteElements, caption, &DeleteElements::s_GetARunTimeClass);
}
FailureDefinition defineJoinFailure(const FailureDefinitionId& id, FailureSeverity::Enum severity) {
    return define(id, severity, kCannotJoin).addResolutionType(FailureResolutionType::Detach, kUnjoin);
}

const RegisterFailureDefinition kJoins[] = {
    defineJoinFailure(JoinElementsFailures::CannotKeepJoined, FailureSeverity::Error),
    defineJoinFailure(JoinElementsFailures::CannotJoinElementsStructural, FailureSeverity::Fatal),
    defineJoinFailure(JoinElementsFailures::CannotJoinElementsStructuralError, FailureSeverity::Error),
    define(kCannotJoinAcrossDesignOptions, FailureSeverity::Warning, {"IDS_DESIGNOPTIONS_CANT_JOIN", 40946}),
    define(JoinElementsFailures::CannotKeepReferenceOfJoinedElement, FailureSeverity::Error, kCannotKeepReference)
        .addResolutionType(FailureResolutionType::Detach, {"String_Family_ResetReference", 6430},
                           &RemoveEndReference::s_GetARunTimeClass),
    define(JoinElementsFailures::CannotKeepReferenceOfJoinedElementWarning, FailureSeverity::Warning,
           kCannotKeepReference),
    define(TrussFailures::IncorrectWallUsageWithAttachedStruct, FailureSeverity::Warning,
           {"IDS_INCORRECT_WALL_USAGE_WITH_ATTACHED_STRUCT", 39395})
        .addExtraString({"IDS_USAGE", 10426})
        .addResolutionType(FailureResolutionType::ChangeElement, {"IDS_MAKE_WALL_BEARING", 33596},
                           &MakeWallBearing::s_GetARunTimeClass),
};

const RegisterFailureDefinition kFraming[] = {
    define(TrussFailures::InvalidWorkplaneForStructuralFraming, FailureSeverity::Error,
           {"IDS_INVALID_WORKPLANE_FOR_STRUCT", 38764})
        .addExtraString(kFamilyName),
    defineDeletable(FamilyFailures::CannotChangeCategory, {"String_Family_CantChangeCategory", 6445}),
    defineDeletable(FamilyFailures::SetbackTooLarge, {"String_Family_SetbackTooLarge", 6143},
                    {"IDS_DELETE_INSTANCE", 10539}),
    define(FamilyFailures::ValueOutOfRange, FailureSeverity::Error,
           {"String_Family_StructuralAttachmentRatioValueOutOfRange", 6142}),
    define(JoinElementsFailures::ElementWillBeDetachedFromPlane, FailureSeverity::Warning,
           {"IDS_WILL_BE_DETACHED_FROM_PLANE", 47032}),
};

const RegisterFailureDefinition kColumns[] = {
    defineDeletable(FamilyFailures::SlantedColumnEndCutPlaneIsParallelToGeometry,
                    {"String_Family_SlantedColumnEndCutPlaneIsParallelToGeometry", 6313}),
    define(FamilyFailures::SlantedColumnEndPlanesHaveFlipped, FailureSeverity::Error,
           {"String_Family_SlantedColumnEndPlanesHaveFlipped", 6314})
        .addResolutionType(FailureResolutionType::Custom, {"String_Family_ResetEndOffsets", 6315}),
    define(CopyPasteFailures::CopingColumnBeamFailure, FailureSeverity::Warning,
           {"String_Family_ColumnBeamCopingFailure", 6303}),
    defineDeletable(FamilyFailures::CantSetSlantedColumnEndPlane, {"String_Family_CantSetSlantedColumnEndPlane", 6312}),
    define(FamilyFailures::ColumnTooLong, FailureSeverity::Error, {"String_Family_ColumnTooLongWarning", 6227}),
    defineDeletable(FamilyFailures::InvalidSlantedColumnOffsets, {"String_Family_InvalidSlantedColumnOffsets", 6226}),
    defineDeletable(FamilyFailures::InvalidSlantedColumnOffsetsInNestedFamily,
                    {"String_Family_InvalidSlantedColumOffsetInNestedFamily", 6436})
        .addExtraString(kFamilyName),
};

}  // namespace
