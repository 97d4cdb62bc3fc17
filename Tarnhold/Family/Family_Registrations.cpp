// Registrations for the family element.
#include "Module/FamilySwitches.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace DebugModes {
// Objects at namespace scope are constructed during static initialization, so these switches exist
// without any call from the family's code.
DebugMode FamDimConstrDebug("FamDimConstrDebug", 2, "Dump FamDimConstrMgr when dumping family");
DebugMode FamReferenceIdxMgrDebug("FamReferenceIdxMgrDebug", 5, "Dump the reference indices when dumping a family.");
DebugMode OldFamilyGroupPropagation("OldFamilyGroupPropagation", 5,
                                    "Regenerate each copy of a group in a family separately.");
// The adjacent literals form one text; the middle one consists only of spaces that set the second
// sentence apart.
DebugMode Family__getSymbolParentAtoms_Verbose("Family__getSymbolParentAtoms_Verbose", 5,
                                               "Print all parent atoms added by getSymbolParentAtoms()."
                                               "                                                          "
                                               "Note that not all will be actually added!");
}  // namespace DebugModes

namespace {

// The array is there for the constructors of its elements, and nothing here refers to it by name.
// Its size follows from the list, so another failure needs just another entry. The replaced shared
// parameter is the only warning and the only entry with an extra string; the others are errors.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::InvalidParameterValue, FailureSeverity::Error,
                  {"String_Family_BadFamilyParameter", 6137}),
    defineFailure(FamilyFailures::DummyHostMustBePerpendicularToXY, FailureSeverity::Error,
                  {"String_Family_InvalidDummyHostOrientation", 6018}),
    defineFailure(FamilyFailures::SharedParameterReplacedByBuiltInOne, FailureSeverity::Warning,
                  {"String_Family_FamilyExternParamsSwapped", 6169})
        .addExtraString({"IDS_NAME", 8335}),
    defineFailure(FamilyFailures::SketchCannotBeAutomaticallyDimensioned, FailureSeverity::Error,
                  {"String_Family_FailedToMakeFamParametric", 6156}),
};

}  // namespace
