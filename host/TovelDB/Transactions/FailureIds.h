// Ids of failures that are referred to by name. Those of the host are defined in HostFailures.cpp, the others in the
// source file that posts them.
#pragma once

#include "TovelDB/Transactions/FailureDefinition.h"

// The structs only group the names and are not meant to be instantiated. Unlike a namespace, a
// struct can't be reopened in another file, so a new id of a group has to be added here.
struct AnalyticalModelFailures {
    // A static constexpr member is implicitly inline, so this header can be included in many
    // source files without a separate definition. The value is computed at compile time, which
    // makes it ready before any static RegisterFailureDefinition object is constructed.
    static constexpr FailureDefinitionId CannotCreateAnalyticalGeometry{"D892BBB1-F057-55BE-9BD1-B883B9B35F4E"};
};

struct AutoJoinFailures {
    // The GUID is the identity of the failure and the name is only for the source code. Renaming a
    // constant changes nothing at run time, but a new GUID cuts the link to ids that
    // FieldSerialiser has already written.
    static constexpr FailureDefinitionId UnexpectedJoinFailure{"FCF4ADE4-4214-5814-938D-BBAB4403B0D5"};
    // An id like the others, with its own GUID. FailureDefinition::find returns null for it too
    // unless a definition is registered.
    static constexpr FailureDefinitionId Unknown{"38D78D34-47B8-53FC-88A5-860E309A5FE5"};
};

struct AutoRouteFailures {
    // The braces are needed because the constructor from text is explicit. Initialising with an
    // equals sign and a plain string wouldn't compile.
    static constexpr FailureDefinitionId DistributionTypeInvalid{"2F752F41-35B4-4F76-A59A-8FB30EC6BBE6"};
    // This id and the next two have separate definitions, so their messages and resolutions can
    // differ. A change to one definition doesn't affect the others.
    static constexpr FailureDefinitionId FailedDowngradeCrossToElbow{"D7B43A63-DAC5-4FBA-A707-835B9FE0B95E"};
    static constexpr FailureDefinitionId FailedDowngradeCrossToTee{"F5A4BD46-7DCA-4891-99AB-43CF18D727EF"};
    static constexpr FailureDefinitionId FailedDowngradeTeeToCross{"E879ED5B-B2D9-41D3-9B35-8AAC181440EF"};
    static constexpr FailureDefinitionId HighlightedElementDisconnected{"71A0612B-5D5B-4858-B763-F07640B6FCB8"};
    // A definition has exactly one severity. A problem that is posted sometimes as an error and
    // sometimes as a warning therefore needs two ids, like this one and the next.
    static constexpr FailureDefinitionId NoAutoRouteSolutionFoundError{"D6757714-76CD-4988-9B61-89C7B80AF540"};
    static constexpr FailureDefinitionId NoAutoRouteSolutionFoundWarning{"C7798923-1C73-4B05-AC70-B09053CE3783"};
    static constexpr FailureDefinitionId NoFittingInRoutingError{"3F1A2497-4C76-4214-8E81-135BE8B6148A"};
    static constexpr FailureDefinitionId NoFittingLoadedInProjectError{"A3A24037-4742-4051-BBAF-C4315AB494AB"};
    static constexpr FailureDefinitionId UtilizationCoefficientOutOfRange{"8176D245-4A48-41AE-9ECD-F42C1E80527D"};
};

struct BendFailures {
    // Declaring an id doesn't register it. FailureDefinition::getNumRegistered counts the ids that
    // have a registered definition, not the constants in this header.
    static constexpr FailureDefinitionId NotBentControl{"12DC6061-F171-4F4A-9B1A-750F458E8604"};
};

struct CarrierFailures {
    // The registry compares GUIDs by value, so modules that include this header separately still
    // refer to the same definition.
    static constexpr FailureDefinitionId LeftHanging{"94D1C5E7-2B38-4A60-8FD3-7E0A61B9C52D"};
};

struct CopyMonitorFailures {
    // A new id needs a newly generated GUID. If one is copied from another line and both get
    // definitions with different messages, the second registration is refused.
    static constexpr FailureDefinitionId CannotMoveHostedFixtureViaCopyMonitor{"CA8BD897-5BE8-493E-BEDC-748A786FDD9F"};
};

struct CopyPasteFailures {
    // The text and severity are not part of the id. Code that has only the id gets them from
    // FailureDefinition::find, and must handle null.
    static constexpr FailureDefinitionId CannotCopyBetweenFamilyAndProjectError{"070657D2-F318-5B2A-83D7-838F3E8882B3"};
    static constexpr FailureDefinitionId CannotPasteViewSpecElemsFromDiffViews{"7D2BD249-5A77-5220-A5A2-80604E7AA611"};
    static constexpr FailureDefinitionId CopingColumnBeamFailure{"31147413-CFFC-4071-860B-193FDE9D211F"};
};

struct CreationFailures {
    // The ending of a name is only a hint. What counts is the severity given to defineFailure for
    // this id.
    static constexpr FailureDefinitionId CannotCreateCutoutWarn{"D772D9F2-1F1A-588E-A6A1-1DC4B1D313DE"};
    static constexpr FailureDefinitionId CannotMakeSurfaceError{"645E4C3B-6FCD-5024-B5E9-73DBD1D2B670"};
};

struct CutFailures {
    // If two source files register this id, they must give the same severity, message and extra
    // strings and as many resolution types. Otherwise the later registration is refused.
    static constexpr FailureDefinitionId CannotCutInstanceOutWarn{"C3CC3A66-7195-556D-96FE-B0E6F0306370"};
    static constexpr FailureDefinitionId InstanceNotCuttingAnything{"5DBC321D-EB83-50D2-B240-DBB6338439B4"};
};

struct DPartFailures {
    // The order of the structs and of their members has no effect, since nothing refers to an id
    // by position.
    static constexpr FailureDefinitionId PartsCannotBeCreatedFromInvalidGeom{"00F7866C-568E-5E2A-A3C7-ACC6C61BB3B8"};
};

struct DesignOptionFailures {
    // The six ids form three pairs, one without and one with the ending Warn. As the two of a pair
    // have separate definitions, a change of wording or resolutions that concerns both has to be
    // made twice.
    static constexpr FailureDefinitionId ConfusingHostByElementsInAnotherDesignOption{
        "6E1BCAE3-6EB2-5660-9452-3A373A588078"};
    static constexpr FailureDefinitionId ConfusingHostByElementsInAnotherDesignOptionWarn{
        "51986C7C-F4B9-5C11-A7D5-1140D0895ECB"};
    static constexpr FailureDefinitionId ConfusingHostByElementsInDesignOption{"DEDEBEBB-5877-56B8-93E6-58D07E29AD31"};
    static constexpr FailureDefinitionId ConfusingHostByElementsInDesignOptionWarn{
        "7D3CC113-2F3F-528A-80A0-1711D0C5ED10"};
    static constexpr FailureDefinitionId ConfusingHostByElementsInMainModel{"F87ABC57-A0AB-55E5-AB17-6A5050A4C0F2"};
    static constexpr FailureDefinitionId ConfusingHostByElementsInMainModelWarn{"1D2C90CA-0B7F-5713-B540-4C25817E69F9"};
};

struct EditingFailures {
    // Removing a constant breaks the code that names it, but not the reading of stored ids,
    // because FieldSerialiser doesn't look them up in the registry.
    static constexpr FailureDefinitionId ElementNotEditable{"B0629C86-2728-5856-B5E2-BC45D6349BE6"};
};

struct FamilyFailures {
    static constexpr FailureDefinitionId CannotChangeCategory{"DB272048-FE52-4147-8840-BD74B690B5EF"};
    static constexpr FailureDefinitionId CannotChangeInstFam{"0AF9A207-4078-4446-98BF-D8E540DB798D"};
    static constexpr FailureDefinitionId CannotConvertInstHostToWorkPlane{"126B4EB6-1050-42D0-924B-0503BA662242"};
    static constexpr FailureDefinitionId CannotConvertInstWorkPlaneToHost{"7BDA2BA8-A352-4307-BF34-5684D94001C5"};
    // The example in FailureDefinition.h registers this id, with an extra string for the family
    // name and a resolution that deletes the elements. The next two ids have similar names but
    // need registrations of their own.
    static constexpr FailureDefinitionId CannotMakeType{"FC8CDAEB-79DA-443B-89A2-5D12060FB389"};
    static constexpr FailureDefinitionId CannotMakeTypeCB{"7C6ABAE0-CF9F-4D01-A19B-16961525F217"};
    static constexpr FailureDefinitionId CannotMakeTypeFamilySaved{"D892F19E-D1CB-4577-B7F5-E30D50B04D87"};
    static constexpr FailureDefinitionId CannotPasteLabelsAcrossFamilies{"F8221815-6531-4DBF-88FC-3135F14DC649"};
    static constexpr FailureDefinitionId CannotRegenerateCorruptFamily{"45D3CE07-9428-4FF5-86A6-037F750EC247"};
    static constexpr FailureDefinitionId CannotRotateElement{"5DABDA79-ABFC-4A21-81E9-2D7A0CCEFC3E"};
    static constexpr FailureDefinitionId CantCopySelectionToNonStory{"3418F800-F0D3-4190-A543-082105C224BF"};
    static constexpr FailureDefinitionId CantEditWhileGrouped{"75EF4393-5291-4B2B-A303-52E61E38ABD1"};
    static constexpr FailureDefinitionId CantMirrorInstWoHost{"C0777EAF-1EC2-432B-8E92-56C6EEBB4C7E"};
    static constexpr FailureDefinitionId CantMoveFrozenInstance{"932C8F83-1CEE-4791-A77E-F971C89A02AD"};
    static constexpr FailureDefinitionId CantPasteSelection{"29FF8F91-A459-455C-9B25-BD6BD1B2A839"};
    // Another pair for two severities, as is the one after it. Code that posts the failure has to
    // choose the id, because the severity can't be changed through the id.
    static constexpr FailureDefinitionId CantPlaceInsertsError{"A593BB2E-25D2-4518-869F-E997FCD42A6C"};
    static constexpr FailureDefinitionId CantPlaceInsertsWarning{"D91194B3-F78D-4396-8920-50C057FEE9D1"};
    static constexpr FailureDefinitionId CantPlaceInstanceError{"BCF8FF82-483C-41C4-B47F-E884D30DDCB5"};
    static constexpr FailureDefinitionId CantPlaceInstanceWarning{"0FEF5D0C-086C-4C4A-8F41-39BECE9A3B0E"};
    static constexpr FailureDefinitionId CantSetSlantedColumnEndPlane{"21FE1C1F-E553-4AA1-B3AF-008195314C12"};
    static constexpr FailureDefinitionId CantSolve{"7866C49B-F34C-4F2A-8386-4CDA18960725"};
    static constexpr FailureDefinitionId CircularRefsForInstParams{"8077DB74-14C6-473D-A81C-9AD542C61FC2"};
    static constexpr FailureDefinitionId ColumnTooLong{"09F1065A-35F0-4531-B854-B713226759C2"};
    // Long names put the GUID on a line of its own. A search for the name therefore may not show
    // the GUID on the same line.
    static constexpr FailureDefinitionId CouldNotGenerateReferencesForFamilyInstance{
        "C35FA5EE-23B0-48A4-8D19-548640511185"};
    // This id and the three after it are easily confused because their names begin alike. They are
    // unrelated to the registry, which would treat a wrong choice as valid if that id is
    // registered.
    static constexpr FailureDefinitionId DeletingBadFamElemCorruption{"ABF09F9B-727B-5227-984F-F5225047BCE8"};
    static constexpr FailureDefinitionId DeletingBadFamElemError{"00CC3D2C-4FF7-547C-A212-1100A8E869C3"};
    static constexpr FailureDefinitionId DeletingBadFamType{"B2661A1E-B21E-439A-AF92-4C8C537C7B84"};
    static constexpr FailureDefinitionId DeletingBadFamTypeDumped{"C7D0C2F1-EFC3-4708-816E-34E5A1CA7B5D"};
    static constexpr FailureDefinitionId DummyHostMustBePerpendicularToXY{"30992062-FF1B-4793-9787-2B3FCF203B09"};
    static constexpr FailureDefinitionId DuplicateParamName{"6E83EC52-3B7C-4BFD-9E10-895B44CCE2D3"};
    static constexpr FailureDefinitionId FailedToBecomeNonParametric{"2B11F7BF-6B53-42C2-9E68-4D04FD65F681"};
    static constexpr FailureDefinitionId FamilyConnectorDeletedError{"A843EB9B-0BDE-4F00-91B8-3519A7C8D5E0"};
    static constexpr FailureDefinitionId FamilyConnectorDeletedWarning{"9B9C8610-8D55-418D-8023-4C9F5B7D7D11"};
    static constexpr FailureDefinitionId FamilyNoExternalParametersError{"0CD7FEF8-99DE-56B5-9E6B-012001E0E79D"};
    static constexpr FailureDefinitionId FamilyNoExternalParametersWarning{"93ADDF56-29C0-58FF-A582-4BC4122304AD"};
    static constexpr FailureDefinitionId FamilyNotFitHostShape{"9A31FA4C-605D-4C38-9346-C1E8FF9969C9"};
    // The following id has the same name with CB added. The two are independent keys, so finding
    // one says nothing about whether the other is registered.
    static constexpr FailureDefinitionId FamilyOverconstraint{"E6011811-AB1E-5894-8DB8-149043BB9812"};
    static constexpr FailureDefinitionId FamilyOverconstraintCB{"EC905698-52F3-472A-8386-7643D1C9DDF4"};
    static constexpr FailureDefinitionId FormulaBasedParameterCannotBeChanged{"14D9912F-17CE-4385-80FA-0D8A24C78511"};
    static constexpr FailureDefinitionId FormulasFailedForType{"137762D5-2C4E-43A6-9A9B-DE5381714312"};
    static constexpr FailureDefinitionId FrozenBecauseFaceGone{"77B41937-A30F-47E4-B936-4D5641496820"};
    static constexpr FailureDefinitionId FrozenBecauseMonitorRelationshipGone{"E53696A9-D581-4A5E-84CC-46F46FCD1531"};
    static constexpr FailureDefinitionId HighlightedElementFamRefsInvalidError{"855BD886-A772-4411-9871-623108E807A5"};
    static constexpr FailureDefinitionId HighlightedElementFamRefsInvalidWarning{
        "EE9AE1AC-9FE8-4300-8501-4EA91203C1C5"};
    static constexpr FailureDefinitionId InstMayCutMoreOrFewerHosts{"F6CC8D3C-6D79-4AD6-9E42-734011818964"};
    static constexpr FailureDefinitionId InstOutsideFaceBoundary{"7B5F515B-0B48-432A-979A-696A673982C7"};
    static constexpr FailureDefinitionId InvalidFamilyType{"651C05FD-3E01-5412-99B2-4464D46ABF7B"};
    static constexpr FailureDefinitionId InvalidFormularFoundInParameter{"10DD243E-E627-4FEB-91E5-23F4D1EC37FF"};
    // Stands outside the alphabetical order of its neighbours, so look through the whole struct
    // before adding an id that may already exist.
    static constexpr FailureDefinitionId TypeFormulaWithoutResult{"5C0B7B52-3C7E-4B0C-9F43-6E1D0A8C27D4"};
    static constexpr FailureDefinitionId InvalidParameterValue{"61DC960F-F9D9-4183-93A1-DD47F8F42C78"};
    static constexpr FailureDefinitionId InvalidSlantedColumnOffsets{"AF15B5DF-6E01-4330-A445-88093BF25BC3"};
    static constexpr FailureDefinitionId InvalidSlantedColumnOffsetsInNestedFamily{
        "94B61BD9-E878-48AA-876A-4C320CADA2CF"};
    static constexpr FailureDefinitionId MightntPlaceInsertsWarning{"3E1687DE-3E35-4678-A86B-D834C3BBAACD"};
    static constexpr FailureDefinitionId NonGenericAnnotationsOutsideLegend{"A9987C0D-ED07-43F0-A6ED-996C730A3F75"};
    static constexpr FailureDefinitionId SetbackTooLarge{"59222383-5596-40EE-9387-B9E949024B30"};
    // The message names no parameter by itself. Text that varies between definitions belongs in
    // their messages and extra strings, not in new constants.
    static constexpr FailureDefinitionId SharedParameterReplacedByBuiltInOne{"77A2727D-2432-402D-A78B-FE4BC919E0AA"};
    static constexpr FailureDefinitionId SketchCannotBeAutomaticallyDimensioned{"E0DEF272-9189-4AA5-AC8E-899C4F531BF1"};
    static constexpr FailureDefinitionId SlantedColumnEndCutPlaneIsParallelToGeometry{
        "73C59D11-A036-48C9-8AA8-E3E24BC90E8D"};
    static constexpr FailureDefinitionId SlantedColumnEndPlanesHaveFlipped{"5F5D91F5-386A-43E9-A955-8BAEB165D23A"};
    static constexpr FailureDefinitionId TitleblockBadViewType{"10A5D7E7-18FE-49FC-944F-E5D106DE72A6"};
    static constexpr FailureDefinitionId TryingToAttachWhenJoined{"9207A647-0755-48B7-9B9B-213818658AF8"};
    // The name is qualified by its struct, so another group could use the same one without a
    // clash. The GUID, however, must be unique across the groups.
    static constexpr FailureDefinitionId TypeNameTaken{"0A1D6B6E-6B0C-4B57-9E0F-2C8F5D0E7A43"};
    static constexpr FailureDefinitionId UnableGenerateTrussByFamilyAndOrientation{
        "F83C64CD-77AE-419C-B28B-435E3202D2DB"};
    static constexpr FailureDefinitionId UnableToUpgradeDueToCorruptFamilies{"12266A1D-DC76-4477-8520-4A2F6474EEC7"};
    // The error and the warning can offer different resolutions, because these belong to the
    // definition along with the severity.
    static constexpr FailureDefinitionId UnexpectedFamilyChangeResultsError{"BE6EBFA2-14CF-44CA-BF0B-ED257C1CB72C"};
    static constexpr FailureDefinitionId UnexpectedFamilyChangeResultsWarning{"40647647-C754-48E3-983B-EBBDA3A683DF"};
    static constexpr FailureDefinitionId ValueOutOfRange{"A2622488-EC6C-4B34-856D-E6DADB95BD80"};
};

// These names are less specific than those of the other groups. One id still has only one message,
// so files that register the same one can't each give it a text of their own.
struct GeneralFailures {
    static constexpr FailureDefinitionId CircularChain{"5F35C4BB-D3F4-52C0-B788-D112B73D63A3"};
    static constexpr FailureDefinitionId DocumentWarning{"AD300C3F-DCE6-5843-B38D-4575ACD51ADC"};
    static constexpr FailureDefinitionId EnterValueBetween{"69273C52-1071-576D-AA64-CA1746A7E49D"};
    static constexpr FailureDefinitionId ErrorInSymbolFamilyResolved{"F08C0126-634A-552A-9122-F38D8E2509A5"};
    static constexpr FailureDefinitionId GenericError{"5AB9D390-3718-5871-8025-839738281DC1"};
    static constexpr FailureDefinitionId GenericErrorNone{"B8ADDD42-067F-5767-8204-77BD88867909"};
    static constexpr FailureDefinitionId GenericWarning{"028B8BFB-9EC6-5CD5-A152-901774E0156B"};
    // This id and StepThrew are separate keys, so a handler that compares ids has to check for
    // both if it treats them alike.
    static constexpr FailureDefinitionId StepFailed{"DB3BEFC3-84E3-5AC6-9210-47A08FCFA488"};
    static constexpr FailureDefinitionId StepThrew{"391068D9-14B9-528B-90B8-3E92A76EED3D"};
    static constexpr FailureDefinitionId UnresolvableErrorInFamilyWarn{"74004301-BC3F-5939-8A6E-26312D78185E"};
};

struct HostObjFailures {
    // Being a constant, the id can be passed to defineFailure in the initialiser of a static
    // object in any source file, whatever the order of initialisation.
    static constexpr FailureDefinitionId HostMismatch{"7F82B1B7-ED6C-5A0A-B8CC-F29DD532A690"};
};

struct InaccurateFailures {
    // The two ids can't be merged by setIsMergeable_, which joins messages that differ only in
    // their elements.
    static constexpr FailureDefinitionId InaccurateBeamOrBrace{"D7D5DE36-F2E1-55C4-9DEB-C5A5442EB021"};
    static constexpr FailureDefinitionId InaccurateCurveBasedFamily{"66413C2B-1897-5E88-8BB1-879CD43D1330"};
};

struct JoinElementsFailures {
    // Here the name without an ending is paired with one that ends in Error. The severity of the
    // first can be seen only in its definition.
    static constexpr FailureDefinitionId CannotJoinElementsStructural{"B75151CF-A686-549A-A354-7CC4381BA495"};
    static constexpr FailureDefinitionId CannotJoinElementsStructuralError{"27AD44E8-63BD-5237-899A-FBF812A8E851"};
    static constexpr FailureDefinitionId CannotKeepJoined{"FE859F1C-28F4-4550-830A-292C56F52BAF"};
    static constexpr FailureDefinitionId CannotKeepReferenceOfJoinedElement{"7AA4EBE3-E752-46B7-BF34-EC4C83643E2B"};
    static constexpr FailureDefinitionId CannotKeepReferenceOfJoinedElementWarning{
        "F8219229-AD01-4E8F-831F-6205A65D96D8"};
    static constexpr FailureDefinitionId ElementWillBeDetachedFromPlane{"8A4FF9B9-13E8-4996-A7F7-CE3BFDAE9FC1"};
};

struct LevelMappingFailures {
    // Two ids instead of one with a parameter, because an id carries no data besides its GUID.
    static constexpr FailureDefinitionId NoLevelAtOrAbove{"236559A5-D043-4E69-BE12-3EB5778F39D0"};
    static constexpr FailureDefinitionId NoLevelBelow{"329BD5BD-15F5-4F1A-BDEE-176B7E673DA9"};
};

struct MirrorFailures {
    // The definition can be unloaded with the module that registered it. This constant remains,
    // but find then returns null unless another registration is left.
    static constexpr FailureDefinitionId BadMirror{"7AAABC7B-05FD-5E10-98EC-30A0254117FE"};
};

struct PartMakerMethodForFamilyInstanceFailures {
    // The part after the struct's name resembles an id in DPartFailures, but the GUIDs differ and
    // so do the registry entries.
    static constexpr FailureDefinitionId PartsCannotBeCreatedFromInvalidFamInstGeom{
        "14EC8D96-11F6-4506-BCB6-A041F823835F"};
};

struct RegenFailures {
    static constexpr FailureDefinitionId CannotRegenFamily{"9C0BA333-FCC5-4700-899B-F32136561EFD"};
    // Paired with the id that follows, which ends in Error. Replacing one by the other at a place
    // that posts it selects another definition, possibly with another severity and other
    // resolutions.
    static constexpr FailureDefinitionId CircularDependencyConstraint{"8B2BF490-C3DF-5841-A262-C0739DC5122F"};
    static constexpr FailureDefinitionId CircularDependencyConstraintError{"0DA9DDB8-A624-5406-B2D0-7FAD5281F35B"};
    static constexpr FailureDefinitionId UserCancelled{"7CF41EE9-9605-57E9-9A74-E0998AA2C720"};
};

struct SplineFailures {
    // Changing a GUID here requires recompiling the modules that include this header, because the
    // value is compiled into each of them. Otherwise they would look up different ids.
    static constexpr FailureDefinitionId CannotCreateSpline{"8AE4B6EF-0F5C-598D-923F-392ADCAE5E82"};
};

struct TrussFailures {
    // Both ids in this group need their own RegisterFailureDefinition object, since one object
    // holds one id.
    static constexpr FailureDefinitionId IncorrectWallUsageWithAttachedStruct{"EFDA5735-361B-4B73-9A3C-96607104F901"};
    static constexpr FailureDefinitionId InvalidWorkplaneForStructuralFraming{"E269726D-9C74-45B0-B5D5-CC1B5423CC00"};
};

struct WallFailures {
    // An id is written as the text of its GUID, so stored data contains neither the name of the
    // constant nor that of its group.
    static constexpr FailureDefinitionId RecursionParameterIgnored{"7292B3BE-26A5-543C-ABD3-8A3264D43786"};
};
