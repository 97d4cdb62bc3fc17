// The failures posted by levels, sketches, dimensions and forms.
#pragma once
#include "TovelDB/Transactions/FailureDefinition.h"

// Holds compile-time ids, one for each failure, which code reads by name through the struct
// without making an object of it. There is no state and no method, and a constant carries only the
// id, not a text or a severity. Static constexpr members are implicitly inline, so several source
// files can include the header without a separate definition. Two failures with equal ids could
// not be told apart.
struct KernovaFailures {
    static constexpr FailureDefinitionId SketchConstraintsContradict{"740F6FF0-6899-4A4C-A3A9-3C90E2A3F803"};
    static constexpr FailureDefinitionId SketchIsNotClosed{"E346D606-560D-4E81-82B6-FC85F08EBF48"};
    static constexpr FailureDefinitionId SketchLineVanishes{"85965D9D-EF1B-4E69-9760-52ED4E6DAD1C"};
    static constexpr FailureDefinitionId CannotMakeForm{"6DBA0C16-AA42-4E25-8879-64E3A964588C"};
    static constexpr FailureDefinitionId FormHasNoThickness{"B81D6C2E-47F3-4A90-9E5B-0C7A3D18F264"};
    static constexpr FailureDefinitionId OpeningFoundNoHost{"3D1B0E57-6C0A-4B5D-9A52-7E0C4F2B81D6"};
    static constexpr FailureDefinitionId OpeningMissesSample{"5C0E9A47-3B7D-4F16-A8E2-91D4C6B35F70"};
    static constexpr FailureDefinitionId CurtainWallHasPanels{"E07B1D5A-94C6-4A2F-8E13-6D5F0A7C29B8"};
    static constexpr FailureDefinitionId CannotStayJoined{"16670049-CB49-42B2-8D46-337784A0B0A7"};
    static constexpr FailureDefinitionId JoinedEndsNoLongerMeet{"AF796ECD-7D50-43CE-A2E8-C60A2C181BBC"};
    static constexpr FailureDefinitionId DimensionLostReference{"8EF479F6-FA8C-43B0-BB8F-8435F21CE06F"};
};
