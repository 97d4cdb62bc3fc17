// Which instances join what they touch, and what has to wait for that.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::shouldUseRegenDependenciesForAutoJoin_(const NeedAutoJoinData& data) const {
    A_NOT_BUILT("FamilyInstance::shouldUseRegenDependenciesForAutoJoin_");
    return InsertableInst::shouldUseRegenDependenciesForAutoJoin_(data);
}
