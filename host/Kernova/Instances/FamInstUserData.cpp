/*
 * Defines the destructor that derived classes call, and a default parameter lookup that returns a
 * value holding Err_NotFound rather than null.
 */
#include "Kernova/Instances/FamInstUserData.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GGroup.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(FamInstUserData, AObject, A_ABSTRACT)
A_FIELDS(FamInstUserData, 0)

FamInstUserData::~FamInstUserData() = default;

Owner<ParameterValue> FamInstUserData::getParameterValue(const FamilyInstance*, ElementId) const {
    return Owner<ParameterValue>(new SpecialParameterValue(Err_NotFound));
}
