/*
 * Registers the abstract class and defines its pure virtual destructor, which derived destructors
 * call.
 */
#include "Instances/FamInstUserData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(FamInstUserData, AObject, A_ABSTRACT)
A_FIELDS(FamInstUserData, 0)

FamInstUserData::~FamInstUserData() = default;
