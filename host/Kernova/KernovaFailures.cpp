#define A_SOURCE "Kernova\\KernovaFailures"
#include "Kernova/KernovaFailures.h"

#include "Kernova/Dimensions/UnlockConstraints.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Transactions/FailureResolution.h"

static const RegisterFailureDefinition kContradict =
    FailureDefinition::createFailureDefinition(KernovaFailures::SketchConstraintsContradict, FailureSeverity::Error,
                                               {"String_Kernova_ConstraintsContradict", 60301}, A_SOURCE, __LINE__)
        .addResolutionType(FailureResolutionType::UnlockConstraints, {"IDS_REGEN_CONSTR_UNSAT_CPTN", 8359},
                           &UnlockConstraints::s_GetARunTimeClass);
static const RegisterFailureDefinition kNotClosed =
    FailureDefinition::createFailureDefinition(KernovaFailures::SketchIsNotClosed, FailureSeverity::Warning,
                                               {"String_Kernova_SketchNotClosed", 60302}, A_SOURCE, __LINE__);
static const RegisterFailureDefinition kLineVanishes =
    FailureDefinition::createFailureDefinition(KernovaFailures::SketchLineVanishes, FailureSeverity::Warning,
                                               {"String_Kernova_SketchLineVanishes", 60306}, A_SOURCE, __LINE__);
static const RegisterFailureDefinition kCannotMakeForm =
    FailureDefinition::createFailureDefinition(KernovaFailures::CannotMakeForm, FailureSeverity::Warning,
                                               {"String_Kernova_CannotMakeForm", 60303}, A_SOURCE, __LINE__);
static const RegisterFailureDefinition kLostReference =
    FailureDefinition::createFailureDefinition(KernovaFailures::DimensionLostReference, FailureSeverity::Warning,
                                               {"String_Kernova_DimensionLostReference", 60305}, A_SOURCE, __LINE__);
static const RegisterFailureDefinition kNoHost =
    FailureDefinition::createFailureDefinition(KernovaFailures::OpeningFoundNoHost, FailureSeverity::Warning,
                                               {"String_Kernova_OpeningFoundNoHost", 60307}, A_SOURCE, __LINE__);
static const RegisterFailureDefinition kHasPanels =
    FailureDefinition::createFailureDefinition(KernovaFailures::CurtainWallHasPanels, FailureSeverity::Warning,
                                               {"String_Kernova_CurtainWallHasPanels", 60312}, A_SOURCE, __LINE__);
