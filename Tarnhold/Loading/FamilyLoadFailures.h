// Additional failures of loading, saving and separating families, besides FamilyFailures.
#pragma once

#include "TovelDB/Transactions/FailureDefinition.h"

// Fixed ids with which the loading code creates a FailureMessage before posting it to a document.
// The strings given to the message must suit the id in number and order, so a change to a message
// text affects the places that post it.
struct FamilyLoadFailures {
    static constexpr FailureDefinitionId FamilyCannotBeUpgraded{"2F83A1FC-015C-4A3A-A1C4-D6598240FB3A"};
    static constexpr FailureDefinitionId MembersReferToOutside{"5BEF5C4A-F08F-4457-AB8E-EAF2D1F09C70"};
    static constexpr FailureDefinitionId ImperialFamily{"685C31C9-D36E-41DA-B87B-B825BCBEB4AD"};
    static constexpr FailureDefinitionId MetricFamily{"57FDB44F-6495-47DA-AE5F-7C5A4B291A8E"};
    static constexpr FailureDefinitionId NotAFamily{"88D818A0-3E2C-4FB4-9198-6E5E46DF7119"};
    // Gets one string, the family and type joined as "Family : Type". The later line of the
    // catalogue is skipped.
    static constexpr FailureDefinitionId DuplicateTypeName{"9A3B3C85-6DEF-4C11-AD8B-47E776B688E5"};
    static constexpr FailureDefinitionId LooseLabelsNotUpdated{"9AD07F1F-B577-404E-9510-519AE759AB16"};
    static constexpr FailureDefinitionId SizeTableMissing{"8DF4ADAE-5BFB-4EE5-AE3A-6200039D9F58"};
    static constexpr FailureDefinitionId ParametersLost{"B2148373-E484-445A-B3C1-7C1C33FEAD55"};

    // Type catalogues
    static constexpr FailureDefinitionId UnreadableValue{"9932932B-A8D8-4B6D-9A79-58558655F2F9"};
    // Gets the parameter name from the header. The column is ignored, but the types are still
    // created.
    static constexpr FailureDefinitionId UnknownParameter{"1543CA9A-4B22-4A6A-B87C-923C42B5E4DB"};
    // Gets the type name. The type is left out of the table.
    static constexpr FailureDefinitionId ImpossibleSize{"E1B7D6A3-42C8-4D0F-9B55-0C8F7A3E9D16"};
    // Gets the whole header cell, since its parts may not have been understood.
    static constexpr FailureDefinitionId UnreadableColumn{"7C0E2B54-9A1D-4F36-8E0B-5D3C6A71F28E"};

    // The document can't contain the family
    static constexpr FailureDefinitionId DoesNotFit{"F3898043-479C-4E89-945B-BFC90C6FCF1F"};
    // Gets the nested family, the outer family and the reason, in this order.
    static constexpr FailureDefinitionId NestedDoesNotFit{"439678CE-A99F-4180-B975-CFD6CD636971"};
    static constexpr FailureDefinitionId HoldsItself{"5A9C3D71-0E84-4B62-A7F9-3B1E6D28C40F"};
    static constexpr FailureDefinitionId SharedFamilyOfSameName{"3B8C774F-9F79-4404-9AFA-F04E40D06F9F"};
};
