// What the family element's sources make known when the module is loaded.
#define A_SOURCE "Elem\\Family"
#include "Module/FamilySwitches.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

namespace DebugModes {
DebugMode FamDimConstrDebug("FamDimConstrDebug", 2, "Dump FamDimConstrMgr when dumping family");
DebugMode FamReferenceIdxMgrDebug("FamReferenceIdxMgrDebug", 5, "");
DebugMode OldFamilyGroupPropagation("OldFamilyGroupPropagation", 5, "");
DebugMode Family__getSymbolParentAtoms_Verbose("Family__getSymbolParentAtoms_Verbose", 5,
                                               "Print all parent atoms added by getSymbolParentAtoms()."
                                               "                                                          "
                                               "Note that not all will be actually added!");
}  // namespace DebugModes

namespace {

const RegisterFailureDefinition kFailures[] = {
    FailureDefinition::createFailureDefinition(FamilyFailures::InvalidParameterValue, FailureSeverity::Error,
                                               {"String_Family_BadFamilyParameter", 6137}, A_SOURCE, __LINE__),
    FailureDefinition::createFailureDefinition(FamilyFailures::DummyHostMustBePerpendicularToXY, FailureSeverity::Error,
                                               {"String_Family_InvalidDummyHostOrientation", 6018}, A_SOURCE, __LINE__),
    FailureDefinition::createFailureDefinition(FamilyFailures::SharedParameterReplacedByBuiltInOne,
                                               FailureSeverity::Warning,
                                               {"String_Family_FamilyExternParamsSwapped", 6169}, A_SOURCE, __LINE__)
        .addExtraString({"IDS_NAME", 8335}),
    FailureDefinition::createFailureDefinition(FamilyFailures::SketchCannotBeAutomaticallyDimensioned,
                                               FailureSeverity::Error,
                                               {"String_Family_FailedToMakeFamParametric", 6156}, A_SOURCE, __LINE__),
};

}  // namespace
