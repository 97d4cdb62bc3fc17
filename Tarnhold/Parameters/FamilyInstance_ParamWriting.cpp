// Which parameters of an instance can be changed, and to what.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    A_NOT_BUILT("FamilyInstance::setParameterValueImpl");
    return InsertableInst::setParameterValueImpl(paramId, value);
}

bool FamilyInstance::isParameterModifiableImpl(ElementId paramId) const {
    A_NOT_BUILT("FamilyInstance::isParameterModifiableImpl");
    return InsertableInst::isParameterModifiableImpl(paramId);
}

bool FamilyInstance::isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                               Owner<FailureMessage>* failure) const {
    A_NOT_BUILT("FamilyInstance::isValidParameterValueImpl");
    return InsertableInst::isValidParameterValueImpl(paramId, value, failure);
}
