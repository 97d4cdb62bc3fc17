/*
 * Registers the failures of this module, each with its severity and message, by constructing
 * static objects at start-up. Nothing here uses these objects by name: their construction does the
 * work. Contradicting constraints are the only error and the only failure with a resolution; the
 * others are warnings.
 */
#include "Kernova/KernovaFailures.h"

#include "Kernova/Dimensions/UnlockConstraints.h"
#include "TovelDB/Document/ElementEnumerations.h"

// The resolution is given the address of the function that returns the command's class, and not
// its result, so this line doesn't itself need the class while static objects are still being
// initialised.
static const RegisterFailureDefinition kContradict =
    defineFailure(KernovaFailures::SketchConstraintsContradict, FailureSeverity::Error,
                  {"String_Kernova_ConstraintsContradict", 60301})
        .addResolutionType(FailureResolutionType::UnlockConstraints, {"IDS_REGEN_CONSTR_UNSAT_CPTN", 8359},
                           &UnlockConstraints::s_GetARunTimeClass);
static const RegisterFailureDefinition kNotClosed = defineFailure(
    KernovaFailures::SketchIsNotClosed, FailureSeverity::Warning, {"String_Kernova_SketchNotClosed", 60302});
static const RegisterFailureDefinition kLineVanishes = defineFailure(
    KernovaFailures::SketchLineVanishes, FailureSeverity::Warning, {"String_Kernova_SketchLineVanishes", 60306});
static const RegisterFailureDefinition kCannotMakeForm =
    defineFailure(KernovaFailures::CannotMakeForm, FailureSeverity::Warning, {"String_Kernova_CannotMakeForm", 60303});
// This message is identified by its name alone, whereas the definitions next to it also give a
// number.
static const RegisterFailureDefinition kNoThickness = defineFailure(
    KernovaFailures::FormHasNoThickness, FailureSeverity::Warning, ResourceId("String_Kernova_FormHasNoThickness"));
static const RegisterFailureDefinition kLostReference =
    defineFailure(KernovaFailures::DimensionLostReference, FailureSeverity::Warning,
                  {"String_Kernova_DimensionLostReference", 60305});
static const RegisterFailureDefinition kNoHost = defineFailure(
    KernovaFailures::OpeningFoundNoHost, FailureSeverity::Warning, {"String_Kernova_OpeningFoundNoHost", 60307});
static const RegisterFailureDefinition kOpeningMissesSample = defineFailure(
    KernovaFailures::OpeningMissesSample, FailureSeverity::Warning, ResourceId("String_Kernova_OpeningMissesSample"));
static const RegisterFailureDefinition kHasPanels = defineFailure(
    KernovaFailures::CurtainWallHasPanels, FailureSeverity::Warning, {"String_Kernova_CurtainWallHasPanels", 60312});
