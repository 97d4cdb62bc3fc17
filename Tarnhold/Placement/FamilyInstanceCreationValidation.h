// The views in which flat components can be placed.
#pragma once

#include "TovelDB/Views/RejectedViewRules.h"

struct FamilyInstanceCreationValidation {
    // The rules reject all types of view except those listed as allowed.
    static RejectedViewRules getRejectedViewRulesForAnnotationCreation();
    static RejectedViewRules getRejectedViewRulesForDetailComponentCreation();
};
