// In which views flat components may be placed.
#pragma once

#include "TovelDB/Views/RejectedViewRules.h"

struct FamilyInstanceCreationValidation {
    // Every type of view is rejected, and those marked are allowed.
    static RejectedViewRules getRejectedViewRulesForAnnotationCreation();
    static RejectedViewRules getRejectedViewRulesForDetailComponentCreation();
};
