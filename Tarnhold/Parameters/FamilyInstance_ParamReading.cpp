// What the parameters of an instance say.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Parameters/ParameterValue.h"

Owner<ParameterValue> FamilyInstance::getParameterValueImpl(ElementId paramId) const {
    A_NOT_BUILT("FamilyInstance::getParameterValueImpl");
    return InsertableInst::getParameterValueImpl(paramId);
}
