// Temporarily gives a family other parameter values. The destructor restores its defaults and type table.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"

class FamilyBase;
class FamilyParams;
class FamilyTypeTable;

class FamParamSwapper {
public:
    FamParamSwapper(FamilyBase* family, const FamilyParams& params);
    ~FamParamSwapper();
    FamParamSwapper(const FamParamSwapper&) = delete;
    FamParamSwapper& operator=(const FamParamSwapper&) = delete;

private:
    WeakPointer<FamilyBase> m_family;
    Owner<FamilyParams> m_params;
    Owner<FamilyTypeTable> m_typeTable;
};
