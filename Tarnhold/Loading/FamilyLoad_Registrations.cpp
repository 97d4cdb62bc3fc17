// The failures of loading families.
#define A_SOURCE "Elem\\FamilyUI"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace {

const RegisterFailureDefinition s_failures[] = {
    FailureDefinition::createFailureDefinition(FamilyFailures::FormulasFailedForType, FailureSeverity::Warning,
                                               {"String_Family_FormulasFailedForType", 6173}, A_SOURCE, __LINE__)
        .addExtraString({"IDS_FAMILY_SYMBOL", 11618}),
};

}  // namespace
